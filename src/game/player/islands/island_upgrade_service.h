// Progress on the islands: what is unlocked and built, what that costs, and when the chest opens.
#pragma once
#include <string_view>

#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "game/player/islands/island_upgrade_model.h"

namespace com::kvib::qiv::service {

/// Where no index is given, the player's CurrentIsland is meant. Without progress all counts as locked and
/// not built. Pointers into the progress hold until an island is unlocked or the progress is replaced.
class IslandUpgradeService : public Vexo::Singleton<IslandUpgradeService> {
 public:
  using IslandRarity = QIV::Metagame::IslandRarity;
  using IslandUpgradeVO = vo::islandupgrade::IslandUpgradeVO;
  using IslandUpgradeEntryVO = vo::islandupgrade::IslandUpgradeEntryVO;
  using IslandUpgradeUserDataEntryVO = vo::islandupgrade::IslandUpgradeUserDataEntryVO;

  EventList<const IslandUpgradeEntryVO&> OnMajorUpgradeUnlocked{2}, OnMinorUpgradeUnlocked{2};
  /// With the new island.
  EventList<const IslandUpgradeVO&> OnIslandUnlocked{2};

  /// Once: loads the file or, on a fresh install, makes it.
  void Initialize();
  model::IslandUpgradeModel& Model() { return model; }
  bool HasUserData() const { return model.HasValidUserIslandUpgradeData(); }
  /// The first island and nothing built; saves the file.
  void CreateInitialIslandUpgradeUserData();
  /// The same without saving.
  void Clear();
  /// Gives built upgrades without a colour their default one.
  void HandleMigrationOfUserIslandUpgradeDataForCustomColors();

  bool IsIslandUnlocked(int index) { return model.FindEntry(index) != nullptr; }
  IslandUpgradeUserDataEntryVO* GetIslandUpgradeUserData(int index) { return model.FindEntry(index); }
  /// Of the highest unlocked island.
  IslandUpgradeUserDataEntryVO* GetActiveIslandUpgradeUserData();
  const IslandUpgradeVO* GetIslandUpgradeData(int index) const;
  const IslandUpgradeVO* GetIslandUpgradeData() const;
  const IslandUpgradeEntryVO* GetIslandUpgradeDataEntry(int index, std::string_view upgradeId,
                                                        bool isMajor) const;

  bool IsIslandFullyUpgraded(int index, bool onlyMajors);
  bool IsIslandFullyUpgraded();
  bool IsNextIslandUnlocked();
  bool IsLastIsland() const;
  /// Until all majors of the last island are built.
  bool HasUpgradableOrUnlockableIslandsLeft();

  bool DoesUpgradeExist(std::string_view upgradeId, bool isMajor) const;
  bool IsUpgradeUnlocked(std::string_view upgradeId, bool isMajor);
  /// Not built yet, and what it depends on is.
  bool IsUpgradeAvailable(std::string_view upgradeId, bool isMajor);
  /// The player's coins suffice for an upgrade or for the next island.
  bool IsUpgradeAvailable();

  /// The two upgrades that the tutorial has the player buy.
  static bool IsFTUEIslandUnlock(int islandId, std::string_view upgradeId);
  // What the tables lack is reported, and counts as Common or as 100 coins.
  IslandRarity GetIslandUnlockRarity(int islandId, std::string_view upgradeId) const;
  int GetIslandUpgradeCost(IslandRarity rarity) const;
  int GetIslandUpgradeCost(int islandId, std::string_view upgradeId) const;
  int GetIslandUpgradeCost(std::string_view upgradeId) const;

  /// Neither pays nor saves.
  void UnlockIsland(int index);
  /// Pays and saves. Nothing happens unless the upgrade is available and the coins suffice.
  void UnlockUpgrade(std::string_view upgradeId, bool isMajor);
  /// The island after the highest unlocked one, whether or not it could be bought; none after the last.
  const IslandUpgradeVO* UnlockNextIsland();
  void ResetUserIslandUpgrades(int index);

  bool WasTreasureChestGranted(const QIV::Metagame::IslandData* island = nullptr) const;
  /// Not yet granted, all is built, and every spawn point has its pet.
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
