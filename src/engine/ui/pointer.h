// Pointer events, from fingers and the mouse.
#pragma once
#include "engine/ui/rect.h"

namespace Engine {

class Camera;

struct Pointer {
  int finger = 0;
  Vec2 position{0}, movement{0};  // in pixels of the screen; the second since the last frame
  Vec2 pressedAt{0};
  const Camera* camera = nullptr;  // of the canvas that was hit
};

/// Gets what happens to its rectangle or its Volume, and to all below that reacts to nothing itself. Of
/// several that lie over each other only the topmost one gets anything, and none gets the second half of a
/// double tap whose first half has hit another.
class PointerTarget : public Behaviour {
 public:
  static void Describe(Description<PointerTarget>& d);

  virtual void PointerDown(const Pointer&) {}
  virtual void PointerUp(const Pointer&) {}
  /// Went up where it had gone down.
  virtual void PointerClick(const Pointer&) {}
  virtual void PointerEnter(const Pointer&) {}
  virtual void PointerExit(const Pointer&) {}

  /// The target nearest to the press that wants drags of this direction gets them until the release, and
  /// there is no click.
  virtual bool WantsDrag(Vec2 /*direction*/) const { return false; }
  virtual void DragBegan(const Pointer&) {}
  virtual void Dragged(const Pointer&) {}
  virtual void DragEnded(const Pointer&) {}

  /// The press is over, and no other event will tell.
  virtual void PointerLost() {}

  /// Those below leave their presses to it.
  virtual bool StandsForAllBelow() const { return true; }

 protected:
  void Attached() override;
};

}  // namespace Engine
