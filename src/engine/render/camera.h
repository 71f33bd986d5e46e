// Cameras.
#pragma once
#include "engine/render/render_target.h"
#include "engine/render/view.h"
#include "engine/scene/behaviour.h"

namespace Engine {

struct Ray {
  Vec3 from{0}, direction{0, 0, 1};
};

/// Looks along the forward axis of its object. Points on the screen are pixels from the lower left; their z
/// is the distance in front of the camera. A viewport goes from 0,0 to 1,1 instead.
class Camera : public Behaviour {
 public:
  enum class Clear { ColourAndDepth, Depth, Nothing };
  static constexpr const char* mainTag = "MainCamera";
  static void Describe(Description<Camera>& d);

  /// The active one with the tag; none when there is none.
  static Camera* Main();

  /// Half of what is seen from bottom to top, when there is no perspective.
  float HalfHeight() const { return halfHeight; }
  void SetHalfHeight(float units) { halfHeight = units; }
  /// In degrees, from bottom to top; 0: no perspective.
  float FieldOfView() const { return fieldOfView; }
  void SetFieldOfView(float degrees) { fieldOfView = degrees; }
  void SetRange(float nearest, float farthest) { this->nearest = nearest, this->farthest = farthest; }
  float Nearest() const { return nearest; }
  float Farthest() const { return farthest; }
  /// Leaves out what hangs below an object with Drawable::onScreenTag that stands nearer.
  void SetNearestOnScreen(float units) { nearestOnScreen = units; }
  /// Cameras with less are drawn first.
  float Depth() const { return depth; }
  void SetDepth(float value) { depth = value; }
  LayerMask Shows() const { return shows; }
  void SetShows(LayerMask layers) { shows = layers; }
  void SetClears(Clear what, Colour background = {0, 0, 0, 1}) {
    clears = what, this->background = background;
  }
  /// For each pixel; 4 make the edges of models smooth. With more than 1 the camera draws a picture of its
  /// own and lays it over what is there, so it shares no depth with other cameras.
  int Samples() const { return samples; }
  void SetSamples(int count) { samples = count; }
  /// Into this instead of the screen.
  void SetTarget(RenderTarget* target) { this->target = target; }
  RenderTarget* Target() const { return target.Get(); }

  int Width() const;  // of its picture, in pixels
  int Height() const;
  float Aspect() const { return float(Width()) / float(Height()); }

  Engine::View View() const;
  Vec3 WorldToScreen(Vec3 point) const;
  Vec3 ScreenToWorld(Vec3 point) const;
  Vec3 WorldToViewport(Vec3 point) const;
  Vec3 ViewportToWorld(Vec3 point) const;
  Ray RayThrough(Vec2 pixel) const;

  /// Draws at once, also in the middle of an update. Canvases without a camera are no part of it.
  void Render();

  void Enabled() override;
  void Disabled() override;

 private:
  friend class Stage;
  float halfHeight = 5, fieldOfView = 0, nearest = 0.1f, farthest = 1000, depth = 0;
  float nearestOnScreen = 0;
  int samples = 1;
  LayerMask shows;
  Clear clears = Clear::ColourAndDepth;
  Colour background{0, 0, 0, 1};
  Ref<RenderTarget> target;
};
Enum<Camera::Clear::ColourAndDepth, Camera::Clear::Nothing> Names(Camera::Clear);

}  // namespace Engine
