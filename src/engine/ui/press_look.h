// How a button looks when it is pressed and released.
#pragma once
#include "engine/animate/tween.h"
#include "engine/ui/control.h"

namespace Engine {

/// Belongs on the object of a control. A press shows the `pressed` sprite and lowers the label. After the
/// release, the button swells for a moment.
class PressLook : public Behaviour {
 public:
  static void Describe(Description<PressLook>& d);
  void Created() override;
  void Enabled() override;
  void Disabled() override;

 private:
  void ShowState(Control::State state);
  void SetLabelLowered(bool lowered);
  void SetLabelDimmed(bool dimmed);

  Asset<Sprite> pressed, disabled;
  Ref<Rect> label;
  Colour disabledEdge{0, 0, 0, 0};  // the label's edge while disabled; transparent: no change
  float drop = 10, swell = 1.06f, springTime = 0.18f;
  Control::State shownState = Control::State::Normal;
  bool isLabelLowered = false, isLabelDimmed = false;
  Colour normalEdge;  // the label's edge before it was dimmed
  Tween releaseTween;
};

}  // namespace Engine
