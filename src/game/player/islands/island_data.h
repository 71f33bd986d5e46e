// The record of one island:
//
//   +IslandData id=8 sceneName=KettleCove assetBundleName=island_ftux sprite=islands/postcards/KettleCove
//     islandUpgrade TreasureChestBundleId=TreasureChest8 InitialSpawnPoints=4
//       NextIslandUnlock Coins=500 Sprite=islands/postcards/Mistwood
//       Major
//         - Id=major1
//         - Id=major2 DependsOn=major1 UnlockSpawnPoints=1
//       Minor
//         - Id=minor1 DependsOn=major2
#pragma once
#include <string>
#include <vector>

#include "game/core/ids/pet_id.h"
#include "game/player/islands/island_upgrade_vo.h"
#include "game/player/records/island_upgrade_records.h"

namespace QIV::Metagame {

/// An island has two numbers. Its Index in AllIslandData is used for progress, the current island and the
/// pets' homes. Its Id is chosen by designers, and used for terms, rarities and talking heads.
class IslandData : public Engine::Resource {
 public:
  using IslandRarity = Metagame::IslandRarity;
  using IslandUpgradeVO = QIV::IslandUpgradeVO;
  using PetId = Backend::Data::PetData::PetId;
  static void Describe(Engine::Description<IslandData>& d);

  int Id() const { return id; }
  /// -1 until the upgrade model has loaded the list of islands.
  int Index() const { return islandUpgrade.IslandIndex; }
  const std::string& SceneName() const { return sceneName; }
  const std::string& SceneGuid() const { return sceneGuid; }
  const std::string& AssetBundleName() const { return assetBundleName; }
  const Engine::Asset<Engine::Sprite>& Sprite() const { return sprite; }
  /// A picture of the island's landmark, for places where the whole island would be too small.
  const Engine::Asset<Engine::Sprite>& Landmark() const { return landmark ? landmark : sprite; }
  /// If 0 or less, the camera's own settings apply.
  float DefaultCameraDistance() const { return defaultCameraDistance; }
  /// In degrees, around the y axis.
  float DefaultCameraRotation() const { return defaultCameraRotation; }
  IslandUpgradeVO& IslandUpgrade() { return islandUpgrade; }
  const IslandUpgradeVO& IslandUpgrade() const { return islandUpgrade; }

  /// The player's pets that live here. UserService fills the list from the inventory.
  std::vector<PetId>& AssociatedPetIDs() { return associatedPetIDs; }
  const std::vector<PetId>& AssociatedPetIDs() const { return associatedPetIDs; }
  void ResetPetToIslandAssociation() { associatedPetIDs.clear(); }

  // Each spawn point is a place for one pet. Upgrades add spawn points.
  int AlwaysAvailablePetSpawnPoints() const { return islandUpgrade.InitialSpawnPoints; }
  int TotalSpawnPoints() const;
  int CurrentlyAvailableSpawnPoints() const;
  /// Negative if the island has more pets than spawn points.
  int CurrentlyFreeSpawnPoints() const;
  int CurrentlyBuiltUpgrades() const;
  /// Whether all upgrades are built. IslandUpgradeService::IsTreasureChestAvailable checks the pets, too.
  bool isChestUnlocked() const;

 protected:
  void AfterRead() override;

 private:
  std::string sceneGuid, sceneName;
  int id = 0;
  Engine::Asset<Engine::Sprite> sprite, landmark;
  std::string assetBundleName;
  float defaultCameraDistance = -1, defaultCameraRotation = 0;
  IslandUpgradeVO islandUpgrade;
  std::vector<PetId> associatedPetIDs;
};

}  // namespace QIV::Metagame
