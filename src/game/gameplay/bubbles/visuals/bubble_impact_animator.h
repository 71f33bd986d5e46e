// Pushes a bubble on the rack aside when a shot lands near it, and lets it spring back.
#pragma once
#include "engine/base/curve.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay {

/// Moves its own object when a shot lands near the bubble. Put it on the object with the bubble's graphics.
class BubbleImpactAnimator : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<BubbleImpactAnimator>& d) {
    using B = BubbleImpactAnimator;
    d.Base<Vexo::SceneBehaviour>().Fields<&B::animationSpeed, &B::animationTime, &B::impactCurve>();
  }

  void Created() override;
  void Update() override;
  void Disabled() override;

 private:
  void PlayHitAnimation(const ImpactPush& push);
  /// Called when the bubble drops. Stops the animation without moving the bubble back.
  void AbortImpact() { isAnimating = false; }
  void ResetAnimation();

  IBubble* bubble = nullptr;  // on this object or one of its parents
  float animationSpeed = 2, animationTime = 1;
  Engine::Curve impactCurve;  // x: time; y: fraction of targetOffset

  bool isAnimating = false;
  Engine::Vec2 targetOffset{0};
  float animationTimer = 0, delay = -1;
};

}  // namespace QIV::Gameplay
