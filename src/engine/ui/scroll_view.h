// A window on something larger, moved by the finger.
#pragma once
#include "engine/ui/value_controls.h"

namespace Engine {

/// What it shows is a child of its own. It glides on when it is let go, and gives a little at both ends.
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
  bool StandsForAllBelow() const override { return false; }

 private:
  struct Room {
    float from, hidden;  // lower or left end of the content, seen from that of the window; what doesn't fit
  };
  Room RoomAlong(int axis) const;
  bool Moves(int axis) const { return axis ? vertical : horizontal; }
  /// How far it is beyond its end; 0 when it isn't.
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
