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
}  // namespace

void BackendService::UpdateCatalog(std::function<void(const std::vector<PlayFab::CatalogItem>&)> done) {
  auto request = std::make_shared<PlayFabGetCatalogItemsAction>();
  request->OnDone().RegisterListener([this](const std::vector<PlayFab::CatalogItem>& items) {
    UpdateProgress(StartStep::Catalog);
    CatalogService::Instance().UpdateItems(items);
  });
  request->OnDone().RegisterListener(std::move(done));
  request->RegisterErrorEvent(Engine::Listen<&BackendService::GoToErrorState>(this));
  ActionService::Instance().EnqueueAction(request);
}

void BackendService::UpdateDropTableList() {
  auto request = std::make_shared<PlayFabGetDropTableContentAction>();
  request->OnDone().RegisterListener([](const PetNamesByLevel& names) {
    InventoryService::Instance().UpdatePetDropTables(ToDropTables(names));
  });
  request->RegisterErrorEvent(Engine::Listen<&BackendService::GoToErrorState>(this));
  ActionService::Instance().EnqueueAction(request);
}

void BackendService::FetchTuningData() {
  const std::int64_t last = UserService().LastTuningUpdate;
  if (last == 0 || last / secondsOfADay != Vexo::DateUtilities::GetCurrentTimestamp() / secondsOfADay)
    UserService().FetchTuning();
}

std::string BackendService::GetAdConfigJson() const { return TitleData(UserData::titleKeyAdConfig); }
std::string BackendService::GetRateUsConfigJson() const { return TitleData(UserData::titleKeyRateUsConfig); }

std::string BackendService::TitleData(std::string_view key) const {
  const std::string* value = playFabPlayerInfo ? playFabPlayerInfo->FindTitleData(key) : nullptr;
  return value ? *value : std::string();
}

void BackendService::UpdateCombinedPlayerInfo(bool afterInventoryChanges, std::function<void()> onApplied) {
  if (onApplied) onInventoryApplied.push_back(std::move(onApplied));
  auto request = std::make_shared<PlayFabGetPlayerCombinedInfoAction>(afterInventoryChanges);
  request->OnDone().RegisterListener([this, pull = request.get()](const CombinedInfo& info) {
    playFabPlayerInfo = info;
    UserService().ImportPlayFabUserData(info, /*forcePlayfabDataCopy=*/false, /*processUserData=*/false);
    ApplyInventory(info, {.changesBefore = pull->ChangesBefore()});
  });
  ActionService::Instance().EnqueueAction(request);
}

void BackendService::ApplyInventory(const CombinedInfo& info, InventoryAnswer answer,
                                    std::function<void()> onApplied) {
  const ActionService& actions = ActionService::Instance();
  if (onApplied) onInventoryApplied.push_back(std::move(onApplied));
  // `info` is outdated if an inventory change is still pending, or if one was answered after `info` was
  // requested.
  const bool lacksChanges = actions.HasPendingInventoryChanges(answer.change) ||
                            actions.HasOvertakenInventoryChange() ||
                            actions.EndedInventoryChanges() != answer.changesBefore;
  if (lacksChanges) UpdateCombinedPlayerInfo(/*afterInventoryChanges=*/true);
  const bool isFirst = !InventoryService::Instance().GetCurrency(BackendSettings::PlayFabCoinsCurrency);
  if (lacksChanges && !answer.isOfNewAccount && !isFirst) return;
  UserService().OnInventoryResult(info);
  for (const auto& callback : std::exchange(onInventoryApplied, {})) callback();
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
