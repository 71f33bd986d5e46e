// A bubble on the rack gives way to a shot that lands near it, and springs back.
#pragma once
#include "engine/base/curve.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay {

/// Stands on the object that carries the bubble's pictures, and moves it around its place of rest.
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
  /// The bubble falls: it does so from where it is.
  void AbortImpact() { isAnimating = false; }
  void ResetAnimation();

  IBubble* bubble = nullptr;  // above
  float animationSpeed = 2, animationTime = 1;
  Engine::Curve impactCurve;  // how far along the push, by time

  bool isAnimating = false;
  Engine::Vec2 targetOffset{0};
  float animationTimer = 0, delay = -1;
};

}  // namespace QIV::Gameplay
