// Behaviours that adapt the game's cameras and panels to the shape of the screen.
#pragma once
#include "engine/render/camera.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace QIV::Game::Ratio {

/// Belongs on the level's camera. Enlarges its view, if necessary, to fit the whole width of the rack.
class OrthoCameraRatioAdjuster : public Vexo::SceneBehaviour {
 public:
  static constexpr float MOST_RIGHT_BUBBLE_POSITION = 6.1336f;  // the middle of the last column
  static constexpr float BUBBLE_RADIUS = 0.62f;
  static void Describe(Engine::Description<OrthoCameraRatioAdjuster>& d) {
    d.Base<Vexo::SceneBehaviour>()
        .Fields<&OrthoCameraRatioAdjuster::keepsLowerEdge>()
        .Needs<Engine::Camera>();
  }
  /// The instance that was created last.
  static OrthoCameraRatioAdjuster* Instance();

  /// Called with the new scale factor.
  EventList<float> OnCameraUpdated;
  /// The height of the view, divided by the height that content has set; -1 before Started.
  float GetScaleFactor() const;
  /// How far the camera has moved up to keep the lower edge of its view in place.
  float Lift() const { return lift; }
  void UpdateCamera();

  void Created() override;
  void Started() override;

 private:
  Engine::Ref<Engine::Camera> myCamera;
  bool keepsLowerEdge = false;  // if true, a tall screen shows more above the level, but not below
  float defaultOrthograpicSize = 0, lift = 0;
};

/// Scales the object with the level camera's view, so that it keeps its size on the screen.
class RatioScaler : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<RatioScaler>& d) { d.Base<Vexo::SceneBehaviour>(); }
  void Enabled() override { Rescale(); }
  void Started() override;

 private:
  /// Reads the scale factor itself. The parameter is only there because the event passes one.
  void Rescale(float = 0);
  Engine::Ref<OrthoCameraRatioAdjuster> orthoCameraRatioAdjuster;
  Engine::Vec3 defaultScale{1};
};

/// On the island's camera: widens the field of view on narrow screens.
class PerspectiveCameraRatioAdjuster : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<PerspectiveCameraRatioAdjuster>& d) {
    d.Base<Vexo::SceneBehaviour>()
        .Needs<Engine::Camera>()
        .Fields<&PerspectiveCameraRatioAdjuster::fovCorrection>();
  }
  void Started() override;

 private:
  void UpdateCamera();
  float fovCorrection = 0, defaultFieldOfView = 1;  // degrees
};

/// On a panel: keeps the upper edge inside the screen's safe area.
class CanvasSafeArea : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<CanvasSafeArea>& d);
  void Started() override;

 private:
  /// Moves the upper edge down by the height that is unsafe, for example because of a camera notch.
  void KeepBelowUnsafeArea();
  Engine::Vec2 defaultOffset{0};
};

}  // namespace QIV::Game::Ratio

/// Keeps a camera turned to its target, from LookAtTarget until Stop.
class CameraLookAtTarget : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<CameraLookAtTarget>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&CameraLookAtTarget::secondsToTurn>();
  }
  bool Active() const { return active; }
  Engine::SceneObject* Target() const { return target.Get(); }
  void LookAtTarget(Engine::SceneObject* object) { target = object, active = true, secondsActive = 0; }
  void Stop();

  void Created() override { defaultRotation = GetTransform().LocalAngles(); }
  void Update() override;

 private:
  bool active = false;
  Engine::Ref<Engine::SceneObject> target;
  Engine::Vec3 defaultRotation{0};
  float secondsToTurn = 0, secondsActive = 0;
};
