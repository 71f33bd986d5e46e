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
  /// While `object` is active, only it and its descendants get pointer events, even after SetEnabled(false).
  /// Code that reads Input must check Modal() itself.
  static void SetModal(SceneObject* object);
  static SceneObject* Modal();
  /// Whether SetEnabled and SetModal allow pointer events for the object.
  static bool AllowsEventsFor(const SceneObject& object);

  /// Fills `hits` with all objects that a tap at this pixel can hit, the topmost first: those on canvases,
  /// then volumes that the main camera sees. Clears `hits` first, but reuses its memory.
  static void HitsAt(Vec2 pixel, std::vector<UIHit>& hits);

  /// Makes Update run early in every frame, before the game reads input.
  static void Start();
  static void Update();
};

/// Lets taps hit the objects on a canvas and on the canvases inside it. Without a HitTest, taps pass through.
class HitTest : public Behaviour {
 public:
  static void Describe(Description<HitTest>& d);
  void Enabled() override;
  void Disabled() override;

 protected:
  void Attached() override;
};

/// Marks a button that spends something. It ignores a hurried tap that was meant for what was there before.
class SpendingButton : public Behaviour {
 public:
  static void Describe(Description<SpendingButton>& d) { d.Base<Behaviour>(); }
};

}  // namespace Engine
