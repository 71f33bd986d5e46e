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
  /// `from` is the position of the content's lower or left end, measured from the same end of the view.
  /// `hidden` is the length of the content that doesn't fit into the view.
  struct Room {
    float from, hidden;
  };
  Room RoomAlong(int axis) const;
  bool Moves(int axis) const { return axis ? vertical : horizontal; }
  /// How far the content has been moved past its end, or 0.
  float Beyond(int axis) const;
  void Move(Vec2 by);
  void Tell();
  void OnBar(float);

  Ref<Rect> content;
  bool horizontal = false, vertical = true;
  Ref<Scrollbar> horizontalBar, verticalBar;
  Vec2 speed{0}, told{-1};
  bool held = false;
};

}  // namespace Engine
