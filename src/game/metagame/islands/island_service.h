// The root of an island's scene: its upgrades, its places for pets, and the pets on them.
#pragma once
#include "game/core/camera/camera_service.h"
#include "game/core/i_game_service.h"
#include "game/core/input/i_event_input.h"
#include "game/metagame/islands/i_island_service.h"
#include "game/metagame/islands/island_upgrade.h"
#include "game/metagame/islands/pet_spawn_point.h"
#include "game/player/islands/island_data.h"

namespace Vexo {
class UIContainer;
}

namespace QIV::Metagame {

class MetaGameElementPools;

/// Shows the island with its upgrades and pets. While the player is in a level, the pets are back in their
/// pools. Each heading below names the source file of its functions.
class IslandService : public Vexo::SceneBehaviour, public IIslandService {
 public:
  using PetId = Backend::Data::PetData::PetId;
  static void Describe(Engine::Description<IslandService>& d);

  // ---- Showing the island, and its upgrades: island_service.cpp

  void Initialize(Metagame::IslandData& data, IGameService& game, MetaGameElementPools& pools, bool activate);
  void Activate();
  void Deactivate();
  void ShowVisuals(bool show);
  /// Call before unloading the scene. Returns the pets to their pools, and hides the island.
  void Leave();

  Metagame::IslandData* IslandData() const override { return data; }
  int IslandIndex() const { return data->Index(); }
  Engine::SceneObject* RotationCenter() const { return rotationCenter.Get(); }
  const std::vector<Engine::Ref<IslandUpgrade>>& MajorUpgrades() const { return majorUpgrades; }
  /// Returns null if the scene has no such upgrade.
  IslandUpgrade* FindUpgrade(std::string_view upgradeId, bool isMajor) const;
  std::span<const Engine::Colour> ColorsForItemCustomisation() const override {
    return colorsForItemCustomisation;
  }

  void InstantlyUpgradeToCurrentIslandUpgrades() override;
  void ShowIslandUpgradeCompletedToaster(std::string_view upgradeId) override;
  void IslandUpgradeCompletedForceInput() override;
  void KeepViewClear(bool clear) override;

  void Created() override;

  // ---- Placing pets, and the arrival of a bought one: island_service_pets.cpp

  /// Called for each pet that is placed, except for a bought pet that has just arrived.
  EventList<Pet&> OnPetSpawned;
  const std::vector<Engine::Ref<Pet>>& Pets() const override { return pets; }
  bool HasFreeSpaceForNewPets() const { return data->CurrentlyFreeSpawnPoints() > 0; }
  void ClearSpawnpoints();
  /// This pet is placed by SpawnLatestPurchasedPet, not with the others.
  void SetPurchasedPet(PetId pet);
  void SpawnLatestPurchasedPet() override;

  // ---- Feeding: island_service_feeding.cpp

  PetSpawnPoint* PetFeedingSpawnPoint() const override { return petFeedingSpawnPoint.Get(); }
  void FeedPets() override;

 private:
  using UpgradeEntry = IslandUpgradeEntryVO;
  using SpawnPoints = std::vector<Engine::Ref<PetSpawnPoint>>;

  void WelcomeToUnlockedIsland();
  void OnGameplayStarted(Gameplay::GameplayMode) { Deactivate(); }
  void OnProgressLoaded();
  void MajorUpgradeUnlocked(const UpgradeEntry& entry);
  void MinorUpgradeUnlocked(const UpgradeEntry& entry);
  void PlayUpgrade(IslandUpgrade& upgrade);
  void IslandUnlocked(const IslandUpgradeVO&);
  void HideTalkingHeadOnNextTap(const Vexo::Input::IInputInformation&);
  void OnPopupOpenedOnToaster(Vexo::UIContainer* toaster, Vexo::UIContainer* popup);
  void CloseUpgradeToasterAtOnce();
  void EndUpgradeToaster();
  void OnToasterClosed(Vexo::UIContainer* toaster);
  void SchedulePetListUnlock(int level);

  void AddSpawnPointsOfBuiltUpgrades();
  void AddFreeSpawnPoints(const SpawnPoints& points);
  PetSpawnPoint* GetRandomSpawnPoint();
  void RefreshSpawnPointsAndRespawnPets();
  void UpdatePets();
  void PlaceMissingPets(int giftCount);
  bool IsOnIsland(PetId pet) const;
  bool IsMissing(PetId pet) const;
  Pet* PlacePet(PetSpawnPoint& point, PetId pet, bool randomizeWelcomeAnimation);
  PetSpawnPoint* FindPlaceForPurchasedPet();
  void TravelToPurchasedPet();
  void FlyToArrivingPet();
  void PetSpawnCameraAnimationHandling(CameraService::State state);
  void SpawnPetFromAnimation() { PlaceArrivingPet(); }
  void PlaceArrivingPet();
  bool HasPlacedArrivingPet() const;
  void FinishArrival();
  bool CompleteTutorialPurchase();
  void FlyXPToCounter(const PetSpawnPoint& point, int xp);
  void StartArrivalTutorialSteps();
  void CompleteArrivalTutorialSteps();

  PetSpawnPoint* ChoosePetToVisit() const;
  void OnFeedingFlightState(CameraService::State state);
  void OfferGift();
  void OnFeedingFlightEnded();
  Engine::Routine PlayFeedingSounds();
  void OnPetTappedDuringPetFeeding(const Vexo::Input::IInputInformation& tap);
  void BeginToWaitForTap();
  void StopWaitingForTap();
  void ListenToFeedingTaps(bool listen);
  Engine::Routine EndFeedingWhenPopupOpens();
  Engine::Routine ShowFeedingReward(PetId pet);
  void FlyBackWhenPopupCloses();
  void OnFeedingRewardClosed(Vexo::UIContainer* popup);
  void FlyBackFromFeeding();
  void AskForNotifications();

  std::vector<Engine::Ref<Engine::SceneObject>> visualElements;
  SpawnPoints alwaysAvailablePetSpawnPoints;
  std::vector<Engine::Ref<IslandUpgrade>> majorUpgrades, minorUpgrades;
  Engine::Ref<Engine::SceneObject> rotationCenter;
  std::vector<Engine::Colour> colorsForItemCustomisation;

  Metagame::IslandData* data = nullptr;
  Engine::Ref<IGameService> gameService;
  Engine::Ref<MetaGameElementPools> metagameElementsPool;
  bool isShown = false, isLeaving = false, upgradeToasterIsOpen = false, viewIsClear = false;
  std::vector<Engine::Ref<Pet>> pets;
  SpawnPoints allAvailablePetSpawnPoints;  // the free ones
  SpawnPoints occupiedPetSpawnPoints;
  Engine::Ref<PetSpawnPoint> petFeedingSpawnPoint;
  Engine::RoutineHandle popupWatch;  // runs EndFeedingWhenPopupOpens until the player opens the gift
  PetId latestPurchasedPet = PetId::None;
  Engine::Ref<PetSpawnPoint> spawnPointForLatestPurchasedPet;  // only set while the pet arrives
};

}  // namespace QIV::Metagame
