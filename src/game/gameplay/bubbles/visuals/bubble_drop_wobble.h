// Makes a bubble wobble as it starts to fall.
#pragma once
#include "engine/animate/tween.h"
#include "game/core/scene_behaviour.h"

namespace QIV::Gameplay {

/// Wobbles its own object when the bubble starts to fall. Put it on the object with the bubble's graphics.
class BubbleDropWobble : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<BubbleDropWobble>& d) { d.Base<Vexo::SceneBehaviour>(); }
  void Created() override;

 private:
  void Wobble();
  void Settle() { wobble.Stop(/*complete=*/true); }
  Engine::Tween wobble;
};

}  // namespace QIV::Gameplay
