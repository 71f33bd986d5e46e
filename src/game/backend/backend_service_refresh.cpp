#include "game/backend/actions/catalog_actions.h"
#include "game/backend/actions/player_data_actions.h"
#include "game/backend/actions/tuning_actions.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/time/date_utilities.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Backend {

namespace {
constexpr std::int64_t secondsOfADay = 24 * 60 * 60;

/// Leaves out pets that this version of the game doesn't know.
std::vector<PetDropTableVO> ToDropTables(const PetNamesByLevel& namesByLevel) {
  std::vector<PetDropTableVO> tables;
  for (const auto& [level, names] : namesByLevel) {
    auto& table = tables.emplace_back();
    table.UnlockedAt = level;
    for (const std::string& name : names)
      if (const auto pet = Data::PetData::PetIdNames::Value(name)) table.Pets.push_back(*pet);
  }
  return tables;
}

/// Whether an inventory change is still pending, or was answered after this answer was requested.
bool IsOutdated(const BackendService::InventoryAnswer& answer) {
  const ActionService& actions = ActionService::Instance();
  return actions.HasPendingInventoryChanges(answer.change) || actions.AnswerMayLackInventoryChange() ||
         actions.InventoryVersion() != answer.inventoryVersion;
}
}  // namespace

void BackendService::UpdateCatalog(std::function<void(const std::vector<PlayFab::CatalogItem>&)> onItems) {
  auto request = std::make_shared<PlayFabGetCatalogItemsAction>();
  request->OnDone().RegisterListener([this](const std::vector<PlayFab::CatalogItem>& items) {
    UpdateProgress(StartStep::Catalog);
    CatalogService::Instance().UpdateItems(items);
  });
  // The newest listener is called first, so `onItems` runs before the listener above.
  request->OnDone().RegisterListener(std::move(onItems));
  request->RegisterErrorEvent(Engine::Listen<&BackendService::GoToErrorState>(this));
  ActionService::Instance().EnqueueAction(request);
}

void BackendService::UpdateDropTableList() {
  auto request = std::make_shared<PlayFabGetDropTableContentAction>();
  request->OnDone().RegisterListener([](const PetNamesByLevel& namesByLevel) {
    InventoryService::Instance().UpdatePetDropTables(ToDropTables(namesByLevel));
  });
  request->RegisterErrorEvent(Engine::Listen<&BackendService::GoToErrorState>(this));
  ActionService::Instance().EnqueueAction(request);
}

void BackendService::FetchTuningData() {
  const std::int64_t lastUpdate = UserService().LastTuningUpdate;
  const std::int64_t today = Vexo::DateUtilities::GetCurrentTimestamp() / secondsOfADay;
  if (lastUpdate == 0 || lastUpdate / secondsOfADay != today) UserService().FetchTuning();
}

std::string BackendService::GetAdConfigJson() const { return GetTitleData(UserData::titleKeyAdConfig); }
std::string BackendService::GetRateUsConfigJson() const {
  return GetTitleData(UserData::titleKeyRateUsConfig);
}

/// Returns an empty text if the backend has sent no such data.
std::string BackendService::GetTitleData(std::string_view key) const {
  const std::string* value = playFabPlayerInfo ? playFabPlayerInfo->FindTitleData(key) : nullptr;
  return value ? *value : std::string();
}

void BackendService::UpdateCombinedPlayerInfo(bool waitForInventoryChanges, std::function<void()> onApplied) {
  if (onApplied) onInventoryApplied.push_back(std::move(onApplied));
  // With `waitForInventoryChanges`, the request waits in the queue until the backend knows all purchases and
  // rewards.
  auto request = std::make_shared<PlayFabGetPlayerCombinedInfoAction>(waitForInventoryChanges);
  // The listener belongs to the request, so it captures a plain pointer.
  request->OnDone().RegisterListener([this, request = request.get()](const CombinedInfo& info) {
    playFabPlayerInfo = info;
    // Imports the settings and all other data. The player's record in the game is newer, unless the player
    // has also played on another device.
    const bool hasOtherProgress = UserService().WasSavedElsewhere(info);
    UserService().ImportPlayFabUserData(info, /*forcePlayfabDataCopy=*/false,
                                        /*processUserData=*/hasOtherProgress);
    // If the player has bought or earned something since the request was sent, the inventory in `info` is
    // outdated. ApplyInventory then calls UpdateCombinedPlayerInfo again.
    ApplyInventory(info, {.inventoryVersion = request->InventoryVersion()});
    if (hasOtherProgress) ReplaceWaitingSave();
  });
  ActionService::Instance().EnqueueAction(request);
}

void BackendService::ApplyInventory(const CombinedInfo& info, InventoryAnswer answer,
                                    std::function<void()> onApplied) {
  if (onApplied) onInventoryApplied.push_back(std::move(onApplied));
  const bool isOutdated = IsOutdated(answer);
  if (isOutdated)
    UpdateCombinedPlayerInfo(/*waitForInventoryChanges=*/true);  // requests the present inventory
  // Without any balances, and after a change of account, outdated ones are better than those in the game.
  const bool hasBalances = InventoryService::Instance().GetCurrency(BackendSettings::PlayFabCoinsCurrency);
  if (isOutdated && hasBalances && !answer.isAfterAccountSwitch) return;
  UserService().OnInventoryResult(info);
  const auto callbacks = std::exchange(onInventoryApplied, {});  // a callback may add others
  for (const auto& callback : callbacks) callback();
}

void BackendService::UpdateVirtualCurrencyDetails() {
  auto request = std::make_shared<PlayFabGetVirtualCurrencyDetailsAction>();
  request->OnDone().RegisterListener([this](const VirtualCurrencyDetails& details) {
    UpdateProgress(StartStep::CurrencyDetails);
    InventoryService::Instance().UpdateVirtualCurrencyDetails(details);
  });
  request->RegisterErrorEvent(Engine::Listen<&BackendService::GoToErrorState>(this));
  ActionService::Instance().ExecuteImmediate(request);
}

}  // namespace QIV::Backend
