// The base of buttons, toggles and sliders: whether they are interactable, and their states.
#pragma once
#include "engine/describe/event.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

namespace Engine {

struct ControlColours {
  static void Describe(Description<ControlColours>& d);
  Colour normal, highlighted, pressed{0.8f, 0.78f, 0.82f}, disabled{0.75f, 0.73f, 0.8f, 0.75f};
  float multiplier = 1, fadeTime = 0.1f;
  friend bool operator==(const ControlColours&, const ControlColours&) = default;
};

class Control : public PointerTarget {
 public:
  enum class State { Normal, Highlighted, Pressed, Disabled };
  enum class Transition { Colours, None };
  static void Describe(Description<Control>& d);

  /// If false, the control stays visible, but reacts to nothing. Its colour changes, too, unless the
  /// transition is None.
  bool Interactable() const { return interactable; }
  void SetInteractable(bool value);
  State GetState() const { return state; }
  Signal<State> OnState;

  /// The graphic whose colour shows the state. By default, it is the one on the same object.
  Graphic* Target() const { return targetGraphic ? targetGraphic.Get() : Get<Graphic>(); }
  void SetTarget(Graphic* graphic);
  const ControlColours& Colours() const { return colours; }
  void SetColours(const ControlColours& value);
  Transition GetTransition() const { return transition; }
  void SetTransition(Transition value) { transition = value; }

  void Enabled() override { UpdateState(/*atOnce=*/true); }
  void Disabled() override;
  void PointerDown(const Pointer&) override { SetPressed(true); }
  void PointerUp(const Pointer&) override { SetPressed(false); }
  void PointerEnter(const Pointer&) override;
  void PointerExit(const Pointer&) override;
  void PointerLost() override;

 protected:
  bool Reacts() const { return interactable && ActiveAndEnabled(); }
  /// Called after this control's fields were set from outside, for example by an animation clip.
  virtual void Changed() { UpdateState(/*atOnce=*/true); }

 private:
  void SetPressed(bool value);
  void UpdateState(bool atOnce = false);
  void ShowState(bool atOnce);

  bool interactable = true, isPressed = false, isHovered = false;
  State state = State::Normal;
  Transition transition = Transition::Colours;
  ControlColours colours;
  Ref<Graphic> targetGraphic;
};
Enum<Control::State::Normal, Control::State::Disabled> Names(Control::State);
Enum<Control::Transition::Colours, Control::Transition::None> Names(Control::Transition);

class Button : public Control {
 public:
  static void Describe(Description<Button>& d);
  Event<> OnClick;
  /// Acts like a tap: calls OnClick if the button is interactable.
  void Click();
  void PointerClick(const Pointer&) override { Click(); }
};

}  // namespace Engine
