// IslandUpgradeService: the functions that don't use the player's account. The others are in
// island_upgrade_purchases.cpp.
#include "game/player/islands/island_upgrade_service.h"

namespace com::kvib::qiv::service {

void IslandUpgradeService::CreateInitialIslandUpgradeUserData() {
  Clear();
  model.SaveUserIslandUpgradeDataToDisk();
}

void IslandUpgradeService::Clear() {
  model.ClearUserData();
  UnlockIsland(0);
}

void IslandUpgradeService::UnlockIsland(int index) {
  if (!HasUserData()) model.CreateNewIslandUpgradeUserData();
  if (!IsIslandUnlocked(index)) model.UserIslandUpgradeData().push_back({.IslandIndex = index});
}

/// Players unlock the islands in order, so the last entry is the highest island.
IslandUpgradeService::IslandUpgradeUserDataEntryVO* IslandUpgradeService::GetActiveIslandUpgradeUserData() {
  return HasUserData() ? &model.UserIslandUpgradeData().back() : nullptr;
}

const IslandUpgradeService::IslandUpgradeVO* IslandUpgradeService::GetIslandUpgradeData(int index) const {
  const auto& islands = model.IslandUpgradeData();
  return index >= 0 && index < static_cast<int>(islands.size()) ? islands[index] : nullptr;
}

const IslandUpgradeService::IslandUpgradeEntryVO* IslandUpgradeService::GetIslandUpgradeDataEntry(
    int index, std::string_view upgradeId, bool isMajor) const {
  const IslandUpgradeVO* island = GetIslandUpgradeData(index);
  return island ? island->Find(upgradeId, isMajor) : nullptr;
}

bool IslandUpgradeService::IsIslandFullyUpgraded(int index, bool onlyMajors) {
  const IslandUpgradeUserDataEntryVO* built = GetIslandUpgradeUserData(index);
  const IslandUpgradeVO* upgrades = GetIslandUpgradeData(index);
  if (!built || !upgrades || built->Major.size() != upgrades->Major.size()) return false;
  return onlyMajors || built->Minor.size() >= upgrades->Minor.size();
}

/// The islands are finished in order, so it is enough to look at the last one. Minor upgrades don't count.
bool IslandUpgradeService::HasUpgradableOrUnlockableIslandsLeft() {
  const int lastIsland = static_cast<int>(model.IslandUpgradeData().size()) - 1;
  return !IsIslandFullyUpgraded(lastIsland, /*onlyMajors=*/true);
}

bool IslandUpgradeService::IsFTUEIslandUnlock(int islandId, std::string_view upgradeId) {
  constexpr int tutorialIslandId = 8;
  return islandId == tutorialIslandId && (upgradeId == "major1" || upgradeId == "major2");
}

}  // namespace com::kvib::qiv::service
