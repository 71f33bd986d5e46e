// A point of an island that the camera can fly to: a pet's place, an upgrade, the chest.
#pragma once
#include "game/core/camera/camera_service.h"
#include "game/core/time/duration.h"

namespace QIV::Metagame {

class CameraTarget : public Vexo::SceneBehaviour {
 public:
  using State = CameraService::State;
  /// What the caller asks for. The target's own overrides take precedence.
  struct Flight {
    float distance = 0, speed = 0, xAngle = 0;
    float secondsBeforeReturn = -1;     // 0 or less: the target's own autoLeaveAfterSeconds
    bool staysUntilAnimateOut = false;  // without a time limit, whatever autoLeaveAfterSeconds is
  };
  static void Describe(Engine::Description<CameraTarget>& d);
  static Flight PetZoom();
  static Flight UpgradeZoom();

  float YAngle() const { return yAngle; }
  void SetYAngle(float degrees) { yAngle = degrees; }
  float XAngleOverride() const { return xAngleOverride; }
  float DistanceOverride() const { return distanceOverride; }
  /// Whether the camera flies back after autoLeaveAfterSeconds. If not, it waits for AnimateOut.
  bool LeavesByItself() const { return !staysUntilAnimateOut && autoLeaveAfterSeconds.DurationLength() > 0; }

  /// Flies the camera to this CameraTarget. During another flight, returns false and does nothing. `onState`
  /// is called with each state of the flight, up to Idle.
  bool AnimateIn(const Flight& flight, const Engine::Listener<State>& onState = {});
  /// Flies the camera back if it is at this CameraTarget, or on its way there.
  void AnimateOut();

  /// Hides the letterbox and makes buttons work, so that a popup can open while the camera is at its target.
  static void AllowPopupDuringFlight();
  /// Undoes AllowPopupDuringFlight, and flies the camera back.
  void EndPopupAndFlyBack();

  void Update() override;

 private:
  void OnStateChanged(State state);

  float yAngle = 0;
  float xAngleOverride = -1;                                 // ignored below 0
  float distanceOverride = -1, animationSpeedOverride = -1;  // ignored unless above 0
  Vexo::DurationUI autoLeaveAfterSeconds{-1};
  Engine::Vec3 focusPointOffset{0};

  Engine::Listener<State> listener;
  bool hasCamera = false, staysUntilAnimateOut = false;
};

}  // namespace QIV::Metagame
