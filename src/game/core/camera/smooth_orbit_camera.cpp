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
constexpr float runOut = 5;              // how fast turning slows down: a decay rate per second
constexpr float nearerPerNotch = 0.9f;   // distance factor for each notch of the wheel

/// Moves `value` smoothly to `to` in about `time` seconds, at any frame rate.
void Glide(float& value, float& speed, float to, float time, float seconds) {
  const float pull = 2 / std::max(time, 1e-4f);
  const float away = value - to;
  const float rest = std::exp(-pull * seconds);
  const float push = (speed + pull * away) * seconds;
  value = to + (away + push) * rest;
  speed = (speed - pull * push) * rest;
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
  swing = Vec2(0);
  SetSmoothedDistance(distance);
}

bool SmoothOrbitCamera::IsOnWorld(Vec2 pixel) {
  Engine::UIEvents::HitsAt(pixel, hits);
  return hits.empty() || hits[0].inWorld;
}

void SmoothOrbitCamera::TakeFingers() {
  const auto touches = Engine::Input::Touches();
  if (touches.empty()) {
    held = false;
  } else if (touches[0].phase == Touch::Phase::Began) {
    held = IsOnWorld(touches[0].position);
  }

  const float seconds = Engine::Frame::UnscaledDelta();
  if (usable && held && touches.size() == 1 && seconds > 0) {
    const Vec2 way = touches[0].movement * (degreesPerScreen / static_cast<float>(Engine::Screen::Width()));
    swing = Vec2(-way.y, way.x) / seconds;
  }
  if (!userZoom) return;
  if (held && touches.size() == 2) {
    const Vec2 now = touches[1].position - touches[0].position;
    const Vec2 before = now - touches[1].movement + touches[0].movement;
    if (glm::length(now) > 1) distance *= glm::length(before) / glm::length(now);
  }
  if (const float notches = Engine::Input::Wheel().y;
      notches != 0 && IsOnWorld(Engine::Input::MousePosition()))
    distance *= std::pow(nearerPerNotch, notches);
  distance = std::clamp(distance, minDistance, std::max(minDistance, maxDistance));
}

void SmoothOrbitCamera::Turn(Vec2 degrees) {
  if (degrees == Vec2(0)) return;
  Engine::Vec3 angles = Engine::ToEuler(rotation);
  if (angles.x > 180) angles.x -= 360;
  const float pitch =
      std::clamp(angles.x + degrees.x, std::min(leastPitch, angles.x), std::max(greatestPitch, angles.x));
  rotation = Engine::FromEuler({pitch, angles.y + degrees.y, 0});
}

void SmoothOrbitCamera::LateUpdate() {
  const float seconds = Engine::Frame::UnscaledDelta();
  TakeFingers();
  Turn(swing * seconds);
  swing *= std::exp(-runOut * seconds);
  if (usable && !held && !orbitingPaused) Turn({0, orbitSpeed * seconds});
  Glide(smoothedDistance, approach, distance, smoothTime, seconds);

  GetTransform().SetRotation(rotation);
  if (target)
    GetTransform().SetPosition(target->GetTransform().Position() -
                               GetTransform().Forward() * smoothedDistance);
}

}  // namespace QIV
