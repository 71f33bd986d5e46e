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
      .Own<&UIArrow::animateOutHelper>();
}

void UIArrow::AnimateOut() {
  if (currentState != State::Idle) return;
  currentState = State::AnimatingOut;
  if (!Object().Active()) return Despawn();
  animateOutHelper->AnimationEnded.RegisterListener(Engine::Listen<&UIArrow::AnimationEnded>(this));
  animateOutHelper->SetAnimationTrigger();
}

void UIArrow::LateUpdate() {
  Engine::Canvas* screen = Engine::Rect::Of(Object())->GetCanvas();
  if (!screen) return;
  const Engine::Box area = Engine::Rect::Of(screen->Object())->Area();
  const float y = screen->GetTransform().PointToLocal(GetTransform().Position()).y;
  const bool isHigh = y > area.bottom + fromBelowAbove * area.height;
  const Engine::Vec2 from = side == Engine::Vec2{0, 0} ? Engine::Vec2{0, isHigh ? -1.f : 1.f} : side;
  const Engine::Vec2 edge{(1 + from.x) / 2, (1 + from.y) / 2};
  if (pointer->LowerAnchor() == edge) return;
  pointer->SetAnchors(edge, edge);
  // Mirrors the arrow instead of turning it round, so that its highlight stays on the left.
  const float up = from.y < 0 ? -1.f : 1.f;
  pointer->GetTransform().SetLocalScale({1, up, 1});
  pointer->GetTransform().SetLocalAngles({0, 0, glm::degrees(-up * std::atan2(from.x, up * from.y))});
}

void UICoverButton::Describe(Engine::Description<UICoverButton>& d) {
  d.Base<ScenePoolItem>().Own<&UICoverButton::coverButton>();
}

void UICoverButton::Inject(Engine::Button& buttonToCover) {
  coveredButton = &buttonToCover;
  buttonToCover.SetEnabled(false);
  coverButton->SetTransition(buttonToCover.GetTransition());
  coverButton->SetColours(buttonToCover.Colours());
  coverButton->SetTarget(buttonToCover.Target());
  LateUpdate();
}

void UICoverButton::Created() {
  ScenePoolItem::Created();
  coverButton->OnClick.Add(OnClick.CachedAction_CallListeners());
  coverButton->OnState.Add(Engine::Listen<&UICoverButton::ShowState>(this));
}

void UICoverButton::LateUpdate() {
  Engine::Rect* target = coveredButton ? Engine::Rect::Of(coveredButton->Object()) : nullptr;
  if (!target) return;
  const Engine::Canvas* screen = target->GetCanvas();
  UIRectExtensions::CopyPosition(*Engine::Rect::Of(Object()), *target, /*offset=*/{0, 0}, /*inset=*/{-1, -1},
                                 screen ? screen->GetCamera() : nullptr);
}

void UICoverButton::Despawned() {
  ShowState(Engine::Control::State::Normal);
  OnClick.Clear();
  // Removes the cover button's tint. Then the covered button gets its own tint back.
  coverButton->SetTarget(nullptr);
  if (coveredButton) coveredButton->SetColours(coveredButton->Colours());
  coveredButton = nullptr;
}

void UICoverButton::ShowState(Engine::Control::State state) {
  if (coveredButton && state != Engine::Control::State::Disabled) coveredButton->OnState(state);
}

}  // namespace Vexo::FTUE
