// A point of an island that the camera can fly to: a pet's place, an upgrade, the chest.
#pragma once
#include "game/core/camera/camera_service.h"
#include "game/core/time/duration.h"

namespace QIV::Metagame {

class CameraTarget : public Vexo::SceneBehaviour {
 public:
  using State = CameraService::State;
  /// What the caller asks for; the target's overrides go before it.
  struct Flight {
    float distance = 0, speed = 0, xAngle = 0;
    float secondsBeforeReturn = -1;  // 0 or less: the target's own autoLeaveAfterSeconds
    bool stays = false;              // until AnimateOut, whatever these two say
  };
  static void Describe(Engine::Description<CameraTarget>& d);
  static Flight PetZoom();
  static Flight UpgradeZoom();

  float YAngle() const { return yAngle; }
  void SetYAngle(float degrees) { yAngle = degrees; }
  float XAngleOverride() const { return xAngleOverride; }
  float DistanceOverride() const { return distanceOverride; }
  bool LeavesByItself() const { return autoLeaveAfterSeconds.DurationLength() > 0; }

  /// False, and nothing happens, while the camera is away already. `onState` hears this flight up to its
  /// Idle.
  bool AnimateIn(const Flight& flight, const Engine::Listener<State>& onState = {});
  /// Nothing happens unless the camera is here, or on its way here.
  void AnimateOut();

  /// For a popup in the middle of a flight: the letterbox goes and screens take taps.
  static void BeginPopup();
  /// Takes that back, and flies home.
  void EndPopupAndAnimateOut();

  void Update() override;

 private:
  void OnStateChanged(State state);

  float yAngle = 0;
  float xAngleOverride = -1;                                 // counts from 0
  float distanceOverride = -1, animationSpeedOverride = -1;  // count above 0
  Vexo::DurationUI autoLeaveAfterSeconds{-1};
  Engine::Vec3 focusPointOffset{0};

  Engine::Listener<State> listener;
  bool hasCamera = false, stays = false;
};

}  // namespace QIV::Metagame
