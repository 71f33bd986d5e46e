// Hit tests, and the pointer events that follow from them.
#pragma once
#include <vector>

#include "engine/ui/pointer.h"

namespace Engine {

struct UIHit {
  Ref<SceneObject> object;
  bool inWorld = false;  // a Volume, not a part of a canvas
};

class UIEvents {
 public:
  /// While disabled there are no pointer events. HitsAt answers all the same.
  static void SetEnabled(bool on);
  static bool Enabled();
  /// While it is there and active, it and what lies below it get all pointer events, also when they are
  /// switched off, and no other object gets any: for a window of the system. The game should leave input
  /// alone then.
  static void SetModal(SceneObject* object);
  static SceneObject* Modal();
  /// Whether a press on this object would reach any target.
  static bool Reach(const SceneObject& object);

  /// All that takes hits there, the topmost first: the parts of canvases, then the volumes that the main
  /// camera sees there. The list is emptied before, and allocates nothing once it has room.
  static void HitsAt(Vec2 pixel, std::vector<UIHit>& hits);

  /// Makes sure that it is updated early in every frame, before the game asks for input.
  static void Start();
  static void Update();
};

/// On a canvas: whether it takes any hits. Without it, or switched off, those below get them.
class HitTest : public Behaviour {
 public:
  static void Describe(Description<HitTest>& d);

 protected:
  void Attached() override;
};

}  // namespace Engine
