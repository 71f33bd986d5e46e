#include "game/tutorial/ui_arrow.h"

#include <cmath>

#include "engine/ui/canvas.h"
#include "game/ui/ui_rect_extensions.h"

namespace Vexo::FTUE {

void UIArrowPool::Describe(Engine::Description<UIArrowPool>& d) { d.Base<ScenePool>(); }

void UICoverButtonPool::Describe(Engine::Description<UICoverButtonPool>& d) { d.Base<ScenePool>(); }

ENGINE_REGISTER(UIArrow, UICoverButton, UIArrowPool, UICoverButtonPool);

namespace {
/// A button tints its image whenever its colours are set, even if they are the same as before.
void TintImageAgain(Engine::Button& button) { button.SetColours(button.Colours()); }

/// How far an arrow at this side of its holder turns away from the vertical: 0 above and below the holder, 45
/// at the right corners, and 90 at the right side. Negative on the left.
float DegreesFromVertical(Engine::Vec2 holderSide) {
  return glm::degrees(std::atan2(holderSide.x, std::abs(holderSide.y)));
}
}  // namespace

void UIArrow::Describe(Engine::Description<UIArrow>& d) {
  d.Base<ScenePoolItem>()
      .Fields<&UIArrow::pointer, &UIArrow::spot, &UIArrow::fromBelowAbove>()
      .FieldsFromSameObject<&UIArrow::animateOutHelper>();
}

void UIArrow::AnimateOut() {
  if (currentState != State::Idle) return;
  currentState = State::AnimatingOut;
  if (!Object().Active()) return Despawn();
  animateOutHelper->AnimationEnded.RegisterListener(Engine::Listen<&UIArrow::AnimationEnded>(this));
  animateOutHelper->SetAnimationTrigger();
}

// Returns `side` or, if it isn't set, the upper side of the holder, or the lower one if the holder is high on
// the screen.
Engine::Vec2 UIArrow::SideOfHolder(const Engine::Canvas& canvas) const {
  if (side != Engine::Vec2{0, 0}) return side;
  const Engine::Box screen = Engine::Rect::Of(canvas.Object())->Area();
  const float y = canvas.GetTransform().PointToLocal(GetTransform().Position()).y;
  const bool isHigh = y > screen.bottom + fromBelowAbove * screen.height;
  return {0, isHigh ? -1.f : 1.f};
}

// Moves the arrow to its side of the holder, and turns it towards the holder.
void UIArrow::LateUpdate() {
  const Engine::Canvas* canvas = Engine::Rect::Of(Object())->GetCanvas();
  if (!canvas) return;
  const Engine::Vec2 holderSide = SideOfHolder(*canvas);  // for example, 0,-1 is the lower side
  // Sides count from -1 to 1, and anchors from 0 to 1.
  const Engine::Vec2 anchor{(1 + holderSide.x) / 2, (1 + holderSide.y) / 2};
  if (pointer->LowerAnchor() == anchor) return;  // the arrow is already there
  pointer->SetAnchors(anchor, anchor);
  TurnTowardsHolder(holderSide);
}

// The arrow's picture points down, as it should above the holder. Below the holder, it is flipped and points
// up. It isn't turned round instead, so that its highlight stays on the left.
void UIArrow::TurnTowardsHolder(Engine::Vec2 holderSide) {
  const bool pointsUp = holderSide.y < 0;
  pointer->GetTransform().SetLocalScale({1, pointsUp ? -1.f : 1.f, 1});
  // On the right of the holder, an arrow that points down turns clockwise, which is a negative angle. One
  // that points up turns counterclockwise.
  const float turn = DegreesFromVertical(holderSide);
  pointer->GetTransform().SetLocalAngles({0, 0, pointsUp ? turn : -turn});
}

void UICoverButton::Describe(Engine::Description<UICoverButton>& d) {
  d.Base<ScenePoolItem>().FieldsFromSameObject<&UICoverButton::coverButton>();
}

// Covers the button, which no longer receives taps. The cover button is invisible. To show that it is
// pressed, it tints the image of the covered button, in the same colours.
void UICoverButton::Inject(Engine::Button& buttonToCover) {
  coveredButton = &buttonToCover;
  buttonToCover.SetEnabled(false);
  coverButton->SetTransition(buttonToCover.GetTransition());
  coverButton->SetColours(buttonToCover.Colours());
  coverButton->SetTarget(buttonToCover.Target());
  LateUpdate();  // covers the button in this frame already
}

void UICoverButton::Created() {
  ScenePoolItem::Created();
  coverButton->OnClick.Add(OnClick.CachedAction_CallListeners());
  coverButton->OnState.Add(Engine::Listen<&UICoverButton::ShowStateOnCoveredButton>(this));
}

// Follows the covered button, which may move.
void UICoverButton::LateUpdate() {
  Engine::Rect* covered = coveredButton ? Engine::Rect::Of(coveredButton->Object()) : nullptr;
  if (!covered) return;
  const Engine::Canvas* canvas = covered->GetCanvas();
  UIRectExtensions::CopyPosition(*Engine::Rect::Of(Object()), *covered, /*offset=*/{0, 0},
                                 /*inset=*/{-1, -1}, canvas ? canvas->GetCamera() : nullptr);
}

void UICoverButton::Despawned() {
  ShowStateOnCoveredButton(Engine::Control::State::Normal);  // the covered button no longer looks pressed
  OnClick.Clear();
  // Until now, the cover button has tinted the covered button's image. From now on, that button does so
  // itself.
  coverButton->SetTarget(nullptr);  // also removes the tint
  if (coveredButton) TintImageAgain(*coveredButton);
  coveredButton = nullptr;
}

void UICoverButton::ShowStateOnCoveredButton(Engine::Control::State state) {
  if (coveredButton && state != Engine::Control::State::Disabled) coveredButton->OnState(state);
}

}  // namespace Vexo::FTUE
