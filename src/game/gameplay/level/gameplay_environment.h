// The backgrounds of levels.
#pragma once
#include "game/core/scene_behaviour.h"

namespace QIV::Gameplay {

/// All of them are there from the start; one is seen.
class GameplayEnvironment : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<GameplayEnvironment>& d) { d.Base<Vexo::SceneBehaviour>(); }
  void Activate() { Object().SetActive(true); }
  void Deactivate() { Object().SetActive(false); }
};

}  // namespace QIV::Gameplay
