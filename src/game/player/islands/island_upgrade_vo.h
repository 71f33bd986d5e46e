// The part of an island's record (island_data.h) that says what can be built there.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/sprite.h"

namespace com::kvib::qiv::vo::islandupgrade {

struct IslandUpgradeEntryVO {
  static void Describe(Engine::Description<IslandUpgradeEntryVO>& d);
  std::string Id;
  std::string DependsOn;  // the id of a major upgrade that must be built first; may be empty
  int UnlockSpawnPoints = 0;
  Engine::Asset<Engine::Sprite> Sprite;
  int DefaultColorIndex = 0;
};

/// The purchase of the next island. Xp and UnlockSpawnPoints are unused.
struct IslandUpgradeIslandUnlockVO {
  static void Describe(Engine::Description<IslandUpgradeIslandUnlockVO>& d) {
    using V = IslandUpgradeIslandUnlockVO;
    d.Fields<&V::Xp, &V::Coins, &V::Sprite, &V::UnlockSpawnPoints>();
  }
  int Xp = 0;
  int Coins = 0;  // the price
  Engine::Asset<Engine::Sprite> Sprite;
  int UnlockSpawnPoints = 0;
};

struct IslandUpgradeVO {
  static void Describe(Engine::Description<IslandUpgradeVO>& d);
  const std::vector<IslandUpgradeEntryVO>& Entries(bool isMajor) const { return isMajor ? Major : Minor; }
  /// The first upgrade with that id, or null.
  const IslandUpgradeEntryVO* Find(std::string_view id, bool isMajor) const {
    for (const auto& entry : Entries(isMajor))
      if (entry.Id == id) return &entry;
    return nullptr;
  }

  std::string TreasureChestBundleId;
  int InitialSpawnPoints = 0;
  int IslandIndex = -1;  // set by IslandUpgradeModel::LoadIslandUpgradeData
  std::vector<IslandUpgradeEntryVO> Major, Minor;
  IslandUpgradeIslandUnlockVO NextIslandUnlock;
};

}  // namespace com::kvib::qiv::vo::islandupgrade

namespace QIV {
using namespace com::kvib::qiv::vo::islandupgrade;
}
