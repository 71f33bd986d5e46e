#include "engine/ui/press_look.h"

#include "engine/ui/image.h"
#include "engine/ui/text.h"

namespace Engine {

ENGINE_REGISTER(PressLook);

void PressLook::Describe(Description<PressLook>& d) {
  d.Base<Behaviour>()
      .Fields<&PressLook::pressed, &PressLook::disabled, &PressLook::label, &PressLook::drop,
              &PressLook::swell, &PressLook::springTime, &PressLook::disabledEdge>();
}

void PressLook::Created() {
  if (auto* control = Get<Control>()) control->OnState.Add(Listen<&PressLook::OnState>(this));
}

void PressLook::Enabled() {
  if (const auto* control = Get<Control>()) OnState(control->GetState());
}

void PressLook::Disabled() {
  Lower(false);
  Dim(false);
  shown = Control::State::Normal;
  spring.Stop(true);
}

void PressLook::Lower(bool down) {
  if (!label || down == lowered) return;
  lowered = down;
  label->SetAnchoredPosition(label->AnchoredPosition() + Vec2(0, down ? -drop : drop));
}

void PressLook::Dim(bool dim) {
  auto* text = label && disabledEdge.a > 0 ? label->Get<Text>() : nullptr;
  if (!text || dim == dimmed) return;
  dimmed = dim;
  if (dim) edge = text->Edge();
  text->SetEdge(dim ? disabledEdge : edge);
}

void PressLook::OnState(Control::State state) {
  if (!Object().Active()) return;  // Enabled() will show the state
  using State = Control::State;
  if (auto* image = dynamic_cast<Image*>(Get<Control>()->Target()))
    image->SetOverride(state == State::Pressed ? pressed : state == State::Disabled ? disabled : nullptr);
  Lower(state == State::Pressed);
  Dim(state == State::Disabled);
  if (shown == State::Pressed && state != State::Disabled)
    spring = Tween::ScaleFrom(Object(), GetTransform().LocalScale() * swell, springTime).Ease(Ease::OutBack);
  shown = state;
}

}  // namespace Engine
