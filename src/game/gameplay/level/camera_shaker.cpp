#include "game/gameplay/level/camera_shaker.h"

#include "engine/base/random.h"

namespace QIV::Gameplay {

void CameraShaker::Describe(Engine::Description<CameraShaker>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&CameraShaker::currentCamera>()
      .Operations<static_cast<void (CameraShaker::*)(int)>(&CameraShaker::ExecuteShake)>();
}

ENGINE_REGISTER(CameraShakeSettings, CameraShaker);

void CameraShakeSettings::Describe(Engine::Description<CameraShakeSettings>& d) {
  using C = CameraShakeSettings;
  d.Base<Resource>()
      .Fields<&C::minBubbleAmount, &C::maxBubbleAmount, &C::minBubbleShakeIntensity,
              &C::maxBubbleShakeIntensity, &C::minBubbleShakeTime, &C::maxBubbleShakeTime,
              &C::specialBubbleShakeIntensity, &C::specialBubbleShakeTime, &C::ignoreList>();
}

/// The more bubbles match, the longer and stronger the camera shakes.
CameraShakeSettings::Shake CameraShakeSettings::ShakeForMatch(int bubbles) const {
  if (bubbles < minBubbleAmount) return {};
  if (bubbles >= maxBubbleAmount) return {maxBubbleShakeTime, maxBubbleShakeIntensity};
  const float fraction =
      static_cast<float>(bubbles - minBubbleAmount) / static_cast<float>(maxBubbleAmount - minBubbleAmount);
  return {.seconds = Engine::Lerp(minBubbleShakeTime, maxBubbleShakeTime, fraction),
          .magnitude = Engine::Lerp(minBubbleShakeIntensity, maxBubbleShakeIntensity, fraction)};
}

CameraShakeSettings::Shake CameraShakeSettings::ShakeForDestroyed(BubbleType type) const {
  if (std::find(ignoreList.begin(), ignoreList.end(), type) != ignoreList.end()) return {};
  return {specialBubbleShakeTime, specialBubbleShakeIntensity};
}

/// Animations in the content call this with a whole number: the higher, the longer and stronger the shake.
void CameraShaker::ExecuteShake(int intensity) {
  const auto strength = static_cast<float>(intensity);
  ExecuteShake(/*duration=*/strength * 0.05f, /*magnitude=*/strength * strength * 0.001f);
}

void CameraShaker::ExecuteShake(float duration, float magnitude) {
  if (IsAnimating() || !ActiveAndEnabled()) return;
  shake = {.seconds = duration, .magnitude = magnitude};
  elapsed = 0;
  restPosition = shakenPosition = currentCamera->GetTransform().Position();
}

void CameraShaker::LateUpdate() {
  if (!IsAnimating()) return;
  elapsed += Vexo::Time::GamePlay::DeltaTime();
  if (!IsAnimating()) return StopShake();  // the time is up
  // At full strength for three quarters of the time, then fading.
  const float strength = shake.magnitude * std::clamp(4 - 4 * elapsed / shake.seconds, 0.f, 1.f);
  const float x = Engine::Random::Visuals().Float(-strength, strength);
  const float y = Engine::Random::Visuals().Float(-strength, strength);
  MoveCameraFromRest({x, y, 0});
}

void CameraShaker::StopShake() {
  if (shake.seconds > 0 && currentCamera) MoveCameraFromRest(Engine::Vec3(0));
  shake = {};
}

void CameraShaker::MoveCameraFromRest(Engine::Vec3 offset) {
  Engine::Transform& camera = currentCamera->GetTransform();
  // Something else may have moved the camera since the last call, such as a resize of the window.
  restPosition += camera.Position() - shakenPosition;
  shakenPosition = restPosition + offset;
  camera.SetPosition(shakenPosition);
}

}  // namespace QIV::Gameplay
