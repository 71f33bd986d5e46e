/*
 * Stores, claims and grants rewards through cloud scripts, and applies the answers to the local
 * rewards, items and currencies. Each Send passes the catalog's name to its script. The callback
 * first sorts out refusals and unreadable answers, then updates the services, and calls Succeed
 * last, because listeners rely on the new balances. The claim runs outside the queue, so it checks
 * for itself whether it can start and pulls the inventory when its outcome is unknown.
 */
#include "game/backend/actions/reward_actions.h"

#include <nlohmann/json.hpp>

#include "game/backend/backend_service.h"
#include "game/backend/queue/action_helper.h"
#include "game/core/service_locator.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/economy/reward_service.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/event_trigger.h"

namespace com::kvib::qiv::action {

using Engine::Json;
using QIV::Backend::ExecuteCloudScriptResult;
using QIV::Backend::ItemResponse;
using QIV::Backend::UserService;

namespace {
const util::ActionFactory::Registered<vo::PlayFabRewardVO, vo::PlayFabGrantTreasureChestVO> persistedGrants;

// Serves both as the text to look for in an answer and as the error that listeners get.
constexpr const char* notAllowed = "NotAllowed";

/// Adds the name of the catalog that contains the granted items.
Json WithCatalogName(Json parameter = {}) {
  // Without an argument, `parameter` is null, and indexing it makes an object that contains only
  // the catalog.
  parameter["Catalog"] = QIV::Backend::BackendSettings::Instance().catalogName;
  return parameter;
}

Json MakeRewardParameter(const vo::PlayFabRewardVO& reward) {
  Json parameter;
  Engine::WriteJson(reward, parameter["Reward"]);
  return WithCatalogName(std::move(parameter));
}

/// Whether the backend has refused to store or grant a reward.
bool IsRefusal(const std::string& answer) { return answer.empty() || answer.find(notAllowed) != answer.npos; }

// The currencies come from the local catalog's definition of the item, not from the backend's
// answer.
void AddCurrenciesGrantedWith(const std::string& itemId) {
  UserService::Instance().ProcessItemPurchaseVirtualCurrencies(
      service::CatalogService::Instance().GetItem(itemId));
}

/// Adds the granted items, and the currencies that the catalog's item `itemId` contains.
void AddGrantToInventory(const std::string& itemId, const ItemResponse& response) {
  service::InventoryService::Instance().UpdateItems(response.Items);
  AddCurrenciesGrantedWith(itemId);
}
}  // namespace

void PlayFabAddRewardAction::Send() {
  CallScript("addReward", MakeRewardParameter(record), [this](const ExecuteCloudScriptResult& result) {
    // Text() returns a string as it is, any other value as compact JSON, and nothing for a null
    // result. So a missing result counts as a refusal, and so does an object in which "NotAllowed"
    // occurs anywhere.
    const std::string rewards = result.Text();
    if (IsRefusal(rewards)) return Fail(notAllowed);
    service::RewardService::Instance().UpdateRewards(rewards);
    Succeed();
  });
}

void PlayFabAddRewardAction::OnScriptError(const std::string& error) {
  // An empty error means that the script returned no result. Listeners then get the same text as
  // after a refusal.
  Fail(error.empty() ? notAllowed : error);
}

void PlayFabClaimRewardAction::Send() {
  // Claims are never queued, so they are started even without a network.
  if (!CanExecute()) return Fail("Offline or not logged in!");
  CallScript("claimReward", MakeRewardParameter(record), [this](const ExecuteCloudScriptResult& result) {
    // Refusals are sorted out before the answer is read as items, so they change neither rewards
    // nor inventory.
    if (IsRefusal(result.Text())) return Fail(notAllowed);
    const auto response = util::ActionHelper::Read<ItemResponse>(result);
    service::RewardService::Instance().UpdateRewards(response.Rewards);
    AddGrantToInventory(record.ItemId, response);
    Succeed();
  });
}

void PlayFabClaimRewardAction::OnPlayFabError(const QIV::Backend::PlayFabError& error) {
  // Pull the inventory, as the reward may have been granted although no answer came.
  if (auto* backend = QIV::ServiceLocator::GetBackendService(); backend && error.IsTemporary())
    backend->UpdateCombinedPlayerInfo();
  // The new session only helps later requests. This claim fails in any case and isn't sent again.
  if (error.IsSessionLost()) RenewSession();
  Fail(error.ErrorMessage);
}

void PlayFabClaimRewardAction::OnScriptError(const std::string& error) {
  Fail(error.empty() ? notAllowed : error);
}

void PlayFabGrantTreasureChest::Send() {
  if (record.itemId.empty()) return EndSilently();
  CallScript("grantTreasureChest", WithCatalogName({{"ItemId", record.itemId}}),
             [this](const ExecuteCloudScriptResult& result) {
               const auto response = ItemResponse::Read(result);
               // Leaves before anything local has changed, so a failed grant adds neither items
               // nor currencies.
               if (!response) return Fail("Error granting item " + record.itemId);
               AddGrantToInventory(record.itemId, *response);
               Succeed(response->Items);
             });
}

/// Grants the tutorial's reward.
void PlayFabGrantFTUEReward::Send() {
  CallScript("grantFTUEReward", WithCatalogName(), [this](const ExecuteCloudScriptResult& result) {
    const auto response = ItemResponse::Read(result);
    if (!response) return Fail("Error granting FTUE reward!");
    // This action has no record that names an item, so the currencies are looked up under a fixed
    // id.
    AddGrantToInventory(/*itemId=*/"FTUEReward", *response);
    Succeed(response->Items);
  });
}

void PlayFabGrantDailyFreeDiamondsAction::Send() {
  CallScript("grantDailyFreeDiamonds", WithCatalogName(), [this](const ExecuteCloudScriptResult& result) {
    const Json& answer = result.FunctionResult;
    // value() would throw for an answer that isn't an object or for a status of another type, such
    // as "yes". A missing status is accepted and counts as false.
    if (!answer.is_object() || (answer.contains("status") && !answer["status"].is_boolean()))
      return OnScriptError("expected an object whose status is true or false");
    const bool granted = answer.value("status", false);
    if (granted) {
      QIV::Backend::EventTrigger::CheckEventTrigger(QIV::Backend::EventTriggerEnum::FreeGems);
      AddCurrenciesGrantedWith(answer.value("grantedItemId", ""));
    }
    // After a refusal, minDateTime means that the answer has no usable time. Then the stored time
    // is kept.
    const auto lastGrant = Vexo::ParseDateTime(answer.value("lastDailyDiamondsGrantedTimestamp", ""));
    // Store the time even after a refusal: the player may have got today's gems on another device.
    if (granted || lastGrant != Vexo::minDateTime)
      UserService::Instance().LastDailyDiamondsGrantedTimestamp = lastGrant;
    // A refusal is a normal result here, not an error as in the other actions.
    Succeed(granted);
  });
}

// Send also calls this for answers of the wrong form. The details go to the log, and listeners get
// a fixed text.
void PlayFabGrantDailyFreeDiamondsAction::OnScriptError(const std::string& error) {
  Engine::Log::Warning("grantDailyFreeDiamonds: " + (error.empty() ? "no function result" : error));
  Fail("Couldn't grant the daily diamonds!");
}

}  // namespace com::kvib::qiv::action
