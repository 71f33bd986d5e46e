#include "engine/ui/volume.h"

#include <cmath>

#include "engine/base/state.h"

namespace Engine {

ENGINE_REGISTER(Volume);

namespace {

constexpr float infinitelyFar = 1e30f;
constexpr float noHit = infinitelyFar;

struct EnabledVolumes {
  std::vector<Volume*> list;
};

/// Returns where a ray enters a ball around the origin, as a multiple of `direction`.
float IntersectBall(Vec3 from, Vec3 direction, float radius) {
  // Solves |from + t * direction| = radius, a quadratic equation.
  const float a = glm::dot(direction, direction), halfB = glm::dot(from, direction);
  const float discriminant = halfB * halfB - a * (glm::dot(from, from) - radius * radius);
  return discriminant < 0 || a == 0 ? noHit : (-halfB - std::sqrt(discriminant)) / a;
}

/// Returns where a ray enters an upright capsule around the origin, as a multiple of `direction`. The capsule
/// is a cylinder from -halfHeight to halfHeight, with a ball at each end.
float IntersectCapsule(Vec3 from, Vec3 direction, float radius, float halfHeight) {
  const Vec3 horizontal(1, 0, 1), ballCentre(0, halfHeight, 0);
  const float enterCylinder = IntersectBall(from * horizontal, direction * horizontal, radius);
  if (enterCylinder != noHit && std::abs(from.y + direction.y * enterCylinder) <= halfHeight)
    return enterCylinder;
  return std::min(IntersectBall(from - ballCentre, direction, radius),
                  IntersectBall(from + ballCentre, direction, radius));
}

/// Returns where a ray enters a box around the origin, as a multiple of `direction`. The ray is inside while
/// it is between the two sides of each axis.
float IntersectBox(Vec3 from, Vec3 direction, Vec3 halfSize) {
  // Between these two points, the ray is inside on all axes checked so far.
  float enter = -infinitelyFar, leave = infinitelyFar;
  for (int axis = 0; axis < 3; ++axis) {
    if (direction[axis] == 0) {
      if (std::abs(from[axis]) > halfSize[axis]) return noHit;
      continue;
    }
    // Where the ray passes the two sides of this axis.
    const float a = (-halfSize[axis] - from[axis]) / direction[axis],
                b = (halfSize[axis] - from[axis]) / direction[axis];
    enter = std::max(enter, std::min(a, b));
    leave = std::min(leave, std::max(a, b));
  }
  return enter <= leave ? enter : noHit;
}

}  // namespace

const std::vector<Volume*>& Volume::All() { return State::Get<EnabledVolumes>().list; }
void Volume::Enabled() { State::Get<EnabledVolumes>().list.push_back(this); }
void Volume::Disabled() { std::erase(State::Get<EnabledVolumes>().list, this); }

std::optional<float> Volume::Hit(const Ray& ray) const {
  const Mat4& toWorld = GetTransform().ToWorld();
  if (glm::determinant(toWorld) == 0) return std::nullopt;  // scaled to nothing
  const Mat4 toLocal = glm::inverse(toWorld);
  const Vec3 from = Vec3(toLocal * Vec4(ray.from, 1)) - centre, direction(toLocal * Vec4(ray.direction, 0));
  const float distance = shape == Shape::Box ? IntersectBox(from, direction, sides / 2.f)
                                             : IntersectCapsule(from, direction, radius, HalfShaft());
  return distance >= 0 && distance != noHit ? std::optional(distance) : std::nullopt;
}

Vec3 Volume::NearestPoint(Vec3 point) const {
  const Transform& transform = GetTransform();
  if (glm::determinant(transform.ToWorld()) == 0) return Middle();  // scaled to nothing
  Vec3 local = transform.PointToLocal(point) - centre;
  if (shape == Shape::Box) {
    local = glm::clamp(local, -sides / 2.f, sides / 2.f);
  } else {
    // The nearest point of the line in the middle of the capsule, or the centre of the ball.
    const Vec3 core(0, std::clamp(local.y, -HalfShaft(), HalfShaft()), 0);
    const float distance = glm::distance(local, core);
    if (distance > radius) local = core + (local - core) * (radius / distance);
  }
  return transform.PointToWorld(local + centre);
}

// Starts with a point of `other`, finds the nearest point of this volume, then the point of `other` that is
// nearest to that one, and so on. Since the volumes are convex, these points converge to the closest pair.
bool Volume::Overlaps(const Volume& other) const {
  constexpr int maxRounds = 32;
  constexpr float touching = 1e-3f;  // at this distance, volumes overlap
  const Vec3 gapBetweenBounds = glm::abs(Middle() - other.Middle()) - HalfBounds() - other.HalfBounds();
  if (std::max({gapBetweenBounds.x, gapBetweenBounds.y, gapBetweenBounds.z}) > touching) return false;
  Vec3 otherPoint = other.Middle();
  for (int round = 0; round < maxRounds; ++round) {
    const Vec3 ownPoint = NearestPoint(otherPoint);
    otherPoint = other.NearestPoint(ownPoint);
    if (glm::distance(ownPoint, otherPoint) < touching) return true;
  }
  return false;
}

Vec3 Volume::HalfBounds() const {
  const Mat4& toWorld = GetTransform().ToWorld();
  const Vec3 x(toWorld[0]), y(toWorld[1]), z(toWorld[2]);  // the object's axes in the world
  if (shape == Shape::Box)
    return (glm::abs(x) * sides.x + glm::abs(y) * sides.y + glm::abs(z) * sides.z) / 2.f;
  return glm::sqrt(x * x + y * y + z * z) * radius + glm::abs(y) * HalfShaft();
}

}  // namespace Engine
