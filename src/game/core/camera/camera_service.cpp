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
constexpr float distanceTolerance = 1, squaredToleranceAtRest = 0.1f, settled = 0.002f;
// When a flight ends, the camera's rotation may still be up to 10 degrees from the wanted one.
constexpr float cosineOfHalfTolerance = 0.9962f;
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

Engine::Camera* CameraService::CameraOf(CameraMode mode) const {
  switch (mode) {
    case CameraMode::Metagame: return MetagameCamera();
    case CameraMode::Gameplay: return GameplayCamera();
    case CameraMode::Booting: break;
  }
  return nullptr;
}

void CameraService::SetCurrentMode(CameraMode mode) {
  if (Engine::Camera* before = CameraOf(currentMode)) before->Object().SetTag(untagged);
  currentMode = mode;
  if (Engine::Camera* now = CameraOf(mode)) {
    now->Object().SetTag(Engine::Camera::mainTag);
    main = now;
  }
}

void CameraService::SetAnimationState(State state) {
  animationState = state;
  const Engine::Listener<State> owner = flightOwner;
  if (state == State::Idle) flightOwner = {};
  owner(state);
  OnStateChanged.CallListeners(state);
}

bool CameraService::AnimateIn(float distance, float speed, float xAngle, float yAngle, Vec3 targetPosition,
                              const Engine::Listener<State>& owner) {
  if (animationState != State::Idle || !orbitCamera || !orbitCamera->Target()) return false;
  SmoothOrbitCamera& orbit = *orbitCamera;
  const bool stillSettling = std::exchange(settling, {}).Get() == orbit.Target();
  const Vec3 restPosition = stillSettling ? original->position : orbit.Target()->GetTransform().Position();
  original = View{orbit.GetTransform().Rotation(), orbit.Distance(), restPosition};
  originalMinDistance = orbit.MinDistance();
  animationSpeed = speed / 10;
  secondsOnWay = 0;
  target = {Engine::FromEuler({xAngle, yAngle, 0}), distance, targetPosition};
  flightOwner = owner;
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
  if (!original) return;
  target = *original;
  secondsOnWay = 0;
  SetAnimationState(State::AnimatingOut);
}

void CameraService::CancelFlight() {
  if (animationState == State::Idle || !orbitCamera) return;
  target = *original;
  orbitCamera->GetTransform().SetRotation(target.rotation);
  orbitCamera->SetDistance(target.distance);
  if (orbitCamera->Target()) orbitCamera->Target()->GetTransform().SetPosition(target.position);
  ComeBack(*orbitCamera);
}

void CameraService::Update() {
  if (!orbitCamera || !orbitCamera->Target()) return;
  if (animationState != State::Idle)
    Fly(*orbitCamera);
  else if (settling)
    Settle();
}

/// Returns the fraction of the remaining distance that the camera moves in this frame.
float CameraService::PartOfWay() {
  const float easeIn = Settings().FlightEaseInTime();
  const auto atFullSpeed = [easeIn](float seconds) {
    return seconds >= easeIn ? seconds - easeIn / 2 : seconds * seconds / (2 * easeIn);
  };
  const float before = atFullSpeed(secondsOnWay);
  secondsOnWay += Engine::Frame::Delta();
  return 1 -
         std::pow(1 - std::min(animationSpeed, 1.f), (atFullSpeed(secondsOnWay) - before) * stepsPerSecond);
}

void CameraService::Fly(SmoothOrbitCamera& orbit) {
  // A screen that has opened or closed may have disabled the orbit camera. Then the flight would never end,
  // and the UI would stay paused.
  orbit.SetEnabled(true);
  const float part = PartOfWay();
  Engine::Transform& middle = orbit.Target()->GetTransform();
  const Quat rotation = glm::normalize(glm::slerp(orbit.GetTransform().Rotation(), target.rotation, part));
  const float distance = Engine::Lerp(orbit.Distance(), target.distance, part);
  const Vec3 position = Engine::Lerp(middle.Position(), target.position, part);
  orbit.SetRotation(rotation);
  middle.SetPosition(position);
  orbit.SetDistance(distance);
  orbit.SetSmoothedDistance(distance);

  if (std::fabs(distance - target.distance) >= distanceTolerance) return;
  const Vec3 rest = position - target.position;
  const bool facesTarget = std::fabs(glm::dot(rotation, target.rotation)) > cosineOfHalfTolerance;
  if (animationState == State::AnimatingIn && facesTarget && glm::length(rest) < distanceTolerance)
    SetAnimationState(State::OnTarget);
  else if (animationState == State::AnimatingOut && glm::dot(rest, rest) < squaredToleranceAtRest)
    ComeBack(orbit);
}

void CameraService::ComeBack(SmoothOrbitCamera& orbit) {
  orbit.ResetValues();
  orbit.SetDistance(target.distance);  // after ResetValues, or the camera would jump to this distance
  settling = orbit.Target();
  if (auto* input = ServiceLocator::GetInputService()) input->UnPause(this);
  if (auto* box = ServiceLocator::GetLetterBox()) box->HideLetterBox();
  orbit.SetMinDistance(originalMinDistance);
  SetAnimationState(State::Idle);
}

// Moves the orbit's target back to its exact old position. Otherwise, the island would get further off the
// centre with every flight.
void CameraService::Settle() {
  Engine::Transform& middle = settling->GetTransform();
  middle.SetPosition(Engine::Lerp(middle.Position(), original->position, PartOfWay()));
  if (glm::distance(middle.Position(), original->position) > settled) return;
  middle.SetPosition(original->position);
  settling = {};
}

}  // namespace QIV
