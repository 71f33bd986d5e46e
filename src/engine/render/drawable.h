// The base of all that is drawn: renderers, particles, canvases.
#pragma once
#include "engine/scene/behaviour.h"

namespace Engine {

class Camera;
class DrawList;
struct DrawItem;

/// A behaviour that cameras draw. Once it has started, each camera that shows its layer draws it. Overrides
/// of Enabled and Disabled must call the base's.
class Drawable : public Behaviour {
 public:
  /// If an object has this tag, its descendants belong to a UI screen. They may stand in front of a canvas,
  /// and are drawn even while a canvas hides the world.
  static constexpr const char* onScreenTag = "OnScreen";
  static void Describe(Description<Drawable>& d) { d.Base<Behaviour>(); }
  void Enabled() override;
  void Disabled() override;

  /// Whether `camera` draws this. A null camera means the last pass, which draws canvases over the finished
  /// frame.
  virtual bool SeenBy(const Camera* camera) const;
  virtual void Draw(DrawList& list) = 0;
  /// True for canvases, which hang close to the camera, in front of the world.
  virtual bool IsCanvas() const { return false; }
  /// True if this covers the whole view, so that the camera can skip the models of the world.
  virtual bool HidesWorld() const { return false; }

 private:
  friend class Stage;
  std::size_t stageIndex = 0;  // in the stage's list of drawables
  bool warnedAbout = false;    // because it hides a canvas
};

}  // namespace Engine
