// The base of all that is drawn: renderers, particles, canvases.
#pragma once
#include "engine/scene/behaviour.h"

namespace Engine {

class Camera;
class DrawList;
struct DrawItem;

/// Drawn by every camera that sees its layer, once it has started. An override of Enabled or Disabled calls
/// these too.
class Drawable : public Behaviour {
 public:
  /// What hangs below an object with this tag stands before a screen on purpose.
  static constexpr const char* onScreenTag = "OnScreen";
  static void Describe(Description<Drawable>& d) { d.Base<Behaviour>(); }
  void Enabled() override;
  void Disabled() override;

  /// The camera is none for what lies over the finished picture.
  virtual bool SeenBy(const Camera* camera) const;
  virtual void Draw(DrawList& list) = 0;
  /// Hangs in front of the camera, before all that belongs to the world.
  virtual bool IsScreen() const { return false; }
  /// Lets nothing of the world through, so the camera spares its models.
  virtual bool HidesWorld() const { return false; }

 private:
  friend class Stage;
  std::size_t number = 0;  // on the stage
  bool reported = false;
};

}  // namespace Engine
