#include "engine/ui/volume.h"

#include <cmath>

#include "engine/base/state.h"

namespace Engine {

ENGINE_REGISTER(Volume);

namespace {

constexpr float noHit = 1e30f;

struct EnabledVolumes {
  std::vector<Volume*> all;
};

/// Returns where a ray enters a ball around the origin, as a multiple of `direction`.
float EnterBall(Vec3 from, Vec3 direction, float radius) {
  const float a = glm::dot(direction, direction), b = glm::dot(from, direction);
  const float root = b * b - a * (glm::dot(from, from) - radius * radius);
  return root < 0 || a == 0 ? noHit : (-b - std::sqrt(root)) / a;
}

float EnterCapsule(Vec3 from, Vec3 direction, float radius, float shaft) {
  const Vec3 level(1, 0, 1), end(0, shaft, 0);
  const float side = EnterBall(from * level, direction * level, radius);
  if (side != noHit && std::abs(from.y + direction.y * side) <= shaft) return side;
  return std::min(EnterBall(from - end, direction, radius), EnterBall(from + end, direction, radius));
}

float EnterBox(Vec3 from, Vec3 direction, Vec3 half) {
  float enter = -noHit, leave = noHit;
  for (int axis = 0; axis < 3; ++axis) {
    if (direction[axis] == 0) {
      if (std::abs(from[axis]) > half[axis]) return noHit;
      continue;
    }
    const float a = (-half[axis] - from[axis]) / direction[axis],
                b = (half[axis] - from[axis]) / direction[axis];
    enter = std::max(enter, std::min(a, b));
    leave = std::min(leave, std::max(a, b));
  }
  return enter <= leave ? enter : noHit;
}

}  // namespace

const std::vector<Volume*>& Volume::All() { return State::Part<EnabledVolumes>().all; }
void Volume::Enabled() { State::Part<EnabledVolumes>().all.push_back(this); }
void Volume::Disabled() { std::erase(State::Part<EnabledVolumes>().all, this); }

std::optional<float> Volume::Hit(const Ray& ray) const {
  const Mat4& place = GetTransform().ToWorld();
  if (glm::determinant(place) == 0) return std::nullopt;
  const Mat4 toLocal = glm::inverse(place);
  const Vec3 from = Vec3(toLocal * Vec4(ray.from, 1)) - centre, direction(toLocal * Vec4(ray.direction, 0));
  const float distance = shape == Shape::Box ? EnterBox(from, direction, sides / 2.f)
                                             : EnterCapsule(from, direction, radius, Shaft());
  return distance >= 0 && distance != noHit ? std::optional(distance) : std::nullopt;
}

Vec3 Volume::Nearest(Vec3 point) const {
  const Transform& transform = GetTransform();
  if (glm::determinant(transform.ToWorld()) == 0) return Middle();
  Vec3 local = transform.PointToLocal(point) - centre;
  if (shape == Shape::Box) {
    local = glm::clamp(local, -sides / 2.f, sides / 2.f);
  } else {
    const Vec3 core(0, std::clamp(local.y, -Shaft(), Shaft()), 0);
    const float distance = glm::distance(local, core);
    if (distance > radius) local = core + (local - core) * (radius / distance);
  }
  return transform.PointToWorld(local + centre);
}

// Starts with a point of `other`, finds the nearest point of this volume, then the point of `other` that is
// nearest to that one, and so on. Since the volumes are convex, these points converge to the closest pair.
bool Volume::Overlaps(const Volume& other) const {
  constexpr int mostRounds = 32;
  constexpr float touching = 1e-3f;
  const Vec3 gap = glm::abs(Middle() - other.Middle()) - HalfBounds() - other.HalfBounds();
  if (std::max({gap.x, gap.y, gap.z}) > touching) return false;
  Vec3 theirs = other.Middle();
  for (int round = 0; round < mostRounds; ++round) {
    const Vec3 mine = Nearest(theirs);
    theirs = other.Nearest(mine);
    if (glm::distance(mine, theirs) < touching) return true;
  }
  return false;
}

Vec3 Volume::HalfBounds() const {
  const Mat4& place = GetTransform().ToWorld();
  const Vec3 x(place[0]), y(place[1]), z(place[2]);
  if (shape == Shape::Box)
    return (glm::abs(x) * sides.x + glm::abs(y) * sides.y + glm::abs(z) * sides.z) / 2.f;
  return glm::sqrt(x * x + y * y + z * z) * radius + glm::abs(y) * Shaft();
}

}  // namespace Engine
