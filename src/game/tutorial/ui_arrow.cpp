#include "game/tutorial/ui_arrow.h"

#include <cmath>

#include "engine/ui/canvas.h"
#include "game/ui/ui_rect_extensions.h"

namespace Vexo::FTUE {

void UIArrowPool::Describe(Engine::Description<UIArrowPool>& d) { d.Base<ScenePool>(); }

void UICoverButtonPool::Describe(Engine::Description<UICoverButtonPool>& d) { d.Base<ScenePool>(); }

ENGINE_REGISTER(UIArrow, UICoverButton, UIArrowPool, UICoverButtonPool);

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

// The arrow is drawn for the upper side of its holder, and points down.
void UIArrow::TurnTowardsHolder(Engine::Vec2 holderSide) {
  // 0 for the upper side, -45 for the upper right corner, -90 for the right side.
  const float angleForUpperHalf = -glm::degrees(std::atan2(holderSide.x, std::abs(holderSide.y)));
  // On the lower half, the arrow is the mirror image of the one above, so that its highlight stays on the
  // left. In a mirror image, angles have the opposite sign.
  const bool isMirrored = holderSide.y < 0;
  pointer->GetTransform().SetLocalScale({1, isMirrored ? -1.f : 1.f, 1});
  pointer->GetTransform().SetLocalAngles({0, 0, isMirrored ? -angleForUpperHalf : angleForUpperHalf});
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
  ShowStateOnCoveredButton(Engine::Control::State::Normal);  // the button no longer looks pressed
  OnClick.Clear();
  coverButton->SetTarget(nullptr);  // removes the cover button's tint from the image
  // Setting the covered button's colours again, although they are the same, tints the image anew.
  if (coveredButton) coveredButton->SetColours(coveredButton->Colours());
  coveredButton = nullptr;
}

void UICoverButton::ShowStateOnCoveredButton(Engine::Control::State state) {
  if (coveredButton && state != Engine::Control::State::Disabled) coveredButton->OnState(state);
}

}  // namespace Vexo::FTUE
