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
    const T now = Allowed(wanted);
    if (now == value) return;
    SetSilently(now);
    OnChange(now);
  }
  /// Calls no listener.
  void SetSilently(T wanted) {
    value = Allowed(wanted);
    Show();
  }
  void Enabled() override {
    Control::Enabled();
    Show();
  }

 protected:
  virtual T Allowed(T wanted) const { return wanted; }
  /// Updates the objects that show the value.
  virtual void Show() {}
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
  void Show() override;

 private:
  Ref<SceneObject> whenOn, whenOff;  // one of them is shown
};

/// The value follows the finger. For a progress bar, leave out the handle and turn `interactable` off.
class Slider : public ValueControl<float> {
 public:
  static void Describe(Description<Slider>& d);
  void SetRange(float least, float greatest);
  /// The value as a fraction of the range.
  float Part() const;

  bool WantsDrag(Vec2 direction) const override;
  void DragBegan(const Pointer& pointer) override { Follow(pointer); }
  void Dragged(const Pointer& pointer) override { Follow(pointer); }
  void PointerClick(const Pointer& pointer) override { Follow(pointer); }

 protected:
  float Allowed(float wanted) const override;
  void Show() override;

 private:
  void Follow(const Pointer& pointer);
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
  void SetSize(float value);

  bool WantsDrag(Vec2 direction) const override;
  void DragBegan(const Pointer& pointer) override;
  void Dragged(const Pointer& pointer) override;
  void PointerClick(const Pointer& pointer) override;

 protected:
  float Allowed(float wanted) const override { return std::clamp(wanted, 0.f, 1.f); }
  void Show() override;

 private:
  /// The finger's position along the bar: 0 to 1 inside it.
  float At(const Pointer& pointer) const;
  float size = 1, held = 0;
  Way way = Way::Up;
  Ref<Rect> handle;
};

}  // namespace Engine
