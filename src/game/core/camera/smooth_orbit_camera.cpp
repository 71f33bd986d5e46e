#include "game/core/camera/smooth_orbit_camera.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/input/input.h"
#include "engine/render/screen.h"
#include "engine/scene/frame.h"
#include "engine/ui/ui_events.h"

namespace QIV {

using Engine::Touch;
using Engine::Vec2;

ENGINE_REGISTER(SmoothOrbitCamera);

namespace {

constexpr float degreesPerScreen = 150;  // the camera's turn if a finger crosses the screen's width
constexpr float turnDecayRate = 5;       // how fast turning slows down, per second
constexpr float zoomPerNotch = 0.9f;     // distance factor for each notch of the wheel

/// Moves `value` and its `speed` on by one frame of `frameTime` seconds, as if a damped spring pulled the
/// value to `target`. This takes about `duration` seconds, whatever the frame rate is.
void MoveBySpring(float& value, float& speed, float target, float duration, float frameTime) {
  // The exact solution for a critically damped spring, which doesn't swing back and forth.
  const float stiffness = 2 / std::max(duration, 1e-4f);
  const float offset = value - target;
  const float decay = std::exp(-stiffness * frameTime);
  const float push = (speed + stiffness * offset) * frameTime;
  value = target + (offset + push) * decay;
  speed = (speed - stiffness * push) * decay;
}

}  // namespace

void SmoothOrbitCamera::Describe(Engine::Description<SmoothOrbitCamera>& d) {
  using Self = SmoothOrbitCamera;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::target, &Self::distance, &Self::minDistance, &Self::maxDistance, &Self::smoothTime,
              &Self::leastPitch, &Self::greatestPitch, &Self::orbitSpeed, &Self::usable, &Self::userZoom>();
}

void SmoothOrbitCamera::ResetValues() {
  rotation = GetTransform().Rotation();
  turnSpeed = Vec2(0);
  SetSmoothedDistance(distance);
}

bool SmoothOrbitCamera::IsOnWorld(Vec2 pixel) {
  Engine::UIEvents::HitsAt(pixel, hits);
  return hits.empty() || hits[0].inWorld;
}

void SmoothOrbitCamera::TurnByFinger() {
  const auto touches = Engine::Input::Touches();
  if (touches.empty()) {
    isWorldTouched = false;
  } else if (touches[0].phase == Touch::Phase::Began) {
    isWorldTouched = IsOnWorld(touches[0].position);
  }

  const float seconds = Engine::Frame::UnscaledDelta();
  if (usable && isWorldTouched && touches.size() == 1 && seconds > 0) {
    const float degreesPerPixel = degreesPerScreen / static_cast<float>(Engine::Screen::Width());
    const Vec2 degrees = touches[0].movement * degreesPerPixel;
    turnSpeed = Vec2(-degrees.y, degrees.x) / seconds;  // x: up or down; y: around the target
  }
}

void SmoothOrbitCamera::ZoomByFingersOrWheel() {
  if (!userZoom) return;
  const auto touches = Engine::Input::Touches();
  if (isWorldTouched && touches.size() == 2) {  // fingers that move apart bring the camera closer
    const Vec2 gap = touches[1].position - touches[0].position;
    const Vec2 previousGap = gap - touches[1].movement + touches[0].movement;
    const bool areFingersApart = glm::length(gap) > 1;  // in pixels; avoids a division by almost 0
    if (areFingersApart) distance *= glm::length(previousGap) / glm::length(gap);
  }
  if (const float notches = Engine::Input::Wheel().y;
      notches != 0 && IsOnWorld(Engine::Input::MousePosition()))
    distance *= std::pow(zoomPerNotch, notches);
  distance = std::clamp(distance, minDistance, std::max(minDistance, maxDistance));
}

void SmoothOrbitCamera::Turn(Vec2 degrees) {
  if (degrees == Vec2(0)) return;
  Engine::Vec3 angles = Engine::ToEuler(rotation);
  if (angles.x > 180) angles.x -= 360;  // looking up by 10 degrees is -10, not 350
  // If a flight has left the pitch outside its limits, it may stay there, but not get further away.
  const float lowerLimit = std::min(leastPitch, angles.x), upperLimit = std::max(greatestPitch, angles.x);
  const float pitch = std::clamp(angles.x + degrees.x, lowerLimit, upperLimit);
  rotation = Engine::FromEuler({pitch, angles.y + degrees.y, 0});
}

void SmoothOrbitCamera::LateUpdate() {
  const float seconds = Engine::Frame::UnscaledDelta();
  TurnByFinger();
  ZoomByFingersOrWheel();
  Turn(turnSpeed * seconds);
  turnSpeed *= std::exp(-turnDecayRate * seconds);
  // While nobody touches the world, the camera circles its target by itself.
  const bool isIdle = usable && !isWorldTouched;
  if (isIdle && !orbitingPaused) Turn({0, orbitSpeed * seconds});
  MoveBySpring(smoothedDistance, zoomSpeed, /*target=*/distance, smoothTime, seconds);

  GetTransform().SetRotation(rotation);
  if (target)
    GetTransform().SetPosition(target->GetTransform().Position() -
                               GetTransform().Forward() * smoothedDistance);
}

}  // namespace QIV
