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

CameraShakeSettings::Shake CameraShakeSettings::OfMatch(int bubbles) const {
  if (bubbles < minBubbleAmount) return {};
  if (bubbles >= maxBubbleAmount) return {maxBubbleShakeTime, maxBubbleShakeIntensity};
  const float part =
      static_cast<float>(bubbles - minBubbleAmount) / static_cast<float>(maxBubbleAmount - minBubbleAmount);
  return {Engine::Lerp(minBubbleShakeTime, maxBubbleShakeTime, part),
          Engine::Lerp(minBubbleShakeIntensity, maxBubbleShakeIntensity, part)};
}

CameraShakeSettings::Shake CameraShakeSettings::OfDestroyed(BubbleType type) const {
  if (std::find(ignoreList.begin(), ignoreList.end(), type) != ignoreList.end()) return {};
  return {specialBubbleShakeTime, specialBubbleShakeIntensity};
}

void CameraShaker::ExecuteShake(int intensity) {
  const auto strength = static_cast<float>(intensity);
  ExecuteShake(strength * 0.05f, strength * strength * 0.001f);
}

void CameraShaker::ExecuteShake(float duration, float magnitude) {
  if (IsAnimating() || !ActiveAndEnabled()) return;
  shake = {duration, magnitude};
  elapsed = 0;
  place = shaken = currentCamera->GetTransform().Position();
}

void CameraShaker::LateUpdate() {
  if (!IsAnimating()) return;
  elapsed += Vexo::Time::GamePlay::DeltaTime();
  if (!IsAnimating()) return End();
  // At full strength for three quarters of the time, then fading.
  const float strength = shake.magnitude * std::clamp(4 - 4 * elapsed / shake.seconds, 0.f, 1.f);
  const float x = Engine::Random::Visuals().Float(-strength, strength);
  const float y = Engine::Random::Visuals().Float(-strength, strength);
  MoveCamera({x, y, 0});
}

void CameraShaker::End() {
  if (shake.seconds > 0 && currentCamera) MoveCamera(Engine::Vec3(0));
  shake = {};
}

void CameraShaker::MoveCamera(Engine::Vec3 fromPlace) {
  Engine::Transform& camera = currentCamera->GetTransform();
  // Something else may have moved the camera since the last call, such as a resize of the window.
  place += camera.Position() - shaken;
  shaken = place + fromPlace;
  camera.SetPosition(shaken);
}

}  // namespace QIV::Gameplay
