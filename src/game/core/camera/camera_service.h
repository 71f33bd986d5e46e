// Switches between the level's and the island's camera, and flies the island's camera to its targets.
#pragma once
#include "engine/assets/asset.h"
#include "engine/render/camera.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace QIV {

class SmoothOrbitCamera;

/// Distances from the island's middle in units of the world, angles in degrees.
class CameraSettings : public Engine::Resource {
 public:
  static void Describe(Engine::Description<CameraSettings>& d);
  float StartMetagameCameraDistance() const { return startMetagameCameraDistance; }
  float DefaultCameraDistance() const { return defaultCameraDistance; }
  float StartMetagameCameraZoomTime() const { return startMetagameCameraZoomTime; }
  float MaxCameraDistance() const { return maxCameraDistance; }
  float PetZoomCameraDistance() const { return petZoomCameraDistance; }
  float PetZoomCameraSpeed() const { return petZoomCameraSpeed; }
  float PetZoomCameraXAngle() const { return petZoomCameraXAngle; }
  float UpgradeZoomCameraDistance() const { return upgradeZoomCameraDistance; }
  float UpgradeZoomCameraSpeed() const { return upgradeZoomCameraSpeed; }
  float UpgradeZoomCameraXAngle() const { return upgradeZoomCameraXAngle; }
  /// Seconds until a flight reaches its full speed.
  float FlightEaseInTime() const { return flightEaseInTime; }

 private:
  float startMetagameCameraDistance = 80, defaultCameraDistance = 40;
  float startMetagameCameraZoomTime = 2;  // seconds
  float maxCameraDistance = 120;
  float petZoomCameraDistance = 20, petZoomCameraSpeed = 0.25f, petZoomCameraXAngle = 40;
  float upgradeZoomCameraDistance = 40, upgradeZoomCameraSpeed = 0.25f, upgradeZoomCameraXAngle = 40;
  float flightEaseInTime = 0;
};

class CameraService : public Vexo::SceneBehaviour {
 public:
  enum class CameraMode { Booting, Metagame, Gameplay };
  enum class State { Idle = 0, AnimatingIn = 10, OnTarget = 20, AnimatingOut = 30 };
  static constexpr const char* untagged = "Untagged";
  static void Describe(Engine::Description<CameraService>& d);

  /// Called by every SetAnimationState, even if the state stays the same.
  EventList<State> OnStateChanged{2};

  Engine::Camera* Main() const { return main.Get(); }
  void SetMain(Engine::Camera* camera) { main = camera; }
  Engine::Camera* GameplayCamera() const { return gameplayCamera.Get(); }
  void SetGameplayCamera(Engine::Camera* camera) { gameplayCamera = camera; }
  Engine::Camera* MetagameCamera() const { return metagameCamera.Get(); }
  void SetMetagameCamera(Engine::Camera* camera) { metagameCamera = camera; }
  SmoothOrbitCamera* OrbitCamera() const { return orbitCamera.Get(); }
  void SetOrbitCamera(SmoothOrbitCamera* orbit);
  const CameraSettings& Settings();

  CameraMode CurrentMode() const { return currentMode; }
  /// Makes the mode's camera the main camera.
  void SetCurrentMode(CameraMode mode);

  State AnimationState() const { return animationState; }
  /// Also calls the `onFlightState` of AnimateIn, and the listeners of OnStateChanged.
  void SetAnimationState(State state);
  /// Flies the island's camera to a view of the target. The UI stays paused until AnimateOut has brought the
  /// camera back. Returns false and does nothing during another flight. At speed 1, the camera covers a tenth
  /// of the remaining way in 1/60 s. `onFlightState` is called with each state of this flight, before the
  /// listeners of OnStateChanged.
  bool AnimateIn(float distance, float animationSpeed, float xAngle, float yAngle,
                 Engine::Vec3 targetPosition, const Engine::Listener<State>& onFlightState = {});
  /// Starts the flight back to the view before AnimateIn.
  void AnimateOut();
  /// Ends the flight, and restores the view that the camera had before.
  void CancelFlight();

  void Update() override;

 private:
  struct View {
    Engine::Quat rotation{1, 0, 0, 0};
    float distance = 0;
    Engine::Vec3 position{0};
  };
  Engine::Camera* CameraForMode(CameraMode mode) const;
  float AdvanceFlightTime();
  float NextFlightStep();
  void FlyTowardsTarget(SmoothOrbitCamera& orbit);
  View NextView(const SmoothOrbitCamera& orbit);
  bool HasArrived(const View& view) const;
  void EndFlight(SmoothOrbitCamera& orbit);
  void RestoreOrbitCentre();

  Engine::Ref<Engine::Camera> main, gameplayCamera, metagameCamera;
  Engine::Ref<SmoothOrbitCamera> orbitCamera;
  Engine::Asset<CameraSettings> settings;
  CameraMode currentMode = CameraMode::Booting;
  State animationState = State::Idle;
  float animationSpeed = 0;  // the fraction of the remaining way that a flight covers in 1/60 s
  float originalMinDistance = 0;
  float flightSeconds = 0;
  Engine::Listener<State> flightListener;
  /// The object that the camera orbits. Set after a flight, while the object glides back to its old position.
  Engine::Ref<Engine::SceneObject> objectToMoveBack;
  View targetView;
  std::optional<View> viewBeforeFlight;  // stays set after the flight
};

}  // namespace QIV
