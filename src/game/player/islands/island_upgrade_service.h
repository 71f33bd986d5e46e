// Progress on the islands: what is unlocked and built, what that costs, and when the chest opens.
#pragma once
#include <string_view>

#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "game/player/islands/island_upgrade_model.h"

namespace com::kvib::qiv::service {

/// Functions without an index refer to the player's CurrentIsland. Without progress, everything counts as
/// locked and not built. Pointers to progress are valid until an island is unlocked or progress is replaced.
class IslandUpgradeService : public Vexo::Singleton<IslandUpgradeService> {
 public:
  using IslandRarity = QIV::Metagame::IslandRarity;
  using IslandUpgradeVO = vo::islandupgrade::IslandUpgradeVO;
  using IslandUpgradeEntryVO = vo::islandupgrade::IslandUpgradeEntryVO;
  using IslandUpgradeUserDataEntryVO = vo::islandupgrade::IslandUpgradeUserDataEntryVO;

  EventList<const IslandUpgradeEntryVO&> OnMajorUpgradeUnlocked{2}, OnMinorUpgradeUnlocked{2};
  /// Called with the new island.
  EventList<const IslandUpgradeVO&> OnIslandUnlocked{2};

  /// Loads the progress from its file or, on a fresh install, creates this file. Only the first call counts.
  void Initialize();
  model::IslandUpgradeModel& Model() { return model; }
  bool HasUserData() const { return model.HasValidUserIslandUpgradeData(); }
  /// Resets the progress to the first island, with nothing built, and saves it.
  void CreateInitialIslandUpgradeUserData();
  /// Resets the progress in memory, but not in its file.
  void Clear();
  /// Gives each built upgrade that has no colour its default colour.
  void HandleMigrationOfUserIslandUpgradeDataForCustomColors();

  bool IsIslandUnlocked(int index) { return model.FindEntry(index) != nullptr; }
  IslandUpgradeUserDataEntryVO* GetIslandUpgradeUserData(int index) { return model.FindEntry(index); }
  /// The progress on the highest unlocked island.
  IslandUpgradeUserDataEntryVO* GetActiveIslandUpgradeUserData();
  const IslandUpgradeVO* GetIslandUpgradeData(int index) const;
  const IslandUpgradeVO* GetIslandUpgradeData() const;
  const IslandUpgradeEntryVO* GetIslandUpgradeDataEntry(int index, std::string_view upgradeId,
                                                        bool isMajor) const;

  bool IsIslandFullyUpgraded(int index, bool onlyMajors);
  bool IsIslandFullyUpgraded();
  bool IsNextIslandUnlocked();
  bool IsLastIsland() const;
  /// True until all major upgrades of the last island are built.
  bool HasUpgradableOrUnlockableIslandsLeft();

  bool DoesUpgradeExist(std::string_view upgradeId, bool isMajor) const;
  bool IsUpgradeUnlocked(std::string_view upgradeId, bool isMajor);
  /// Whether the upgrade can be built now, whatever it costs.
  bool IsUpgradeAvailable(std::string_view upgradeId, bool isMajor);
  /// Whether the player can afford an available upgrade or the next island.
  bool IsUpgradeAvailable();

  /// Whether this is one of the two upgrades that players build in the tutorial.
  static bool IsFTUEIslandUnlock(int islandId, std::string_view upgradeId);
  // If the title data lacks a rarity or a price, these functions report it, and return Common or 100 coins.
  IslandRarity GetIslandUnlockRarity(int islandId, std::string_view upgradeId) const;
  int GetIslandUpgradeCost(IslandRarity rarity) const;
  int GetIslandUpgradeCost(int islandId, std::string_view upgradeId) const;
  int GetIslandUpgradeCost(std::string_view upgradeId) const;

  /// Takes no coins, and doesn't save the progress.
  void UnlockIsland(int index);
  /// Pays and saves. Nothing happens unless the upgrade is available and the coins suffice.
  void UnlockUpgrade(std::string_view upgradeId, bool isMajor);
  /// Buys the next island if possible. Returns the next island even if it wasn't bought, or null if there is
  /// none.
  const IslandUpgradeVO* UnlockNextIsland();
  void ResetUserIslandUpgrades(int index);

  bool WasTreasureChestGranted(const QIV::Metagame::IslandData* island = nullptr) const;
  /// Whether everything is built, every spawn point has its pet, and the chest hasn't been granted yet.
  bool IsTreasureChestAvailable();
  void GrantTreasureChest();

 private:
  void PayAndSave(int cost);
  void SaveAll();

  model::IslandUpgradeModel model;
  bool initialized = false;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::IslandUpgradeService;
}
