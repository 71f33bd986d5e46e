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
  // Clear moves the slot back to this position.
  if (!initialized) originalBubbleTransformPosition = position;
  initialized = true;
  bubblePosition = {position.x, position.y, 0};
  if (slotVisuals) slotVisuals->SetActive(false);
}

void LauncherBubbleSlot::Clear() {
  ILaunchableBubble* oldBubble = bubble;
  bubble = nullptr;  // before Despawn, whose listeners may look at this slot
  if (oldBubble) oldBubble->Despawn();
  shotOfThree = false;             // the next bubble is shot alone
  useAlternativePosition = false;  // only launchers with four slots use it
  positionBeforeExchange = scaleBeforeExchange = Vec3(0);
  exchangeDuration->Reset(/*restartDirectly=*/false);
  if (slotVisuals) slotVisuals->SetActive(false);
  if (initialized) bubbleTransform->GetTransform().SetPosition(originalBubbleTransformPosition);
}

/// The new bubble glides here from where it is now.
void LauncherBubbleSlot::SetBubble(ILaunchableBubble* newBubble) {
  if (newBubble == bubble) return;
  exchangeDuration->Restart();  // a timer that all slots share
  if (newBubble) {
    const Engine::Transform& transform = newBubble->BubbleObject().GetTransform();
    positionBeforeExchange = transform.Position();
    scaleBeforeExchange = transform.LocalScale();
  }
  bubble = newBubble;
}

/// Moves the bubble towards this slot.
void LauncherBubbleSlot::Update() {
  if (!bubble) return;
  Engine::Transform& transform = bubble->BubbleObject().GetTransform();
  if (exchangeDuration->JustEnded()) {
    transform.SetPosition(TargetPosition());
    transform.SetLocalScale(bubbleScale);
  } else if (exchangeDuration->Running()) {
    const float progress = exchangeAnimationCurve->At(exchangeDuration->PercentagePassed());
    transform.SetPosition(glm::mix(positionBeforeExchange, TargetPosition(), progress));
    transform.SetLocalScale(glm::mix(scaleBeforeExchange, bubbleScale, progress));
  }
}

void LauncherBubbleSlot::ShowVisuals(bool show) {
  if (slotVisuals) slotVisuals->SetActive(show);
  if (bubble) bubble->BubbleObject().SetActive(show);
}

/// Shows a replacement bubble at full size at once, without letting it grow.
void LauncherBubbleSlot::HandleBubbleReplace() {
  bubble->BubbleObject().GetTransform().SetLocalScale(bubbleScale);
  scaleBeforeExchange = bubbleScale;
}

Vec3 LauncherBubbleSlot::TargetPosition() const {
  return useAlternativePosition && alternativePosition ? alternativePosition->GetTransform().Position()
                                                       : bubblePosition;
}

/// Moves the slot from its normal position to the alternative one, or back. `progress` is the fraction of the
/// way.
void LauncherBubbleSlot::PlaceBetweenLayouts(float progress, bool towardsAlternative) {
  useAlternativePosition = towardsAlternative;
  Engine::SceneObject* slotObject = Anchor();
  if (!slotObject || !alternativePosition) return;
  const Vec3 normal = bubblePosition, alternative = alternativePosition->GetTransform().Position();
  const Vec3 position =
      towardsAlternative ? glm::mix(normal, alternative, progress) : glm::mix(alternative, normal, progress);
  slotObject->GetTransform().SetPosition(position);
  // The bubble isn't a child of the slot. On the way back, Update already lets it glide to the slot's normal
  // position.
  if (towardsAlternative && bubble) bubble->BubbleObject().GetTransform().SetPosition(position);
}

}  // namespace QIV::Gameplay::LauncherComponents
