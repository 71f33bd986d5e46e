/*
 * Turns a control's flags into one of four states, and the state into a tint of its target
 * graphic. Pointer events and setters change a flag and then call UpdateState, which works out the
 * state afresh. If it is a new one, ShowState tints the graphic and OnState tells the listeners.
 * Button adds a click that counts only while the control reacts.
 */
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
  UpdateState();
}

void Control::SetTarget(Graphic* graphic) {
  // Without this, the old graphic would keep the colour of the last state. If `graphic` is null,
  // Target() falls back to the object's own graphic, which ShowState tints again.
  if (Graphic* previous = Target(); previous && previous != graphic) previous->SetTint({});
  targetGraphic = graphic;
  ShowState(/*atOnce=*/true);
}

void Control::SetColours(const ControlColours& value) {
  colours = value;
  ShowState(/*atOnce=*/true);
}

void Control::Disabled() {
  // Enabled() works with the same flags, so a press left over from before would show again.
  isPressed = isHovered = false;
  UpdateState(/*atOnce=*/true);
}

void Control::SetPressed(bool value) {
  isPressed = value;
  UpdateState();
}
void Control::PointerEnter(const Pointer&) {
  isHovered = true;
  UpdateState();
}
void Control::PointerExit(const Pointer&) {
  isHovered = false;
  UpdateState();
}
void Control::PointerLost() {
  isPressed = isHovered = false;
  UpdateState();
}

/// Updates `state` and the colour that shows it. With `atOnce`, the colour changes without a fade.
void Control::UpdateState(bool atOnce) {
  // Disabled wins over the pointer. A press shows only while the pointer is over the control:
  // PointerExit leaves `isPressed` set, so coming back shows Pressed again.
  const State newState = !interactable            ? State::Disabled
                         : isPressed && isHovered ? State::Pressed
                         : isHovered              ? State::Highlighted
                                                  : State::Normal;
  if (newState != state) {
    // Must be stored first: ShowState reads it, and listeners of OnState may call GetState.
    state = newState;
    ShowState(atOnce);
    OnState(newState);
  } else if (atOnce) {
    ShowState(/*atOnce=*/true);  // ends a fade that is still running
  }
}

/// Gives the target graphic the colour of the present state.
void Control::ShowState(bool atOnce) {
  Graphic* target = Target();
  if (!target || transition == Transition::None) return;
  // In the order of State.
  const Engine::Colour stateColours[] = {colours.normal, colours.highlighted, colours.pressed,
                                         colours.disabled};
  const Engine::Colour colour = stateColours[static_cast<int>(state)];
  const float factor = colours.multiplier;
  // The multiplier leaves alpha alone: with 0.5, the colour (0.8, 0.78, 0.82) becomes (0.4, 0.39,
  // 0.41) at the same opacity.
  target->SetTint({colour.r * factor, colour.g * factor, colour.b * factor, colour.a},
                  atOnce ? 0 : colours.fadeTime);
}

void Button::Describe(Description<Button>& d) {
  d.Base<Control>().Fields<&Button::OnClick>().Operations<&Button::Click>();
}

void Button::Click() {
  if (Reacts()) OnClick();
}

}  // namespace Engine
