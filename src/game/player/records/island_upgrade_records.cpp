/*
 * Lists the fields of the player's buildings and of the price tables. A price takes two steps: the
 * rarity table gives an upgrade's rarity, and the cost record with that rarity gives the coins.
 */
#include "game/player/records/island_upgrade_records.h"

namespace com::kvib::qiv::vo {

void IslandUpgradeCostVO::Describe(Engine::Description<IslandUpgradeCostVO>& d) {
  d.Fields<&IslandUpgradeCostVO::Rarity, &IslandUpgradeCostVO::Cost>();
}

}  // namespace com::kvib::qiv::vo

namespace com::kvib::qiv::vo::islandupgrade {

void IslandUpgradeCustomColorVO::Describe(Engine::Description<IslandUpgradeCustomColorVO>& d) {
  d.Fields<&IslandUpgradeCustomColorVO::UpgradeId, &IslandUpgradeCustomColorVO::ColorIndex>();
}

void IslandUpgradeRarityElementVO::Describe(Engine::Description<IslandUpgradeRarityElementVO>& d) {
  d.Fields<&IslandUpgradeRarityElementVO::Id, &IslandUpgradeRarityElementVO::Rarity>();
}

void IslandUpgradeUserDataEntryVO::Describe(Engine::Description<IslandUpgradeUserDataEntryVO>& d) {
  using V = IslandUpgradeUserDataEntryVO;
  // Colors belongs with Major and Minor, because IsCustomColorMigrationNeeded compares their
  // sizes: 3 major and 2 minor upgrades without colours give 5 != 0, so true.
  d.Fields<&V::IslandIndex, &V::Major, &V::Minor, &V::Colors>();
}

void IslandUpgradeUserDataVO::Describe(Engine::Description<IslandUpgradeUserDataVO>& d) {
  d.Fields<&IslandUpgradeUserDataVO::Upgrades>();
}

void IslandUpgradeRarityIslandVO::Describe(Engine::Description<IslandUpgradeRarityIslandVO>& d) {
  // This table identifies islands by id, but the player's entries use the index, so the two can't
  // be compared directly.
  d.Fields<&IslandUpgradeRarityIslandVO::IslandId, &IslandUpgradeRarityIslandVO::Upgrades>();
}

void IslandUpgradeRarityVO::Describe(Engine::Description<IslandUpgradeRarityVO>& d) {
  d.Fields<&IslandUpgradeRarityVO::islands>();
}

}  // namespace com::kvib::qiv::vo::islandupgrade
