// The base of all that is drawn: renderers, particles, canvases.
#pragma once
#include "engine/scene/behaviour.h"

namespace Engine {

class Camera;
class DrawList;
struct DrawItem;

/// Drawn by every camera that sees its layer, once it has started. Overrides of Enabled and Disabled must
/// call the base's.
class Drawable : public Behaviour {
 public:
  /// All objects below one with this tag count as parts of a screen, so they may stand in front of it.
  static constexpr const char* onScreenTag = "OnScreen";
  static void Describe(Description<Drawable>& d) { d.Base<Behaviour>(); }
  void Enabled() override;
  void Disabled() override;

  /// Whether `camera` shows this. Null stands for canvases that are drawn over the finished frame.
  virtual bool SeenBy(const Camera* camera) const;
  virtual void Draw(DrawList& list) = 0;
  /// True for canvases: they hang in front of the camera, nearer than the whole world.
  virtual bool IsScreen() const { return false; }
  /// True if this covers the whole view, so that the camera can skip the models of the world.
  virtual bool HidesWorld() const { return false; }

 private:
  friend class Stage;
  std::size_t number = 0;  // index in the stage's list
  bool reported = false;
};

}  // namespace Engine
