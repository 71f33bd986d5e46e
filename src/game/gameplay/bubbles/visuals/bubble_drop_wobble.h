// A bubble that has lost its hold wobbles while it begins to fall.
#pragma once
#include "engine/animate/tween.h"
#include "game/core/scene_behaviour.h"

namespace QIV::Gameplay {

/// On the pictures of a bubble.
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
