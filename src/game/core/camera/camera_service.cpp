#include "game/core/camera/camera_service.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/scene/frame.h"
#include "game/core/camera/smooth_orbit_camera.h"
#include "game/core/input/i_event_input.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/service_locator.h"

namespace QIV {

using Engine::Quat;
using Engine::Vec3;

ENGINE_REGISTER(CameraService, CameraSettings);

namespace {
constexpr float stepsPerSecond = 60;  // camera speeds are per step, not per second
constexpr float distanceTolerance = 1, squaredReturnTolerance = 0.1f, centreTolerance = 0.002f;
// When a flight ends, the camera's rotation may still be up to 10 degrees from the wanted one.
constexpr float cosineOfHalfTolerance = 0.9962f;

/// A flight speeds up evenly during its first `easeInTime` seconds. Returns its length so far, in which a
/// second at half speed only counts as half a second.
float EffectiveSeconds(float flightSeconds, float easeInTime) {
  const bool isSpeedingUp = flightSeconds < easeInTime;
  return isSpeedingUp ? flightSeconds * flightSeconds / (2 * easeInTime) : flightSeconds - easeInTime / 2;
}
}  // namespace

void CameraSettings::Describe(Engine::Description<CameraSettings>& d) {
  using Self = CameraSettings;
  d.Base<Resource>()
      .Fields<&Self::startMetagameCameraDistance, &Self::defaultCameraDistance,
              &Self::startMetagameCameraZoomTime, &Self::maxCameraDistance, &Self::petZoomCameraDistance,
              &Self::petZoomCameraSpeed, &Self::petZoomCameraXAngle, &Self::upgradeZoomCameraDistance,
              &Self::upgradeZoomCameraSpeed, &Self::upgradeZoomCameraXAngle, &Self::flightEaseInTime>();
}

void CameraService::Describe(Engine::Description<CameraService>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&CameraService::settings>();
}

Engine::Camera* ServiceLocator::GetMainCamera() {
  const CameraService* service = GetCameraService();
  Engine::Camera* camera = service ? service->Main() : nullptr;
  return camera ? camera : Engine::Camera::Main();
}

const CameraSettings& CameraService::Settings() {
  if (!settings) settings = Engine::MakeAsset<CameraSettings>();
  return *settings;
}

void CameraService::SetOrbitCamera(SmoothOrbitCamera* orbit) { orbitCamera = orbit; }

Engine::Camera* CameraService::CameraForMode(CameraMode mode) const {
  switch (mode) {
    case CameraMode::Metagame: return MetagameCamera();
    case CameraMode::Gameplay: return GameplayCamera();
    case CameraMode::Booting: break;
  }
  return nullptr;
}

void CameraService::SetCurrentMode(CameraMode mode) {
  if (Engine::Camera* oldCamera = CameraForMode(currentMode)) oldCamera->Object().SetTag(untagged);
  currentMode = mode;
  if (Engine::Camera* newCamera = CameraForMode(mode)) {
    newCamera->Object().SetTag(Engine::Camera::mainTag);
    main = newCamera;
  }
}

void CameraService::SetAnimationState(State state) {
  animationState = state;
  const Engine::Listener<State> listener = flightListener;
  if (state == State::Idle) flightListener = {};  // first, as the listener may start another flight
  listener(state);
  OnStateChanged.CallListeners(state);
}

bool CameraService::AnimateIn(float distance, float speed, float xAngle, float yAngle, Vec3 targetPosition,
                              const Engine::Listener<State>& onFlightState) {
  if (animationState != State::Idle || !orbitCamera || !orbitCamera->Target()) return false;
  SmoothOrbitCamera& orbit = *orbitCamera;
  // After a previous flight, the orbit's centre may not be back at its old position yet.
  const bool isCentreDisplaced = objectToMoveBack.Get() == orbit.Target();
  const Vec3 centre =
      isCentreDisplaced ? viewBeforeFlight->position : orbit.Target()->GetTransform().Position();
  objectToMoveBack = {};
  viewBeforeFlight = View{orbit.GetTransform().Rotation(), orbit.Distance(), centre};
  originalMinDistance = orbit.MinDistance();
  animationSpeed = speed / 10;
  flightSeconds = 0;
  targetView = {Engine::FromEuler({xAngle, yAngle, 0}), distance, targetPosition};
  flightListener = onFlightState;
  if (auto* input = ServiceLocator::GetInputService()) input->Pause(this, {.ui = true});
  if (auto* box = ServiceLocator::GetLetterBox()) box->ShowLetterBox();
  orbit.SetMinDistance(0);
  // A zoom may still be under way. Start the flight from the camera's current distance.
  orbit.SetDistance(orbit.SmoothedDistance());
  orbit.ResetValues();
  SetAnimationState(State::AnimatingIn);
  return true;
}

void CameraService::AnimateOut() {
  if (!viewBeforeFlight) return;
  targetView = *viewBeforeFlight;
  flightSeconds = 0;
  SetAnimationState(State::AnimatingOut);
}

void CameraService::CancelFlight() {
  if (animationState == State::Idle || !orbitCamera) return;
  targetView = *viewBeforeFlight;
  orbitCamera->GetTransform().SetRotation(targetView.rotation);
  orbitCamera->SetDistance(targetView.distance);
  if (orbitCamera->Target()) orbitCamera->Target()->GetTransform().SetPosition(targetView.position);
  EndFlight(*orbitCamera);
}

void CameraService::Update() {
  if (!orbitCamera || !orbitCamera->Target()) return;
  if (animationState != State::Idle)
    FlyTowardsTarget(*orbitCamera);
  else if (objectToMoveBack)
    RestoreOrbitCentre();
}

/// Adds this frame to the flight's time. Returns the frame's length in seconds, but less while the flight is
/// still speeding up.
float CameraService::AdvanceFlightTime() {
  const float easeInTime = Settings().FlightEaseInTime();
  const float secondsBefore = EffectiveSeconds(flightSeconds, easeInTime);
  flightSeconds += Engine::Frame::Delta();
  return EffectiveSeconds(flightSeconds, easeInTime) - secondsBefore;
}

/// Returns the fraction of the remaining way that the camera covers in this frame.
float CameraService::NextFlightStep() {
  const float steps = AdvanceFlightTime() * stepsPerSecond;  // need not be a whole number
  // `animationSpeed` is the fraction of the remaining way that each step covers.
  const float fractionLeftByStep = 1 - std::min(animationSpeed, 1.f);
  return 1 - std::pow(fractionLeftByStep, steps);
}

/// Moves the camera by one frame's step of the flight, and notices when it has arrived.
void CameraService::FlyTowardsTarget(SmoothOrbitCamera& orbit) {
  // A screen that has opened or closed may have disabled the orbit camera. Then the flight would never end,
  // and the UI would stay paused.
  orbit.SetEnabled(true);
  const View view = NextView(orbit);
  orbit.SetRotation(view.rotation);
  orbit.Target()->GetTransform().SetPosition(view.position);
  orbit.SetDistance(view.distance);
  orbit.SetSmoothedDistance(view.distance);  // else the camera would get there only gradually
  if (!HasArrived(view)) return;
  if (animationState == State::AnimatingIn)
    SetAnimationState(State::OnTarget);
  else if (animationState == State::AnimatingOut)
    EndFlight(orbit);
}

/// Advances the flight by one frame. Returns the camera's new view, between the present one and the target.
CameraService::View CameraService::NextView(const SmoothOrbitCamera& orbit) {
  const float step = NextFlightStep();
  return {.rotation = glm::normalize(glm::slerp(orbit.GetTransform().Rotation(), targetView.rotation, step)),
          .distance = Engine::Lerp(orbit.Distance(), targetView.distance, step),
          .position = Engine::Lerp(orbit.Target()->GetTransform().Position(), targetView.position, step)};
}

/// Whether the view is so close to the target that the flight can end. On the way back, the position must
/// match more exactly. But the rotation doesn't matter, as the player can then turn the camera anyway.
bool CameraService::HasArrived(const View& view) const {
  if (std::fabs(view.distance - targetView.distance) >= distanceTolerance) return false;
  const Vec3 remainingWay = view.position - targetView.position;
  if (animationState == State::AnimatingOut)
    return glm::dot(remainingWay, remainingWay) < squaredReturnTolerance;
  // The dot product of two rotations is the cosine of half the angle between them.
  const bool facesTarget = std::fabs(glm::dot(view.rotation, targetView.rotation)) > cosineOfHalfTolerance;
  return facesTarget && glm::length(remainingWay) < distanceTolerance;
}

/// Gives control of the camera back to the player, after a flight that has returned or was cancelled.
void CameraService::EndFlight(SmoothOrbitCamera& orbit) {
  orbit.ResetValues();                     // stops turning and zooming
  orbit.SetDistance(targetView.distance);  // from here, the camera glides over the small rest of the way
  // The flight has moved the object that the camera orbits, and it may still be slightly off its old
  // position. From now on, Update moves it back.
  objectToMoveBack = orbit.Target();
  if (auto* input = ServiceLocator::GetInputService()) input->UnPause(this);
  if (auto* box = ServiceLocator::GetLetterBox()) box->HideLetterBox();
  orbit.SetMinDistance(originalMinDistance);
  SetAnimationState(State::Idle);
}

// Called in each frame after a flight, until the point that the camera orbits is exactly where it was before.
// Otherwise, the island would get further off the centre with every flight.
void CameraService::RestoreOrbitCentre() {
  Engine::Transform& orbitCentre = objectToMoveBack->GetTransform();
  orbitCentre.SetPosition(Engine::Lerp(orbitCentre.Position(), viewBeforeFlight->position, NextFlightStep()));
  if (glm::distance(orbitCentre.Position(), viewBeforeFlight->position) > centreTolerance) return;
  orbitCentre.SetPosition(viewBeforeFlight->position);
  objectToMoveBack = {};
}

}  // namespace QIV
