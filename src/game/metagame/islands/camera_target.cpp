/*
 * Flies the shared camera to a point on an island and back. AnimateIn passes the distance, speed,
 * angles and focus point to the camera service and has it report to OnStateChanged. These reports
 * set hasCamera, which guards the way back, and start the timer once the camera has arrived.
 * Update polls that timer and calls AnimateOut when it ends.
 */
#include "game/metagame/islands/camera_target.h"

#include "game/core/input/i_event_input.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/service_locator.h"

namespace QIV::Metagame {

ENGINE_REGISTER(CameraTarget);

void CameraTarget::Describe(Engine::Description<CameraTarget>& d) {
  using Self = CameraTarget;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::yAngle, &Self::xAngleOverride, &Self::distanceOverride, &Self::animationSpeedOverride,
              &Self::autoLeaveAfterSeconds, &Self::focusPointOffset>();
}

CameraTarget::Flight CameraTarget::PetZoom() {
  const CameraSettings& settings = ServiceLocator::GetCameraService()->Settings();
  return {.distance = settings.PetZoomCameraDistance(),
          .speed = settings.PetZoomCameraSpeed(),
          .xAngle = settings.PetZoomCameraXAngle()};
}

CameraTarget::Flight CameraTarget::UpgradeZoom() {
  const CameraSettings& settings = ServiceLocator::GetCameraService()->Settings();
  return {.distance = settings.UpgradeZoomCameraDistance(),
          .speed = settings.UpgradeZoomCameraSpeed(),
          .xAngle = settings.UpgradeZoomCameraXAngle()};
}

// An xAngleOverride of 0 counts as set, but a distance or speed override of 0 doesn't: with
// distanceOverride at -1 and a flight distance of 12, the camera gets 12.
bool CameraTarget::AnimateIn(const Flight& flight, const Engine::Listener<State>& onState) {
  CameraService& camera = *ServiceLocator::GetCameraService();
  // Must come before the assignments below, as a refused call would otherwise replace the listener
  // and time limit of a flight still under way.
  if (camera.AnimationState() != State::Idle) return false;
  if (flight.secondsBeforeReturn > 0) autoLeaveAfterSeconds.SetDurationLength(flight.secondsBeforeReturn);
  staysUntilAnimateOut = flight.staysUntilAnimateOut;  // autoLeaveAfterSeconds then has no effect
  listener = onState;
  // This target's own settings take precedence over those of the flight.
  return camera.AnimateIn(distanceOverride > 0 ? distanceOverride : flight.distance,
                          animationSpeedOverride > 0 ? animationSpeedOverride : flight.speed,
                          xAngleOverride >= 0 ? xAngleOverride : flight.xAngle, yAngle,
                          GetTransform().Position() + focusPointOffset,
                          Engine::Listen<&CameraTarget::OnStateChanged>(this));
}

void CameraTarget::AnimateOut() {
  if (hasCamera) ServiceLocator::GetCameraService()->AnimateOut();
}

void CameraTarget::AllowPopupDuringFlight() {
  ServiceLocator::GetLetterBox()->HideLetterBox();
  ServiceLocator::GetInputService()->UnPauseUI();
}

void CameraTarget::EndPopupAndFlyBack() {
  // Without this check, a call after the flight would bring back the letterbox and pause the UI,
  // though no flight back would follow.
  if (!hasCamera) return;
  ServiceLocator::GetLetterBox()->ShowLetterBox();
  ServiceLocator::GetInputService()->PauseUI();
  AnimateOut();
}

void CameraTarget::OnStateChanged(State state) {
  hasCamera = state == State::AnimatingIn || state == State::OnTarget;
  const bool startsTimer = state == State::OnTarget && LeavesByItself();
  // The timer starts on arrival, so a limit of 3 seconds doesn't include the flight to the target.
  autoLeaveAfterSeconds.Reset(/*restartDirectly=*/startsTimer);
  const Engine::Listener<State> onState = listener;  // copied, as the call may replace `listener`
  onState(state);
}

void CameraTarget::Update() {
  if (hasCamera && autoLeaveAfterSeconds.JustEnded()) AnimateOut();
}

}  // namespace QIV::Metagame
