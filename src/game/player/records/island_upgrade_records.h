// What the player has built on the islands, and the tables that say what building costs.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/describe/description.h"

namespace QIV::Metagame {

/// The rarity of an upgrade, which decides its price.
enum class IslandRarity : std::int32_t { Common, Uncommon, Rare, Mythic };
Engine::Enum<IslandRarity::Common, IslandRarity::Mythic> Names(IslandRarity);

}  // namespace QIV::Metagame

namespace com::kvib::qiv::vo {

struct IslandUpgradeCostVO {
  static void Describe(Engine::Description<IslandUpgradeCostVO>& d);
  QIV::Metagame::IslandRarity Rarity = QIV::Metagame::IslandRarity::Common;
  int Cost = 0;  // coins
};

namespace islandupgrade {

struct IslandUpgradeCustomColorVO {
  static void Describe(Engine::Description<IslandUpgradeCustomColorVO>& d);
  std::string UpgradeId;
  int ColorIndex = 0;
};

/// What the player has built on one unlocked island.
struct IslandUpgradeUserDataEntryVO {
  static void Describe(Engine::Description<IslandUpgradeUserDataEntryVO>& d);
  bool IsCustomColorMigrationNeeded() const { return Major.size() + Minor.size() != Colors.size(); }
  std::vector<std::string>& Built(bool isMajor) { return isMajor ? Major : Minor; }
  const std::vector<std::string>& Built(bool isMajor) const { return isMajor ? Major : Minor; }
  void SetColor(std::string_view upgradeId, int colorIndex) {
    for (auto& color : Colors)
      if (color.UpgradeId == upgradeId) return void(color.ColorIndex = colorIndex);
    Colors.push_back({std::string(upgradeId), colorIndex});
  }

  int IslandIndex = 0;                        // not the island's id
  std::vector<std::string> Major{}, Minor{};  // ids, in the order built
  std::vector<IslandUpgradeCustomColorVO> Colors{};
};

struct IslandUpgradeUserDataVO {
  static void Describe(Engine::Description<IslandUpgradeUserDataVO>& d);
  /// The number of unlocked islands plus the number of built major upgrades.
  int UpgradeScore() const {
    int score = 0;
    for (const auto& island : Upgrades) score += 1 + static_cast<int>(island.Major.size());
    return score;
  }
  int MinorCount() const {
    int count = 0;
    for (const auto& island : Upgrades) count += static_cast<int>(island.Minor.size());
    return count;
  }
  bool IsBehind(const IslandUpgradeUserDataVO& other) const {
    if (UpgradeScore() != other.UpgradeScore()) return UpgradeScore() < other.UpgradeScore();
    return MinorCount() < other.MinorCount();
  }

  std::vector<IslandUpgradeUserDataEntryVO> Upgrades;
};

struct IslandUpgradeRarityElementVO {
  static void Describe(Engine::Description<IslandUpgradeRarityElementVO>& d);
  std::string Id;
  QIV::Metagame::IslandRarity Rarity = QIV::Metagame::IslandRarity::Common;
};

struct IslandUpgradeRarityIslandVO {
  static void Describe(Engine::Description<IslandUpgradeRarityIslandVO>& d);
  int IslandId = 0;
  std::vector<IslandUpgradeRarityElementVO> Upgrades;
};

/// The title data "islandUpgradeRarities".
struct IslandUpgradeRarityVO {
  static void Describe(Engine::Description<IslandUpgradeRarityVO>& d);
  std::vector<IslandUpgradeRarityIslandVO> islands;
};

}  // namespace islandupgrade
}  // namespace com::kvib::qiv::vo

namespace QIV {
using com::kvib::qiv::vo::islandupgrade::IslandUpgradeRarityVO;
using com::kvib::qiv::vo::islandupgrade::IslandUpgradeUserDataVO;
}  // namespace QIV
