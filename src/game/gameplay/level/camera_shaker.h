// Shakes the picture a little when many bubbles match, or when a special bubble breaks.
#pragma once
#include "engine/render/camera.h"
#include "game/core/time/time.h"
#include "game/gameplay/contracts/bubble_type.h"

namespace QIV::Gameplay {

class CameraShakeSettings : public Engine::Resource {
 public:
  struct Shake {
    float seconds = 0, magnitude = 0;  // 0 seconds: no shake; the magnitude is in world units
  };
  static void Describe(Engine::Description<CameraShakeSettings>& d);

  Shake ShakeForMatch(int bubbles) const;
  Shake ShakeForDestroyed(BubbleType type) const;

 private:
  // The smallest match that shakes the camera, and the smallest that shakes it at full strength.
  int minBubbleAmount = 5, maxBubbleAmount = 5;
  float minBubbleShakeIntensity = 0.001f, maxBubbleShakeIntensity = 0.01f;
  float minBubbleShakeTime = 0.5f, maxBubbleShakeTime = 1;
  float specialBubbleShakeIntensity = 0.01f, specialBubbleShakeTime = 1;
  std::vector<BubbleType> ignoreList;  // they break without a shake
};

/// Runs one shake at a time, in gameplay time. Requests during a shake are ignored.
class CameraShaker : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<CameraShaker>& d);

  void ExecuteShake(int intensity);
  void ExecuteShake(float duration, float magnitude);
  void ExecuteShake(CameraShakeSettings::Shake shake) { ExecuteShake(shake.seconds, shake.magnitude); }
  bool IsAnimating() const { return elapsed < shake.seconds; }

  void LateUpdate() override;
  void Disabled() override { StopShake(); }

 private:
  void StopShake();
  void MoveCameraFromRest(Engine::Vec3 offset);

  Engine::Ref<Engine::Camera> currentCamera;
  CameraShakeSettings::Shake shake;
  float elapsed = 0;
  Engine::Vec3 restPosition{0}, shakenPosition{0};  // the camera's position without and with the shake
};

}  // namespace QIV::Gameplay
