// A view that shows a part of its content, and scrolls when it is dragged.
#pragma once
#include "engine/ui/value_controls.h"

namespace Engine {

/// The content is a child of this object. After a drag, the content glides on. It can be dragged a little
/// past its ends.
class ScrollView : public PointerTarget {
 public:
  static void Describe(Description<ScrollView>& d);

  bool Horizontal() const { return horizontal; }
  bool Vertical() const { return vertical; }
  void SetVertical(bool on);

  /// 0,0 shows the lower left end, 1,1 the upper right one.
  Vec2 Position() const;
  void SetPosition(Vec2 value);
  /// 1 is the top.
  float VerticalPosition() const { return Position().y; }
  void SetVerticalPosition(float value) { SetPosition({Position().x, value}); }
  Event<Vec2> OnScroll;

  void Started() override;
  void Update() override;
  void Disabled() override;
  void PointerDown(const Pointer&) override;
  bool WantsDrag(Vec2 direction) const override;
  void DragBegan(const Pointer&) override;
  void Dragged(const Pointer& pointer) override;
  void DragEnded(const Pointer&) override;
  bool HandlesPressesBelow() const override { return false; }

 private:
  struct ContentPlace {
    float start;  // position of the content's lower or left end, measured from the same end of the view
    float hiddenLength;  // how much longer the content is than the view; below 0 if it is shorter
  };
  ContentPlace PlaceOfContent(int axis) const;
  bool CanScroll(int axis) const { return axis ? vertical : horizontal; }
  float DistancePastEnd(int axis) const;
  void MoveContent(Vec2 distance);
  void ReportPosition();
  void UpdateBar(Scrollbar* bar, int axis, float position);
  void ScrollToBars(float);
  void ScrollByWheel();
  Vec2 AdvanceGlide(float passed);

  Ref<Rect> content;
  bool horizontal = false, vertical = true;
  Ref<Scrollbar> horizontalBar, verticalBar;
  Vec2 speed{0};
  Vec2 reportedPosition{-1};  // the last one that OnScroll was called with
  bool isDragged = false;
};

}  // namespace Engine
