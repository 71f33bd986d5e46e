#include "game/backend/actions/currency_actions.h"

#include <algorithm>
#include <limits>
#include <nlohmann/json.hpp>

#include "game/backend/backend_service.h"
#include "game/backend/queue/action_helper.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/core/time/date_utilities.h"
#include "game/core/time/time_provider_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"

namespace com::kvib::qiv::action {

using QIV::Backend::BackendSettings;
using QIV::Backend::ExecuteCloudScriptResult;

static const util::ActionFactory::Registered<vo::PlayFabAddCoinsVO, vo::PlayFabAddXPVO, vo::PlayFabAddLivesVO,
                                             vo::PlayFabSetLivesVO, vo::PlayFabConsumeCurrencyVO>
    persistedCurrencyChanges;

/// Whether the inventory in an answer that has just arrived is outdated. `requestTime` is when the request
/// was sent.
static bool IsReceivedInventoryOutdated(Vexo::DateTime requestTime) {
  constexpr std::chrono::seconds maxWaitWithoutPause(20);
  // If the game was paused in the meantime, the countdown to the next life is wrong.
  const bool wasPaused = QIV::ServerNow() - requestTime > maxWaitWithoutPause;
  return wasPaused || service::ActionService::Instance().AnswerMayLackInventoryChange();
}

/// Replaces the inventory with the one in the answer. If that is outdated, requests the present one instead.
static void ApplyReceivedInventory(const ExecuteCloudScriptResult& answer, Vexo::DateTime requestTime) {
  auto* backend = QIV::ServiceLocator::GetBackendService();
  if (backend && IsReceivedInventoryOutdated(requestTime))
    backend->UpdateCombinedPlayerInfo();
  else
    service::InventoryService::Instance().UpdateInventory(
        util::ActionHelper::Read<PlayFab::GetUserInventoryResult>(answer));
}

/// Adds the other action's amount to this one, which then replaces both.
template <class VO, int VO::*amount>
void AddCurrencyAction<VO, amount>::CombineAction(const QIV::Backend::ActionBaseGeneric& other) {
  const std::int64_t sum =
      std::int64_t{this->record.*amount} + dynamic_cast<const AddCurrencyAction&>(other).record.*amount;
  this->record.*amount = static_cast<int>(std::min<std::int64_t>(sum, std::numeric_limits<int>::max()));
}

/// `amount` points to the record's member that holds the amount, such as `coins`.
template <class VO, int VO::*amount>
void AddCurrencyAction<VO, amount>::Send() {
  if (this->record.*amount < 1) return this->EndSilently();
  this->CallScript("addCurrencyV2", {{"Currency", currency}, {"Amount", this->record.*amount}},
                   [this](const ExecuteCloudScriptResult& result) {
                     const auto response = QIV::Backend::BalanceResponse::Read(result);
                     this->Succeed(response.Status, response.Balance);
                   });
}

template class AddCurrencyAction<vo::PlayFabAddCoinsVO, &vo::PlayFabAddCoinsVO::coins>;
template class AddCurrencyAction<vo::PlayFabAddXPVO, &vo::PlayFabAddXPVO::xp>;
template class AddCurrencyAction<vo::PlayFabAddLivesVO, &vo::PlayFabAddLivesVO::lives>;

PlayFabAddCoinsAction::PlayFabAddCoinsAction(vo::PlayFabAddCoinsVO record)
    : AddCurrencyAction(record, BackendSettings::PlayFabCoinsCurrency) {}
PlayFabAddXPAction::PlayFabAddXPAction(vo::PlayFabAddXPVO record)
    : AddCurrencyAction(record, BackendSettings::PlayFabXPCurrency) {}
PlayFabAddLivesAction::PlayFabAddLivesAction(vo::PlayFabAddLivesVO record)
    : AddCurrencyAction(record, BackendSettings::PlayFabLivesCurrency) {}

void PlayFabSetLivesAction::Send() {
  const bool isValid = record.lives >= 0 && record.lives <= service::LivesService::Instance().MaxLives();
  if (!isValid) return EndSilently();  // no caller waits for the outcome
  service::LivesService::Debug("PlayFabSetLivesAction", "Set lives to " + std::to_string(record.lives));
  Engine::Json parameter{{"Amount", record.lives}};
  // The lives may have been counted long ago. If the backend has a newer number, it keeps that.
  if (record.countedAt > 0) {
    const std::int64_t secondsSinceCount = Vexo::DateUtilities::GetCurrentTimestamp() - record.countedAt;
    parameter["Age"] = std::clamp<std::int64_t>(secondsSinceCount, 0, std::numeric_limits<int>::max());
  }
  const auto requestTime = QIV::ServerNow();
  CallScript("setLives", parameter, [this, requestTime](const ExecuteCloudScriptResult& result) {
    ApplyReceivedInventory(result, requestTime);
    Succeed();
  });
}

/// `record.coins` is the new balance of coins, and `record.gems` is the price of the missing ones.
void PlayFabConvertCoinsAction::Send() {
  const Engine::Json parameter{{"Amount", record.coins}, {"Gems", record.gems}};
  CallScript("convertCoins", parameter, [this](const ExecuteCloudScriptResult&) {
    auto& user = QIV::Backend::UserService::Instance();
    user.Coins.Set(record.coins);
    user.Gems.Set(user.Gems.Value() - record.gems);
    service::InventoryService::Instance().CacheToDiskDeferred();
    // If the player has earned or spent something else in the meantime, these balances may lack that.
    auto* backend = QIV::ServiceLocator::GetBackendService();
    if (backend && service::ActionService::Instance().AnswerMayLackInventoryChange())
      backend->UpdateCombinedPlayerInfo();  // requests the present balances
    Succeed();
  });
}

}  // namespace com::kvib::qiv::action

namespace QIV::Backend {

void PlayFabConsumeCurrencyAction::Send() {
  if (record.currency.empty() || record.amount < 1) return Fail("currencyId and / or amount not set!");
  CallScript("subtractCurrency", {{"Currency", record.currency}, {"Amount", record.amount}},
             [this](const ExecuteCloudScriptResult& result) {
               const auto response = BalanceResponse::Read(result);
               Succeed(response.Status, response.Balance);
             });
}

}  // namespace QIV::Backend
