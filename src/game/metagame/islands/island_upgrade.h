// One thing that can be built on an island, with its look before and after.
#pragma once
#include "game/metagame/islands/color_tint_applier_view.h"
#include "game/metagame/islands/pet_spawn_point.h"

namespace QIV::Metagame {

class IslandUpgrade : public Vexo::SceneBehaviour {
 public:
  static constexpr std::string_view UpgradeAnimationTrigger = "Upgrade";
  static void Describe(Engine::Description<IslandUpgrade>& d);

  const std::string& IslandUpgradeId() const { return islandUpgradeId; }
  /// Usable once the upgrade is built.
  const std::vector<Engine::Ref<PetSpawnPoint>>& SpawnPoints() const { return spawnPoints; }

  /// Shows the built look, unless Upgrade is still playing.
  void InstantUpgrade();
  /// Flies the camera here, and then builds the upgrade while the player watches. If the camera is busy,
  /// shows the built look at once.
  void Upgrade();

 private:
  void ShowChosenColour();
  void OnCameraStateChange(CameraService::State state);
  Engine::Routine PlayBuildingAnimation();
  void OfferColoursAndFlyBack();
  void FlyBack();
  void FinishUpgrade();
  void LetNextTapCloseToaster();
  Engine::SceneObject& BuiltLook() const { return *add; }
  Engine::SceneObject& LookBefore() const { return *remove; }

  std::string islandUpgradeId;
  std::vector<Engine::Ref<PetSpawnPoint>> spawnPoints;
  Engine::Ref<Engine::SceneObject> add, remove;  // `add` replaces `remove` when the upgrade is built
  Engine::Ref<Engine::Animator> animator;
  Engine::Ref<CameraTarget> cameraTarget;
  float animatorDelay = 0;  // seconds until the colour picker opens; 0: when the animation ends

  Engine::Ref<ColorTintApplierView> colorTintView;
  Engine::RoutineHandle buildingAnimation;
  bool playing = false;
};

}  // namespace QIV::Metagame
