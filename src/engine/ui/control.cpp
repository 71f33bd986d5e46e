#include "engine/ui/control.h"

namespace Engine {

ENGINE_REGISTER(Control, Button);

void ControlColours::Describe(Description<ControlColours>& d) {
  d.Fields<&ControlColours::normal, &ControlColours::highlighted, &ControlColours::pressed,
           &ControlColours::disabled, &ControlColours::multiplier, &ControlColours::fadeTime>();
}

void Control::Describe(Description<Control>& d) {
  d.Base<PointerTarget>()
      .Needs<Rect>()
      .Fields<&Control::interactable, &Control::transition, &Control::colours, &Control::targetGraphic>()
      .Changed<&Control::Changed>();
}

void Control::SetInteractable(bool value) {
  if (interactable == value) return;
  interactable = value;
  Refresh();
}

void Control::SetTarget(Graphic* graphic) {
  if (Graphic* before = Target(); before && before != graphic) before->SetTint({});
  targetGraphic = graphic;
  Colour(true);
}

void Control::SetColours(const ControlColours& value) {
  colours = value;
  Colour(true);
}

void Control::Disabled() {
  held = over = false;
  Refresh(true);
}

void Control::Press(bool value) {
  held = value;
  Refresh();
}
void Control::PointerEnter(const Pointer&) {
  over = true;
  Refresh();
}
void Control::PointerExit(const Pointer&) {
  over = false;
  Refresh();
}
void Control::PointerLost() {
  held = over = false;
  Refresh();
}

void Control::Refresh(bool atOnce) {
  const State now = !interactable  ? State::Disabled
                    : held && over ? State::Pressed
                    : over         ? State::Highlighted
                                   : State::Normal;
  if (now != state) {
    state = now;
    Colour(atOnce);
    OnState(now);
  } else if (atOnce) {
    Colour(true);
  }
}

void Control::Colour(bool atOnce) {
  Graphic* target = Target();
  if (!target || transition == Transition::None) return;
  const Engine::Colour all[] = {colours.normal, colours.highlighted, colours.pressed, colours.disabled};
  Engine::Colour c = all[static_cast<int>(state)];
  const float m = colours.multiplier;
  target->SetTint({c.r * m, c.g * m, c.b * m, c.a}, atOnce ? 0 : colours.fadeTime);
}

void Button::Describe(Description<Button>& d) {
  d.Base<Control>().Fields<&Button::OnClick>().Operations<&Button::Click>();
}

void Button::Click() {
  if (Reacts()) OnClick();
}

}  // namespace Engine
