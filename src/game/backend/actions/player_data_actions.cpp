/*
 * Pulls, saves and updates the player's data, sends lives and removes messages. Each Send starts a
 * call and returns, and the callback ends the action once the answer is there. A pull and a save
 * are ordered through the queue: the save looks for waiting pulls before it may run.
 */
#include "game/backend/actions/player_data_actions.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "game/backend/actions/account_actions.h"
#include "game/backend/queue/action_helper.h"
#include "game/backend/queue/action_service.h"
#include "game/player/user_service/user_service.h"

namespace com::kvib::qiv::action {

using Engine::Json;
using QIV::Backend::ExecuteCloudScriptResult;
using QIV::Backend::PlayFabError;
using QIV::Backend::UserService;

static const util::ActionFactory::Registered<vo::PlayFabSaveUserDataAndIslandProgressVO,
                                             vo::PlayFabUpdateUserDataVO, vo::PlayFabRemoveMessagesVO>
    persistedPlayerData;

bool PlayFabGetPlayerCombinedInfoAction::CanExecute() const {
  return ActionBase::CanExecute() &&
         !(waitForInventoryChanges && service::ActionService::Instance().HasPendingInventoryChanges());
}

// A repeated request takes the version anew, so the version belongs to the latest request.
void PlayFabGetPlayerCombinedInfoAction::Send() {
  // If the version changes before the answer arrives, the balances in the answer are outdated.
  inventoryVersion = service::ActionService::Instance().InventoryVersion();
  Call("GetPlayerCombinedInfo",
       {{"PlayFabId", UserService::Instance().PlayFabUserId()},
        {"InfoRequestParameters", InfoRequestParameters()}},
       [this](const Json& data) {
         // at() throws if the member is missing, so an incomplete answer never reaches Succeed.
         Succeed(util::ActionHelper::Read<PlayFab::GetPlayerCombinedInfoResultPayload>(
             data.at("InfoResultPayload")));
       });
}

/// `retry` is the number of retries that are left.
void PlayFabGetPlayerCombinedInfoAction::OnPlayFabError(const PlayFabError& error) {
  // From 2, the first error leaves 1 and the second leaves 0. The third isn't retried.
  if (retry == 0) return HandlePlayFabActionError(error);
  --retry;
  Retry();
}

void PlayFabGetPlayerCombinedInfoAction::OnTimeout() {
  // Timeouts and errors use up the same retries. Without a network it gives up at once, whatever
  // is left.
  if (retry == 0 || IsOffline()) return GiveUp();
  --retry;
  Retry();
}

bool PlayFabSaveUserDataAndIslandProgressAction::CanExecute() const {
  const auto pulls = service::ActionService::Instance().Waiting<PlayFabGetPlayerCombinedInfoAction>();
  // A pull that has failed is delayed. Then the save goes first.
  const auto goesFirst = [](const auto* pull) { return pull->CanExecute() && !pull->IsDelayed(); };
  // A pull that still waits for inventory changes can't execute, so it doesn't hold back the save.
  return PersistedAction::CanExecute() && std::ranges::none_of(pulls, goesFirst);
}

void PlayFabSaveUserDataAndIslandProgressAction::Send() {
  if (record.data.empty()) return EndSilently();
  Json request;
  Engine::WriteJson(record.data, request["Data"]);
  Call("UpdateUserData", std::move(request), [this](const Json&) { Succeed(); });
}

void PlayFabUpdateUserDataAction::Send() {
  // An update that only removes keys is valid.
  if (record.data.empty() && record.remove.empty())
    return Fail("updateUserDataVO.data.Count and updateUserDataVO.remove.Count are 0!");
  Json request;
  Engine::WriteJson(record.data, request["Data"]);
  request["KeysToRemove"] = record.remove;
  Call("UpdateUserData", std::move(request), [this](const Json&) { Succeed(); });
}

void PlayFabUpdateUserDataAction::OnPlayFabError(const PlayFabError& error) {
  // Here `retry` counts attempts: from 3, two errors leave 2 and 1 and send again, and the third
  // leaves 0.
  if (retry > 0) --retry;
  if (retry > 0) return NotifyAndRetry();
  HandlePlayFabActionError(error);
}

void PlayFabSendLivesAction::Send() {
  CallScript("sendLives",
             {{"playfabIds", record.playfabIds}, {"facebookId", UserService::Instance().PlayFabFacebookId}},
             [this](const ExecuteCloudScriptResult&) { Succeed(); });
}

void PlayFabRemoveMessagesAction::Send() {
  CallScript("removeMessages", {{"messageIds", record.messageIds}},
             [this](const ExecuteCloudScriptResult& result) {
               // Comes before Succeed, so that listeners find only the remaining messages.
               util::ActionHelper::UpdateRawInventoryDataMessagesWithFunctionResult(result);
               Succeed();
             });
}

}  // namespace com::kvib::qiv::action
