// Pointer events, from fingers and the mouse.
#pragma once
#include "engine/ui/rect.h"

namespace Engine {

class Camera;

struct Pointer {
  int finger = 0;
  Vec2 position{0}, movement{0};  // in pixels; movement since the last frame
  Vec2 pressedAt{0};
  const Camera* camera = nullptr;  // of the canvas that was hit
};

/// Gets the pointer events of its object, which needs a Rect or a Volume. Also gets those of descendants that
/// have no target of their own. If several targets overlap, only the topmost gets events. If the second tap
/// of a double tap hits another target than the first one, it is ignored.
class PointerTarget : public Behaviour {
 public:
  static void Describe(Description<PointerTarget>& d);

  virtual void PointerDown(const Pointer&) {}
  virtual void PointerUp(const Pointer&) {}
  /// Called when the pointer is released on the target where it was pressed.
  virtual void PointerClick(const Pointer&) {}
  virtual void PointerEnter(const Pointer&) {}
  virtual void PointerExit(const Pointer&) {}

  /// Whether this handles drags in this direction. The pressed object is asked first, then its parents. The
  /// first target that returns true gets the whole drag, and no click follows.
  virtual bool WantsDrag(Vec2 /*direction*/) const { return false; }
  virtual void DragBegan(const Pointer&) {}
  virtual void Dragged(const Pointer&) {}
  virtual void DragEnded(const Pointer&) {}

  /// Called when a press is dropped because pointer events were disabled. PointerUp doesn't follow.
  virtual void PointerLost() {}

  /// Whether this target also handles presses on its descendants.
  virtual bool HandlesPressesBelow() const { return true; }

 protected:
  void Attached() override;
};

}  // namespace Engine
