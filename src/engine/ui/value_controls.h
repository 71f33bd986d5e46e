// Controls that hold a value: switches, sliders, scroll bars.
#pragma once
#include "engine/ui/control.h"

namespace Engine {

/// OnChange is called when a finger or code changes the value.
template <class T>
class ValueControl : public Control {
 public:
  static void Describe(Description<ValueControl>& d) {
    d.template Base<Control>().template Fields<&ValueControl::value, &ValueControl::OnChange>();
  }
  Event<T> OnChange;

  T Value() const { return value; }
  void Set(T wanted) {
    const T allowed = NearestAllowed(wanted);
    if (allowed == value) return;
    SetSilently(allowed);
    OnChange(allowed);
  }
  /// Calls no listener.
  void SetSilently(T wanted) {
    value = NearestAllowed(wanted);
    ShowValue();
  }
  void Enabled() override {
    Control::Enabled();
    ShowValue();
  }

 protected:
  /// Returns the value that the control takes when it is set to `wanted`.
  virtual T NearestAllowed(T wanted) const { return wanted; }
  /// Updates the objects that show the value.
  virtual void ShowValue() {}
  void Changed() override {
    Control::Changed();
    SetSilently(value);
  }

 private:
  T value{};
};

class Toggle : public ValueControl<bool> {
 public:
  static void Describe(Description<Toggle>& d);
  void PointerClick(const Pointer&) override;

 protected:
  void ShowValue() override;

 private:
  Ref<SceneObject> whenOn, whenOff;  // one of them is shown
};

/// The value follows the finger. For a progress bar, leave out the handle and turn `interactable` off.
class Slider : public ValueControl<float> {
 public:
  static void Describe(Description<Slider>& d);
  void SetRange(float least, float greatest);
  /// The value as a fraction of the range.
  float Fraction() const;

  bool WantsDrag(Vec2 direction) const override;
  void DragBegan(const Pointer& pointer) override { MoveTo(pointer); }
  void Dragged(const Pointer& pointer) override { MoveTo(pointer); }
  void PointerClick(const Pointer& pointer) override { MoveTo(pointer); }

 protected:
  float NearestAllowed(float wanted) const override;
  void ShowValue() override;

 private:
  void MoveTo(const Pointer& pointer);
  float least = 0, greatest = 1;
  bool whole = false;  // whole numbers only
  Way way = Way::Right;
  Ref<Rect> fill, handle;  // they move within their parents
};

/// The handle shows which part of the content is visible. Dragging the handle scrolls. The value is the
/// scroll position, from 0 to 1.
class Scrollbar : public ValueControl<float> {
 public:
  static void Describe(Description<Scrollbar>& d);
  /// The fraction that is visible, 0 to 1.
  float Size() const { return size; }
  void SetSize(float visibleFraction);

  bool WantsDrag(Vec2 direction) const override;
  void DragBegan(const Pointer& pointer) override;
  void Dragged(const Pointer& pointer) override;
  void PointerClick(const Pointer& pointer) override;

 protected:
  float NearestAllowed(float wanted) const override { return std::clamp(wanted, 0.f, 1.f); }
  void ShowValue() override;

 private:
  /// The finger's position along the bar: 0 to 1 inside it.
  float PositionOf(const Pointer& pointer) const;
  float size = 1;
  float grabbedAt = 0;  // distance from the start of the handle to the finger that drags it
  Way way = Way::Up;
  Ref<Rect> handle;
};

}  // namespace Engine
