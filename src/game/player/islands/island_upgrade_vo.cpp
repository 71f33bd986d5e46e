/*
 * Lists the fields of an island's upgrades for the engine's descriptions. IslandIndex is left out,
 * since LoadIslandUpgradeData sets it and the content does not.
 */
#include "game/player/islands/island_upgrade_vo.h"

namespace com::kvib::qiv::vo::islandupgrade {

void IslandUpgradeEntryVO::Describe(Engine::Description<IslandUpgradeEntryVO>& d) {
  using V = IslandUpgradeEntryVO;
  d.Fields<&V::Id, &V::DependsOn, &V::UnlockSpawnPoints, &V::Sprite, &V::DefaultColorIndex>();
}

void IslandUpgradeVO::Describe(Engine::Description<IslandUpgradeVO>& d) {
  using V = IslandUpgradeVO;
  d.Fields<&V::TreasureChestBundleId, &V::InitialSpawnPoints, &V::Major, &V::Minor, &V::NextIslandUnlock>();
}

}  // namespace com::kvib::qiv::vo::islandupgrade
