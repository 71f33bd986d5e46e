/*
 * Matches a control's sprite, label position and label edge to its state, and swells the object
 * after a release. ShowState is subscribed to the control's state event and ignores it while the
 * object is inactive; Enabled then catches up. The label helpers remember what they have applied,
 * so that Disabled can undo it.
 */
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
  if (auto* control = Get<Control>()) control->OnState.Add(Listen<&PressLook::ShowState>(this));
}

void PressLook::Enabled() {
  if (const auto* control = Get<Control>()) ShowState(control->GetState());
}

void PressLook::Disabled() {
  SetLabelLowered(false);
  SetLabelDimmed(false);
  // Otherwise the next Enabled() could take an old press for a release and swell.
  shownState = Control::State::Normal;
  releaseTween.Stop(/*complete=*/true);
}

// The shift is relative, so the flag keeps repeated calls from adding up: with a drop of 10, y
// goes from 5 to -5 once, then back.
void PressLook::SetLabelLowered(bool lowered) {
  if (!label || lowered == isLabelLowered) return;
  isLabelLowered = lowered;
  label->SetAnchoredPosition(label->AnchoredPosition() + Vec2(0, lowered ? -drop : drop));
}

void PressLook::SetLabelDimmed(bool dimmed) {
  auto* text = label && disabledEdge.a > 0 ? label->Get<Text>() : nullptr;
  if (!text || dimmed == isLabelDimmed) return;
  isLabelDimmed = dimmed;
  if (dimmed) normalEdge = text->Edge();
  text->SetEdge(dimmed ? disabledEdge : normalEdge);
}

void PressLook::ShowState(Control::State state) {
  if (!Object().Active()) return;  // Enabled() will show the state
  using State = Control::State;
  // Shows another sprite while the button is pressed or disabled. Null brings back the image's own.
  if (auto* image = dynamic_cast<Image*>(Get<Control>()->Target()))
    image->SetOverride(state == State::Pressed ? pressed : state == State::Disabled ? disabled : nullptr);
  SetLabelLowered(state == State::Pressed);
  SetLabelDimmed(state == State::Disabled);
  const bool isReleased = shownState == State::Pressed && state != State::Disabled;
  // With the default swell, a scale of 1 jumps to 1.06 and returns to 1.
  if (isReleased)  // the button swells, and springs back to its size
    releaseTween =
        Tween::ScaleFrom(Object(), GetTransform().LocalScale() * swell, springTime).Ease(Ease::OutBack);
  shownState = state;
}

}  // namespace Engine
