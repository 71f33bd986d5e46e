// The orbit camera. Turn it with one finger, and zoom with two fingers or the mouse wheel.
#pragma once
#include "engine/ui/ui_events.h"
#include "game/core/scene_behaviour.h"

namespace QIV {

/// Belongs on the camera or one of its parents. Motion is smooth: turning slows to a stop after the finger is
/// lifted, and the distance glides to its new value.
class SmoothOrbitCamera : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<SmoothOrbitCamera>& d);

  Engine::SceneObject* Target() const { return target.Get(); }
  void SetTarget(Engine::SceneObject* object) { target = object; }
  float Distance() const { return distance; }
  void SetDistance(float units) { distance = units; }
  float SmoothedDistance() const { return smoothedDistance; }
  void SetSmoothedDistance(float units) { smoothedDistance = units, zoomSpeed = 0; }
  float MinDistance() const { return minDistance; }
  void SetMinDistance(float units) { minDistance = units; }
  void SetMaxDistance(float units) { maxDistance = units; }
  /// Roughly the seconds that a change of distance takes.
  float SmoothTime() const { return smoothTime; }
  void SetSmoothTime(float seconds) { smoothTime = seconds; }
  void SetRotation(Engine::Quat value) { rotation = value; }

  /// If false, fingers can't turn the camera, and it doesn't orbit while idle.
  bool Usable() const { return usable; }
  void SetUsable(bool value) { usable = value; }
  bool UserZoom() const { return userZoom; }
  void SetUserZoom(bool value) { userZoom = value; }
  /// Pauses the slow orbiting of the idle camera.
  void SetOrbitingPaused(bool value) { orbitingPaused = value; }

  /// Stops turning at the transform's present rotation. If a zoom is under way, completes it at once.
  void ResetValues();

  void Started() override { ResetValues(); }
  void LateUpdate() override;

 private:
  /// Whether no screen covers the world at this pixel.
  bool IsOnWorld(Engine::Vec2 pixel);
  /// Sets `turnSpeed` while one finger moves over the world.
  void TurnByFinger();
  void ZoomByFingersOrWheel();
  /// Turns the camera up or down by `degrees.x`, and around its target by `degrees.y`.
  void Turn(Engine::Vec2 degrees);

  Engine::Ref<Engine::SceneObject> target;
  float distance = 40, minDistance = 15, maxDistance = 120, smoothTime = 0.3f;
  float leastPitch = 10, greatestPitch = 75;  // degrees below the horizon
  float orbitSpeed = 0;                       // degrees a second
  bool usable = true, userZoom = true, orbitingPaused = false;

  Engine::Quat rotation{1, 0, 0, 0};
  Engine::Vec2 turnSpeed{0};  // degrees a second
  float smoothedDistance = 40, zoomSpeed = 0;
  bool isWorldTouched = false;  // whether a finger that came down on the world is still down
  std::vector<Engine::UIHit> hits;
};

}  // namespace QIV
