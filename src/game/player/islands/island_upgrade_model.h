// What can be built on each island, what the player has built, and the file that keeps it.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "game/player/cache_file.h"
#include "game/player/islands/all_island_data.h"

namespace com::kvib::qiv::model {

/// The progress may be absent: before the first file or import, and after a file that can't be read.
class IslandUpgradeModel {
 public:
  using IslandUpgradeVO = vo::islandupgrade::IslandUpgradeVO;
  using EntryVO = vo::islandupgrade::IslandUpgradeUserDataEntryVO;
  static constexpr const char *SAVE_FILE = "island_upgrades.dat", *SAVE_FILE_OLD = "islandUpgrades.dat";

  IslandUpgradeModel();

  /// Gives each island its index.
  void LoadIslandUpgradeData(const QIV::Backend::AllIslandData& allIslandData);
  /// Both by island index.
  const std::vector<const IslandUpgradeVO*>& IslandUpgradeData() const { return islandUpgradeData; }
  const std::vector<Engine::Asset<QIV::Metagame::IslandData>>& Islands() const { return islands; }

  /// The unlocked islands; the progress must exist.
  std::vector<EntryVO>& UserIslandUpgradeData() { return userIslandUpgradeData.value().Upgrades; }
  /// None while the island is locked, and without progress.
  EntryVO* FindEntry(int islandIndex);
  bool HasValidUserIslandUpgradeData() const;
  int UserIslandUpgradeDataScore() const;
  /// Whether another copy of the progress has come further: by score, and at equal score by minors. Throws
  /// when the text is no such JSON.
  bool IsBehind(std::string_view otherJson) const;

  void CreateNewIslandUpgradeUserData() { userIslandUpgradeData.emplace(); }
  /// Leaves empty progress, also where there was none.
  void ClearUserData() { CreateNewIslandUpgradeUserData(); }
  /// Empty without progress.
  std::string UserIslandUpgradeDataJson() const;
  /// An empty text changes nothing. Nor does one that is no such JSON, which throws.
  void SetUserIslandUpgradeDataJson(std::string_view json);

  void SaveUserIslandUpgradeDataToDisk();
  void LoadUserIslandUpgradeDataFromDisk();
  /// The old file goes, too.
  void DeleteFromDisk();

  /// -1 when none is stored.
  int GetCustomColorOfUpgrade(int islandIndex, std::string_view upgradeId);
  bool HasCustomColor(int islandIndex, std::string_view upgradeId);
  /// Saves the file.
  void SetCustomColorForUpgrade(int islandIndex, std::string_view upgradeId, int colorIndex);

 private:
  vo::islandupgrade::IslandUpgradeCustomColorVO* FindColor(int islandIndex, std::string_view upgradeId);

  QIV::Backend::CacheFile file;
  std::optional<vo::islandupgrade::IslandUpgradeUserDataVO> userIslandUpgradeData;
  std::vector<Engine::Asset<QIV::Metagame::IslandData>> islands;
  std::vector<const IslandUpgradeVO*> islandUpgradeData;  // within these
};

}  // namespace com::kvib::qiv::model
