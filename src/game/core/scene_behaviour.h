// The base class of the game's behaviours.
#pragma once
#include "engine/scene/behaviour.h"

namespace Vexo {

using SceneBehaviour = Engine::Behaviour;

class InstantDestruction : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<InstantDestruction>& d) { d.Base<SceneBehaviour>(); }
  void Started() override { Engine::Destroy(&Object()); }
};

}  // namespace Vexo
