#include "game/gameplay/bubbles/visuals/bubble_impact_animator.h"

#include "game/core/time/time.h"

namespace QIV::Gameplay {

using Engine::Listen;
ENGINE_REGISTER(BubbleImpactAnimator);

void BubbleImpactAnimator::Created() {
  bubble = Object().FindInSelfOrAncestors<IBubble>();
  Engine::Require(bubble, "BubbleImpactAnimator must be inside a bubble");
  bubble->OnBubbleNeedsImpactAnimation().RegisterListener(
      Listen<&BubbleImpactAnimator::PlayHitAnimation>(this));
  // A bubble that drops stops where it is now, and falls from there.
  bubble->OnDropped().RegisterListener(Listen<&BubbleImpactAnimator::AbortImpact>(this));
  // Before another animation moves the bubble, it returns to its place.
  bubble->OnBubbleNeedsToAbortImpactAnimation().RegisterListener(
      Listen<&BubbleImpactAnimator::ResetAnimation>(this));
}

void BubbleImpactAnimator::PlayHitAnimation(const ImpactPush& push) {
  if (isAnimating) return;
  isAnimating = true;
  targetOffset = push.direction;
  delay = push.delay;
}

/// Waits for the delay, and then moves the object along impactCurve until animationTime has passed.
void BubbleImpactAnimator::Update() {
  if (!isAnimating) return;
  const float timeStep = Vexo::Time::DeltaTime() * animationSpeed;
  if (delay >= 0) {
    delay -= timeStep;
    return;
  }
  animationTimer += timeStep;
  // The offset grows from 0, so that the bubble doesn't jump.
  const float fractionOfOffset = impactCurve.At(animationTimer) * std::min(animationTimer, 1.f);
  GetTransform().SetLocalPosition(Engine::Vec3(targetOffset * fractionOfOffset, 0));
  if (animationTimer >= animationTime) ResetAnimation();
}

void BubbleImpactAnimator::ResetAnimation() {
  GetTransform().SetLocalPosition(Engine::Vec3(0));
  animationTimer = 0;
  isAnimating = false;
}

void BubbleImpactAnimator::Disabled() { ResetAnimation(); }

}  // namespace QIV::Gameplay
