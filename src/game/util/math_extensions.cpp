#include "game/util/math_extensions.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/render/debug_lines.h"

namespace MathExtensions {

namespace {
float Signed(float value, bool negate) { return negate ? -value : value; }

void DebugRay(Vec2 from, Vec2 to, Engine::Colour colour) {
  Engine::DebugLine(Vec3(from, 0), Vec3(to, 0), colour, /*seconds=*/4);
}
}  // namespace

IntVector3 Round(Vec3 v) { return {std::lround(v.x), std::lround(v.y), std::lround(v.z)}; }

IntVector3 Rotated(IntVector3 v, Quat rotation) {
  const IntVector3 quarters = Round(Engine::ToEuler(rotation) / 90.f);
  if (quarters.x % 2) std::swap(v.y, v.z);
  if (quarters.y % 2) std::swap(v.x, v.z);
  if (quarters.z % 2) std::swap(v.x, v.y);
  return v;
}

Vec2 SwitchAxes(Vec2 v, bool negateX, bool negateY) { return {Signed(v.y, negateX), Signed(v.x, negateY)}; }
Vec3 SwitchAxesXY(Vec3 v, bool negateX, bool negateY) {
  return {Signed(v.y, negateX), Signed(v.x, negateY), v.z};
}
Vec3 SwitchAxesXZ(Vec3 v, bool negateX, bool negateZ) {
  return {Signed(v.z, negateX), v.y, Signed(v.x, negateZ)};
}
Vec3 SwitchAxesYZ(Vec3 v, bool negateY, bool negateZ) {
  return {v.x, Signed(v.z, negateY), Signed(v.y, negateZ)};
}

bool AlmostEquals(float target, float second, float floatDiff) {
  return std::fabs(target - second) < floatDiff;
}
bool AlmostEqualsXYZ(Vec3 target, Vec3 second, float floatDiff) {
  return AlmostEquals(target.x, second.x, floatDiff) && AlmostEquals(target.y, second.y, floatDiff) &&
         AlmostEquals(target.z, second.z, floatDiff);
}
bool AlmostEquals(Vec2 target, Vec2 second, float sqrMagnitudePrecision) {
  const Vec2 way = target - second;
  return glm::dot(way, way) < sqrMagnitudePrecision;
}
bool AlmostEquals(Vec3 target, Vec3 second, float sqrMagnitudePrecision) {
  const Vec3 way = target - second;
  return glm::dot(way, way) < sqrMagnitudePrecision;
}
bool AlmostEquals(Quat target, Quat second, float maxDegrees) {
  const Quat turn = glm::conjugate(target) * second;
  return glm::degrees(2 * std::atan2(glm::length(Vec3(turn.x, turn.y, turn.z)), std::fabs(turn.w))) <
         maxDegrees;
}

float Remap(float value, float from1, float to1, float from2, float to2) {
  return (value - from1) / (to1 - from1) * (to2 - from2) + from2;
}

int GetCircleLineIntersectionPoint(Vec2 pointA, Vec2 pointB, Vec2 centre, float radius, Vec2& point,
                                   Vec2& point2, bool debugRays) {
  point = point2 = {};
  const Vec2 way = pointB - pointA, toCentre = centre - pointA;
  const float square = glm::dot(way, way);
  const float middle = glm::dot(way, toCentre) / square;  // as a fraction of the way from A to B
  const float power = (glm::dot(toCentre, toCentre) - radius * radius) / square;
  const float discriminant = middle * middle - power;
  if (discriminant < 0) return 0;
  const float half = std::sqrt(discriminant);
  point = pointA + way * (middle - half);
  if (debugRays) {
    DebugRay(pointA, pointB, {1, 1, 1, 1});
    DebugRay(centre, point, {1, 0, 0, 1});
    DebugRay(point, pointB, {0, 0, 1, 1});
  }
  if (discriminant == 0) return 1;
  point2 = pointA + way * (middle + half);
  if (debugRays) {
    DebugRay(centre, point2, {1, 1, 0, 1});
    DebugRay(pointB, point2, {0, 1, 0, 1});
  }
  return 2;
}

}  // namespace MathExtensions
