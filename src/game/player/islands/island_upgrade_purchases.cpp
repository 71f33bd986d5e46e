// IslandUpgradeService: the functions that use the player's account. They find the current island and the
// prices, pay, and save.
#include <algorithm>
#include <utility>

#include "game/backend/actions/reward_actions.h"
#include "game/backend/queue/action_factory.h"
#include "game/backend/queue/action_service.h"
#include "game/core/build_info.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/event_trigger.h"
#include "platform/crash_reports.h"

namespace com::kvib::qiv::service {

namespace {
constexpr int tutorialUpgradeCost = 100;
constexpr int fallbackUpgradeCost = 100;

QIV::Backend::UserService& Player() { return QIV::Backend::UserService::Instance(); }

bool ContainsId(const std::vector<std::string>& ids, std::string_view id) {
  return std::find(ids.begin(), ids.end(), id) != ids.end();
}

/// Lets pets that wait for a place move in at once. Otherwise, the pet shop would sell their place.
void MoveWaitingPetsIn() {
  Player().CheckItemsBeforeAddingToInventory(InventoryService::Instance().Items(), /*upload=*/true);
}

void ReportMissingTitleData(const std::string& text) {
  Engine::Log::Error(text);
  Platform::ReportCrash(text, "");
}
}  // namespace

void IslandUpgradeService::Initialize() {
  using gen::buildsystem::BuildInfo, gen::buildsystem::BuildVersionChange;
  if (initialized) return;
  initialized = true;
  // Read the file even on an apparent fresh install: perhaps only the settings were lost.
  model.LoadUserIslandUpgradeDataFromDisk();
  if (!HasUserData() && BuildInfo::VersionChange() == BuildVersionChange::Installed)
    CreateInitialIslandUpgradeUserData();
}

/// Gives each built upgrade without a colour its default colour, as old versions of the game stored none.
void IslandUpgradeService::HandleMigrationOfUserIslandUpgradeDataForCustomColors() {
  if (!HasUserData()) return;
  bool hasChanged = false;
  for (const IslandUpgradeUserDataEntryVO& island : model.UserIslandUpgradeData()) {
    if (!island.IsCustomColorMigrationNeeded()) continue;
    hasChanged = true;
    for (const bool isMajor : {true, false})
      for (const std::string& id : island.Built(isMajor)) {
        const IslandUpgradeEntryVO* upgrade = GetIslandUpgradeDataEntry(island.IslandIndex, id, isMajor);
        if (upgrade && !model.HasCustomColor(island.IslandIndex, id))
          model.SetCustomColorForUpgrade(island.IslandIndex, id, upgrade->DefaultColorIndex);
      }
  }
  if (hasChanged) SaveAll();
}

const IslandUpgradeService::IslandUpgradeVO* IslandUpgradeService::GetIslandUpgradeData() const {
  return GetIslandUpgradeData(Player().CurrentIsland);
}

bool IslandUpgradeService::IsIslandFullyUpgraded() {
  return IsIslandFullyUpgraded(Player().CurrentIsland, /*onlyMajors=*/false);
}

bool IslandUpgradeService::IsNextIslandUnlocked() { return IsIslandUnlocked(Player().CurrentIsland + 1); }

bool IslandUpgradeService::IsLastIsland() const {
  return static_cast<int>(model.IslandUpgradeData().size()) == Player().CurrentIsland + 1;
}

bool IslandUpgradeService::DoesUpgradeExist(std::string_view upgradeId, bool isMajor) const {
  return GetIslandUpgradeDataEntry(Player().CurrentIsland, upgradeId, isMajor) != nullptr;
}

/// Whether the upgrade is built on the current island.
bool IslandUpgradeService::IsUpgradeUnlocked(std::string_view upgradeId, bool isMajor) {
  const IslandUpgradeUserDataEntryVO* island = GetIslandUpgradeUserData(Player().CurrentIsland);
  return island && ContainsId(island->Built(isMajor), upgradeId);
}

/// Whether the upgrade can be built now on the current island, if the player has the coins.
bool IslandUpgradeService::IsUpgradeAvailable(std::string_view upgradeId, bool isMajor) {
  const IslandUpgradeUserDataEntryVO* island = GetIslandUpgradeUserData(Player().CurrentIsland);
  const IslandUpgradeEntryVO* upgrade = GetIslandUpgradeDataEntry(Player().CurrentIsland, upgradeId, isMajor);
  return island && upgrade && !ContainsId(island->Built(isMajor), upgradeId) &&
         (upgrade->DependsOn.empty() || ContainsId(island->Major, upgrade->DependsOn));
}

/// Whether the player has the coins for an available upgrade, or for the next island.
bool IslandUpgradeService::IsUpgradeAvailable() {
  const IslandUpgradeVO* island = GetIslandUpgradeData();
  if (!island) return false;
  const int coins = Player().Coins.Value();
  for (const bool isMajor : {true, false})
    for (const IslandUpgradeEntryVO& upgrade : island->Entries(isMajor))
      if (IsUpgradeAvailable(upgrade.Id, isMajor) && GetIslandUpgradeCost(upgrade.Id) <= coins) return true;
  const bool canUnlockNextIsland = !IsNextIslandUnlocked() && !IsLastIsland() && IsIslandFullyUpgraded();
  return canUnlockNextIsland && coins >= island->NextIslandUnlock.Coins;
}

IslandUpgradeService::IslandRarity IslandUpgradeService::GetIslandUnlockRarity(
    int islandId, std::string_view upgradeId) const {
  for (const auto& island : Player().IslandUpgradeRarities.islands) {
    if (island.IslandId != islandId) continue;
    for (const auto& upgrade : island.Upgrades)
      if (upgrade.Id == upgradeId) return upgrade.Rarity;
    break;
  }
  ReportMissingTitleData("Could not get rarity for Island: " + std::to_string(islandId) +
                         ", Upgrade: " + std::string(upgradeId));
  return IslandRarity::Common;
}

int IslandUpgradeService::GetIslandUpgradeCost(IslandRarity rarity) const {
  const auto& prices = Player().RarityPrices.IslandCosts;
  const auto price =
      std::find_if(prices.begin(), prices.end(), [&](const auto& row) { return row.Rarity == rarity; });
  if (price != prices.end() && price->Cost > 0) return price->Cost;
  ReportMissingTitleData("Could not get IslandUpgradeCost for rarity '" +
                         std::string(Engine::NamesOf<IslandRarity>::Name(rarity)) + "'");
  return fallbackUpgradeCost;
}

int IslandUpgradeService::GetIslandUpgradeCost(int islandId, std::string_view upgradeId) const {
  if (IsFTUEIslandUnlock(islandId, upgradeId)) return tutorialUpgradeCost;
  return GetIslandUpgradeCost(GetIslandUnlockRarity(islandId, upgradeId));
}

int IslandUpgradeService::GetIslandUpgradeCost(std::string_view upgradeId) const {
  return GetIslandUpgradeCost(Player().CurrentIslandId, upgradeId);
}

/// Builds the upgrade on the current island if it is available and the player has the coins.
void IslandUpgradeService::UnlockUpgrade(std::string_view upgradeId, bool isMajor) {
  if (!IsUpgradeAvailable(upgradeId, isMajor)) return;
  const int cost = GetIslandUpgradeCost(upgradeId);
  if (Player().Coins.Value() < cost) return;

  const int index = Player().CurrentIsland;
  const IslandUpgradeEntryVO& upgrade = *GetIslandUpgradeDataEntry(index, upgradeId, isMajor);
  IslandUpgradeUserDataEntryVO& island = *GetIslandUpgradeUserData(index);
  island.Built(isMajor).push_back(upgrade.Id);
  island.SetColor(upgrade.Id, upgrade.DefaultColorIndex);
  PayAndSave(cost);
  MoveWaitingPetsIn();
  if (isMajor) DataCortexTrackingService::Instance().SendMetaGameUpgradeEvent(index, upgrade.Id);
  (isMajor ? OnMajorUpgradeUnlocked : OnMinorUpgradeUnlocked).CallListeners(upgrade);
}

/// Buys the island after the highest unlocked one, if everything on that one is built and the player has the
/// coins. Returns the next island even if it wasn't bought, or null if there is none.
const IslandUpgradeService::IslandUpgradeVO* IslandUpgradeService::UnlockNextIsland() {
  const IslandUpgradeUserDataEntryVO* highestIsland = GetActiveIslandUpgradeUserData();
  if (!highestIsland) return nullptr;
  const int index = highestIsland->IslandIndex;
  const IslandUpgradeVO* island = GetIslandUpgradeData(index);
  const IslandUpgradeVO* nextIsland = island ? GetIslandUpgradeData(index + 1) : nullptr;
  if (!nextIsland || IsIslandUnlocked(index + 1) || !IsIslandFullyUpgraded(index, /*onlyMajors=*/false))
    return nextIsland;
  const int cost = island->NextIslandUnlock.Coins;
  if (Player().Coins.Value() < cost) return nextIsland;

  UnlockIsland(index + 1);
  PayAndSave(cost);
  MoveWaitingPetsIn();
  QIV::Backend::EventTrigger::IslandUnlocked(index + 1);
  DataCortexTrackingService::Instance().SendMetaGameUpgradeEvent(index, "unlock_next_island");
  OnIslandUnlocked.CallListeners(*nextIsland);
  return nextIsland;
}

void IslandUpgradeService::ResetUserIslandUpgrades(int index) {
  if (IslandUpgradeUserDataEntryVO* island = GetIslandUpgradeUserData(index))
    *island = {.IslandIndex = index};
  SaveAll();
}

bool IslandUpgradeService::WasTreasureChestGranted(const QIV::Metagame::IslandData* island) const {
  const IslandUpgradeVO* upgrades = island ? &island->IslandUpgrade() : GetIslandUpgradeData();
  return upgrades && InventoryService::Instance().ContainsItem(upgrades->TreasureChestBundleId);
}

bool IslandUpgradeService::IsTreasureChestAvailable() {
  if (WasTreasureChestGranted() || !IsIslandFullyUpgraded()) return false;
  const QIV::Metagame::IslandData& island = *model.Islands()[Player().CurrentIsland];
  return static_cast<int>(island.AssociatedPetIDs().size()) >= island.TotalSpawnPoints();
}

void IslandUpgradeService::GrantTreasureChest() {
  if (!IsTreasureChestAvailable()) return;
  const action::vo::PlayFabGrantTreasureChestVO chest{GetIslandUpgradeData()->TreasureChestBundleId};
  ActionService::Instance().ExecuteImmediate(util::ActionFactory::CreateActionForVO(chest));
}

/// Writes payment and progress to the queue file together, as the game can be killed between two writes. If
/// it is killed before the island file is written, the next start of the game restores the progress from the
/// queue file.
void IslandUpgradeService::PayAndSave(int cost) {
  const ActionService::Batch wholePurchase;
  if (cost > 0) Player().ConsumeCoins(cost);
  Player().SaveUserData();
  model.SaveUserIslandUpgradeDataToDisk();
}

void IslandUpgradeService::SaveAll() {
  model.SaveUserIslandUpgradeDataToDisk();
  Player().SaveUserData();
}

}  // namespace com::kvib::qiv::service
