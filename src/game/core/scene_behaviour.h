// What the game's behaviours stand on.
#pragma once
#include "engine/scene/behaviour.h"

namespace Vexo {

using SceneBehaviour = Engine::Behaviour;

/// Removes its own object as soon as it starts.
class InstantDestruction : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<InstantDestruction>& d) { d.Base<SceneBehaviour>(); }
  void Started() override { Engine::Destroy(&Object()); }
};

}  // namespace Vexo

namespace QIV::Gameplay {

/// Part of a level that is made ready for the next one instead of being made anew.
class IGameplayComponent {
 public:
  virtual ~IGameplayComponent() = default;
  virtual void Clear() = 0;
};

}  // namespace QIV::Gameplay
