#include "game/gameplay/launcher/launcher_bubble_slot.h"

namespace QIV::Gameplay::LauncherComponents {

using Engine::Vec3;

void LauncherBubbleSlot::Inject(Vexo::DurationGamePlay& duration, const Engine::Curve& curve) {
  exchangeDuration = &duration;
  exchangeAnimationCurve = &curve;
}

void LauncherBubbleSlot::Initialize() {
  if (!bubbleTransform) return;
  const Vec3 position = bubbleTransform->GetTransform().Position();
  if (!std::exchange(initialized, true)) originalBubbleTransformPosition = position;
  bubblePosition = {position.x, position.y, 0};
  if (slotVisuals) slotVisuals->SetActive(false);
}

void LauncherBubbleSlot::Clear() {
  if (bubble) std::exchange(bubble, nullptr)->Despawn();
  shotOfThree = useAlternativePosition = false;
  positionBeforeExchange = scaleBeforeExchange = Vec3(0);
  exchangeDuration->Reset(false);
  if (slotVisuals) slotVisuals->SetActive(false);
  if (initialized) bubbleTransform->GetTransform().SetPosition(originalBubbleTransformPosition);
}

void LauncherBubbleSlot::SetBubble(ILaunchableBubble* value) {
  if (value == bubble) return;
  exchangeDuration->Restart();
  if (value) {
    const Engine::Transform& transform = value->BubbleObject().GetTransform();
    positionBeforeExchange = transform.Position();
    scaleBeforeExchange = transform.LocalScale();
  }
  bubble = value;
}

void LauncherBubbleSlot::Update() {
  if (!bubble) return;
  Engine::Transform& transform = bubble->BubbleObject().GetTransform();
  if (exchangeDuration->JustEnded()) {
    transform.SetPosition(TargetPosition());
    transform.SetLocalScale(bubbleScale);
  } else if (exchangeDuration->Running()) {
    const float part = exchangeAnimationCurve->At(exchangeDuration->PercentagePassed());
    transform.SetPosition(glm::mix(positionBeforeExchange, TargetPosition(), part));
    transform.SetLocalScale(glm::mix(scaleBeforeExchange, bubbleScale, part));
  }
}

void LauncherBubbleSlot::ShowVisuals(bool show) {
  if (slotVisuals) slotVisuals->SetActive(show);
  if (bubble) bubble->BubbleObject().SetActive(show);
}

void LauncherBubbleSlot::HandleBubbleReplace() {
  bubble->BubbleObject().GetTransform().SetLocalScale(bubbleScale);
  scaleBeforeExchange = bubbleScale;
}

Vec3 LauncherBubbleSlot::TargetPosition() const {
  return useAlternativePosition && alternativePosition ? alternativePosition->GetTransform().Position()
                                                       : bubblePosition;
}

void LauncherBubbleSlot::PlaceBetween(float part, bool towardsAlternative) {
  useAlternativePosition = towardsAlternative;
  if (!bubbleTransform || !alternativePosition) return;
  const Vec3 other = alternativePosition->GetTransform().Position();
  const Vec3 place =
      towardsAlternative ? glm::mix(bubblePosition, other, part) : glm::mix(other, bubblePosition, part);
  bubbleTransform->GetTransform().SetPosition(place);
  // When the slot moves back to its normal position, Update moves the bubble.
  if (towardsAlternative && bubble) bubble->BubbleObject().GetTransform().SetPosition(place);
}

}  // namespace QIV::Gameplay::LauncherComponents
