// The backgrounds of levels.
#pragma once
#include "game/core/scene_behaviour.h"

namespace QIV::Gameplay {

/// All of them are there from the start; one is seen, and only its pictures are on the graphics card.
class GameplayEnvironment : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<GameplayEnvironment>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&GameplayEnvironment::pet>();
  }
  void Activate() { Object().SetActive(true); }
  void Deactivate();
  /// With a GameplayPet of its own. None: the pet stands where it does before most backdrops.
  Engine::SceneObject* Pet() const { return pet.Get(); }

 private:
  Engine::Ref<Engine::SceneObject> pet;
};

}  // namespace QIV::Gameplay
