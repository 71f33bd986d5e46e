#include "game/core/camera/camera_service.h"

#include <glm/geometric.hpp>

#include "game/core/camera/smooth_orbit_camera.h"
#include "game/core/input/i_event_input.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/service_locator.h"

namespace QIV {

using Engine::Quat;
using Engine::Vec3;

ENGINE_REGISTER(CameraService, CameraSettings);

void CameraSettings::Describe(Engine::Description<CameraSettings>& d) {
  using Self = CameraSettings;
  d.Base<Resource>()
      .Fields<&Self::startMetagameCameraDistance, &Self::defaultCameraDistance,
              &Self::startMetagameCameraZoomTime, &Self::maxCameraDistance, &Self::petZoomCameraDistance,
              &Self::petZoomCameraSpeed, &Self::petZoomCameraXAngle, &Self::upgradeZoomCameraDistance,
              &Self::upgradeZoomCameraSpeed, &Self::upgradeZoomCameraXAngle>();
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
  OnStateChanged.CallListeners(state);
}

void CameraService::AnimateIn(float distance, float speed, float xAngle, float yAngle, Vec3 targetPosition) {
  if (animationState != State::Idle || !orbitCamera || !orbitCamera->Target()) return;
  SmoothOrbitCamera& orbit = *orbitCamera;
  original =
      View{orbit.GetTransform().Rotation(), orbit.Distance(), orbit.Target()->GetTransform().Position()};
  originalMinDistance = orbit.MinDistance();
  animationSpeed = speed / 10;
  target = {Engine::FromEuler({xAngle, yAngle, 0}), distance, targetPosition};
  if (auto* input = ServiceLocator::GetInputService()) input->Pause(this, {.ui = true});
  if (auto* box = ServiceLocator::GetLetterBox()) box->ShowLetterBox();
  orbit.SetMinDistance(0);
  SetAnimationState(State::AnimatingIn);
}

void CameraService::AnimateOut() {
  if (!original) return;
  target = *original;
  SetAnimationState(State::AnimatingOut);
}

void CameraService::Update() {
  if (animationState == State::Idle || !orbitCamera || !orbitCamera->Target()) return;
  SmoothOrbitCamera& orbit = *orbitCamera;
  Engine::Transform& middle = orbit.Target()->GetTransform();
  const Quat from = orbit.GetTransform().Rotation();
  const Quat to =
      glm::dot(from, target.rotation) < 0 ? -target.rotation : target.rotation;  // the shorter way
  const float distance = Engine::Lerp(orbit.Distance(), target.distance, animationSpeed);
  const Vec3 position = Engine::Lerp(middle.Position(), target.position, animationSpeed);
  orbit.SetRotation(glm::normalize(from * (1 - animationSpeed) + to * animationSpeed));
  middle.SetPosition(position);
  orbit.SetDistance(distance);

  if (std::fabs(distance - target.distance) >= 1) return;
  const Vec3 rest = position - target.position;
  if (animationState == State::AnimatingIn)
    SetAnimationState(State::OnTarget);
  else if (animationState == State::AnimatingOut && glm::dot(rest, rest) < 0.1f)
    ComeBack(orbit);
}

void CameraService::ComeBack(SmoothOrbitCamera& orbit) {
  orbit.SetDistance(target.distance);
  orbit.ResetValues();
  if (auto* input = ServiceLocator::GetInputService()) input->UnPause(this);
  if (auto* box = ServiceLocator::GetLetterBox()) box->HideLetterBox();
  orbit.SetMinDistance(originalMinDistance);
  SetAnimationState(State::Idle);
}

}  // namespace QIV
