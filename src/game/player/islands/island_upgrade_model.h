// What can be built on each island, what the player has built, and the file that stores this progress.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "game/player/cache_file.h"
#include "game/player/islands/all_island_data.h"

namespace com::kvib::qiv::model {

/// The player's progress is missing until it is created, loaded or imported. It is also missing if its file
/// is damaged.
class IslandUpgradeModel {
 public:
  using IslandUpgradeVO = vo::islandupgrade::IslandUpgradeVO;
  using EntryVO = vo::islandupgrade::IslandUpgradeUserDataEntryVO;
  static constexpr const char *SAVE_FILE = "island_upgrades.dat", *SAVE_FILE_OLD = "islandUpgrades.dat";

  IslandUpgradeModel();

  /// Sets the list of islands, and gives each its index.
  void LoadIslandUpgradeData(const QIV::Backend::AllIslandData& allIslandData);
  /// The position in both lists is the island's index.
  const std::vector<const IslandUpgradeVO*>& IslandUpgradeData() const { return islandUpgradeData; }
  const std::vector<Engine::Asset<QIV::Metagame::IslandData>>& Islands() const { return islands; }

  /// One entry for each unlocked island. Throws if the progress is missing.
  std::vector<EntryVO>& UserIslandUpgradeData() { return userIslandUpgradeData.value().Upgrades; }
  /// Returns null if the island is locked or the progress is missing.
  EntryVO* FindEntry(int islandIndex);
  bool HasValidUserIslandUpgradeData() const;
  int UserIslandUpgradeDataScore() const;
  /// Whether the other progress has a higher score or, at equal scores, more minor upgrades. Throws if
  /// `otherJson` can't be read.
  bool IsBehind(std::string_view otherJson) const;

  void CreateNewIslandUpgradeUserData() { userIslandUpgradeData.emplace(); }
  /// Replaces the progress with an empty one.
  void ClearUserData() { CreateNewIslandUpgradeUserData(); }
  /// Returns an empty string if the progress is missing.
  std::string UserIslandUpgradeDataJson() const;
  /// Does nothing if `json` is empty. If it can't be read, throws and leaves the progress unchanged.
  void SetUserIslandUpgradeDataJson(std::string_view json);

  void SaveUserIslandUpgradeDataToDisk();
  void LoadUserIslandUpgradeDataFromDisk();
  /// Deletes SAVE_FILE_OLD, too.
  void DeleteFromDisk();

  /// -1 when none is stored.
  int GetCustomColorOfUpgrade(int islandIndex, std::string_view upgradeId);
  bool HasCustomColor(int islandIndex, std::string_view upgradeId);
  /// Also saves the progress.
  void SetCustomColorForUpgrade(int islandIndex, std::string_view upgradeId, int colorIndex);

 private:
  void ConvertOldFile();
  vo::islandupgrade::IslandUpgradeCustomColorVO* FindColor(int islandIndex, std::string_view upgradeId);

  QIV::Backend::CacheFile file;
  std::optional<vo::islandupgrade::IslandUpgradeUserDataVO> userIslandUpgradeData;
  std::vector<Engine::Asset<QIV::Metagame::IslandData>> islands;
  std::vector<const IslandUpgradeVO*> islandUpgradeData;  // owned by `islands`
};

}  // namespace com::kvib::qiv::model
