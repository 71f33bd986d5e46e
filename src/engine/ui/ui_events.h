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
  /// While disabled, there are no pointer events, but HitsAt still works.
  static void SetEnabled(bool on);
  static bool Enabled();
  /// For a system window: while this object is active, only it and its descendants get pointer events.
  /// SetEnabled has no effect on them. The game should then ignore Input, too.
  static void SetModal(SceneObject* object);
  static SceneObject* Modal();
  /// Whether SetEnabled and SetModal allow pointer events for the object.
  static bool MayReach(const SceneObject& object);

  /// Fills `hits` with all objects that a tap at this pixel can hit, the topmost first: those on canvases,
  /// then volumes that the main camera sees. Clears `hits` first, but reuses its memory.
  static void HitsAt(Vec2 pixel, std::vector<UIHit>& hits);

  /// Makes Update run early in every frame, before the game reads input.
  static void Start();
  static void Update();
};

/// Lets taps hit the objects on a canvas and on the canvases inside it. Otherwise taps pass through them.
class HitTest : public Behaviour {
 public:
  static void Describe(Description<HitTest>& d);

 protected:
  void Attached() override;
};

}  // namespace Engine
