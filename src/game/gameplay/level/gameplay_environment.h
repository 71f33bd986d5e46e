// The backgrounds of levels.
#pragma once
#include "game/core/scene_behaviour.h"

namespace QIV::Gameplay {

/// The background of a level. All backgrounds exist from the start, but only the visible one has its textures
/// on the GPU.
class GameplayEnvironment : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<GameplayEnvironment>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&GameplayEnvironment::pet>();
  }
  void Activate() { Object().SetActive(true); }
  void Deactivate();
  /// Returns the object with this background's GameplayPet. If null, the pet stands at its usual place.
  Engine::SceneObject* Pet() const { return pet.Get(); }

 private:
  Engine::Ref<Engine::SceneObject> pet;
};

}  // namespace QIV::Gameplay
