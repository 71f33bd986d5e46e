#pragma once
#include "engine/render/render_target.h"
#include "engine/render/view.h"
#include "engine/scene/behaviour.h"

namespace Engine {

struct Ray {
  Vec3 from{0}, direction{0, 0, 1};
};

/// Looks along its object's forward axis. Screen points are in pixels from the lower left, and viewport
/// points go from 0,0 to 1,1. The z of a point is its distance in front of the camera.
class Camera : public Behaviour {
 public:
  enum class Clear { ColourAndDepth, Depth, Nothing };
  static constexpr const char* mainTag = "MainCamera";
  static void Describe(Description<Camera>& d);

  /// The active camera tagged `mainTag`, or null.
  static Camera* Main();

  /// Half the height of the view, in units. Only used without perspective.
  float HalfHeight() const { return halfHeight; }
  void SetHalfHeight(float units) { halfHeight = units; }
  /// The vertical angle in degrees; 0 means no perspective.
  float FieldOfView() const { return fieldOfView; }
  void SetFieldOfView(float degrees) { fieldOfView = degrees; }
  void SetRange(float nearest, float farthest) { this->nearest = nearest, this->farthest = farthest; }
  float Nearest() const { return nearest; }
  float Farthest() const { return farthest; }
  /// If an object tagged Drawable::onScreenTag is nearer to the camera than this, hides its descendants.
  void SetMinOnScreenDistance(float units) { minOnScreenDistance = units; }
  /// Cameras with a smaller depth draw first.
  float Depth() const { return depth; }
  void SetDepth(float value) { depth = value; }
  LayerMask ShownLayers() const { return shows; }
  void SetShownLayers(LayerMask layers) { shows = layers; }
  void SetClears(Clear what, Colour background = {0, 0, 0, 1}) {
    clears = what, this->background = background;
  }
  /// Samples per pixel; 4 give models smooth edges. With more than 1, the camera draws into a texture of its
  /// own, which is then drawn over the picture of earlier cameras. So it doesn't share their depth buffer.
  int Samples() const { return samples; }
  void SetSamples(int count) { samples = count; }
  /// Makes the camera draw into `target`, or to the screen if `target` is null.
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

  /// Draws immediately, even in the middle of an update. Canvases without a camera are left out.
  void Render();

  void Enabled() override;
  void Disabled() override;

 private:
  friend class Stage;
  float halfHeight = 5, fieldOfView = 0, nearest = 0.1f, farthest = 1000, depth = 0;
  float minOnScreenDistance = 0;
  int samples = 1;
  LayerMask shows;
  Clear clears = Clear::ColourAndDepth;
  Colour background{0, 0, 0, 1};
  Ref<RenderTarget> target;
};
Enum<Camera::Clear::ColourAndDepth, Camera::Clear::Nothing> Names(Camera::Clear);

}  // namespace Engine
