#include "game/player/islands/island_data.h"

#include <algorithm>
#include <stdexcept>

#include "game/player/islands/all_island_data.h"
#include "game/player/islands/island_upgrade_service.h"

namespace QIV::Metagame {

ENGINE_REGISTER(IslandData);
ENGINE_REGISTER(Backend::AllIslandData);

namespace {
/// What the player has built on the island. Null while the island is locked.
const auto* ProgressOn(const IslandData& island) {
  return IslandUpgradeService::Instance().GetIslandUpgradeUserData(island.Index());
}
}  // namespace

void IslandData::Describe(Engine::Description<IslandData>& d) {
  using I = IslandData;
  d.Base<Resource>()
      .Fields<&I::sceneGuid, &I::sceneName, &I::id, &I::sprite, &I::landmark, &I::assetBundleName,
              &I::defaultCameraDistance, &I::defaultCameraRotation, &I::islandUpgrade>();
}

/// The number of pets that can live on the island when all its upgrades are built.
int IslandData::TotalSpawnPoints() const {
  int points = islandUpgrade.InitialSpawnPoints;
  for (const bool isMajor : {true, false})
    for (const auto& upgrade : islandUpgrade.Entries(isMajor)) points += upgrade.UnlockSpawnPoints;
  return points;
}

/// The number of pets that can live on the island now.
int IslandData::CurrentlyAvailableSpawnPoints() const {
  int points = islandUpgrade.InitialSpawnPoints;
  const auto* progress = ProgressOn(*this);
  if (!progress) return points;
  for (const bool isMajor : {true, false}) {
    const std::vector<std::string>& builtIds = progress->Built(isMajor);
    for (const auto& upgrade : islandUpgrade.Entries(isMajor))
      if (std::find(builtIds.begin(), builtIds.end(), upgrade.Id) != builtIds.end())
        points += upgrade.UnlockSpawnPoints;
  }
  return points;
}

int IslandData::CurrentlyFreeSpawnPoints() const {
  return CurrentlyAvailableSpawnPoints() - static_cast<int>(associatedPetIDs.size());
}

int IslandData::CurrentlyBuiltUpgrades() const {
  const auto* progress = ProgressOn(*this);
  return progress ? static_cast<int>(progress->Major.size() + progress->Minor.size()) : 0;
}

bool IslandData::isChestUnlocked() const {
  const auto* progress = ProgressOn(*this);
  return progress && progress->Major.size() >= islandUpgrade.Major.size() &&
         progress->Minor.size() >= islandUpgrade.Minor.size();
}

/// Throws if the island's upgrades contradict each other.
void IslandData::AfterRead() {
  for (const bool isMajor : {true, false})
    for (const auto& upgrade : islandUpgrade.Entries(isMajor)) {
      // Each id must be unique, even between major and minor upgrades: colours and rarities are looked up by
      // the id alone.
      if (islandUpgrade.Find(upgrade.Id, isMajor) != &upgrade || islandUpgrade.Find(upgrade.Id, !isMajor))
        throw std::runtime_error("duplicate upgrade \"" + upgrade.Id + '"');
      if (!upgrade.DependsOn.empty() && !islandUpgrade.Find(upgrade.DependsOn, true))
        throw std::runtime_error(upgrade.Id + " depends on \"" + upgrade.DependsOn +
                                 "\", which is not a major upgrade of this island");
    }
}

}  // namespace QIV::Metagame
