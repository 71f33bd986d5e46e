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
  /// They can be used once it is built.
  const std::vector<Engine::Ref<PetSpawnPoint>>& SpawnPoints() const { return spawnPoints; }

  /// Shows it built, unless it is just being built.
  void InstantUpgrade();
  /// The camera flies here, it is built, the player picks its colour if it has several, and the camera flies
  /// back to the toaster. While the camera is elsewhere, it is built at once.
  void Upgrade();

 private:
  void ProcessCustomColors();
  void OnCameraStateChange(CameraService::State state);
  Engine::Routine CameraStateOnTarget();
  void FlyBack();

  std::string islandUpgradeId;
  std::vector<Engine::Ref<PetSpawnPoint>> spawnPoints;
  Engine::Ref<Engine::SceneObject> add, remove;  // the built look, and the one before
  Engine::Ref<Engine::Animator> animator;
  Engine::Ref<CameraTarget> cameraTarget;
  float animatorDelay = 0;  // seconds of building before the picker opens; 0: as long as the animation

  Engine::Ref<ColorTintApplierView> colorTintView;
  Engine::RoutineHandle building;
  bool playing = false;
};

}  // namespace QIV::Metagame
