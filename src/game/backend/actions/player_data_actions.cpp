#include "game/backend/actions/player_data_actions.h"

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
         !(afterInventoryChanges && service::ActionService::Instance().HasPendingInventoryChanges());
}

bool PlayFabGetPlayerCombinedInfoAction::Send() {
  inventoryChangesBefore = service::ActionService::Instance().EndedInventoryChanges();
  Call("GetPlayerCombinedInfo",
       {{"PlayFabId", UserService::Instance().PlayFabUserId()},
        {"InfoRequestParameters", InfoRequestParameters()}},
       [this](const Json& data) {
         Succeed(util::ActionHelper::Read<PlayFab::GetPlayerCombinedInfoResultPayload>(
             data.at("InfoResultPayload")));
       });
  return true;
}

/// `retry` is the number of retries that are left.
void PlayFabGetPlayerCombinedInfoAction::OnPlayFabError(const PlayFabError& error) {
  if (retry == 0) return HandlePlayFabActionError(error);
  --retry;
  Retry();
}

void PlayFabGetPlayerCombinedInfoAction::OnTimeout() {
  if (retry == 0 || IsOffline()) return GiveUp();
  --retry;
  Retry();
}

bool PlayFabSaveUserDataAndIslandProgressAction::Send() {
  if (record.data.empty()) return false;
  Json request;
  Engine::WriteJson(record.data, request["Data"]);
  Call("UpdateUserData", std::move(request), [this](const Json&) { Succeed(); });
  return true;
}

bool PlayFabUpdateUserDataAction::Send() {
  if (record.data.empty() && record.remove.empty()) {
    Fail("updateUserDataVO.data.Count and updateUserDataVO.remove.Count are 0!");
    return false;
  }
  Json request;
  Engine::WriteJson(record.data, request["Data"]);
  request["KeysToRemove"] = record.remove;
  Call("UpdateUserData", std::move(request), [this](const Json&) { Succeed(); });
  return true;
}

void PlayFabUpdateUserDataAction::OnPlayFabError(const PlayFabError& error) {
  if (retry > 0) --retry;
  if (retry > 0) return RetryAfterTimeout();
  HandlePlayFabActionError(error);
}

bool PlayFabSendLivesAction::Send() {
  CallScript("sendLives",
             {{"playfabIds", record.playfabIds}, {"facebookId", UserService::Instance().PlayFabFacebookId}},
             [this](const ExecuteCloudScriptResult&) { Succeed(); });
  return true;
}

bool PlayFabRemoveMessagesAction::Send() {
  CallScript("removeMessages", {{"messageIds", record.messageIds}},
             [this](const ExecuteCloudScriptResult& result) {
               util::ActionHelper::UpdateRawInventoryDataMessagesWithFunctionResult(result);
               Succeed();
             });
  return true;
}

}  // namespace com::kvib::qiv::action
