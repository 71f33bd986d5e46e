/*
 * Offers stateless helpers that round, swap, compare and remap values, and intersects a line with
 * a circle. The scalar AlmostEquals measures a plain difference, while the overloads for vectors
 * compare squared lengths, so their limit is a squared distance. Besides filling its output
 * points, the circle function can draw debug lines.
 */
#include "game/util/math_extensions.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/render/debug_lines.h"

namespace MathExtensions {

namespace {
float NegateIf(float value, bool negate) { return negate ? -value : value; }

void DebugRay(Vec2 from, Vec2 to, Engine::Colour colour) {
  Engine::DebugLine(Vec3(from, 0), Vec3(to, 0), colour, /*seconds=*/4);
}
}  // namespace

IntVector3 Round(Vec3 v) { return {std::lround(v.x), std::lround(v.y), std::lround(v.z)}; }

IntVector3 Rotated(IntVector3 v, Quat rotation) {
  // Rounding absorbs small errors in the angles, so 89.9 degrees still count as one quarter turn.
  // A turn of -90 degrees gives -1, and -1 % 2 is -1, which counts as odd too.
  const IntVector3 quarterTurns = Round(Engine::ToEuler(rotation) / 90.f);
  // An odd number of quarter turns around an axis swaps the sizes along the two others.
  if (quarterTurns.x % 2) std::swap(v.y, v.z);
  // The order of the swaps matters once two axes have odd turns: with x and y odd, (1, 2, 3)
  // becomes (1, 3, 2) and then (2, 3, 1).
  if (quarterTurns.y % 2) std::swap(v.x, v.z);
  if (quarterTurns.z % 2) std::swap(v.x, v.y);
  return v;
}

Vec2 SwitchAxes(Vec2 v, bool negateX, bool negateY) {
  return {NegateIf(v.y, negateX), NegateIf(v.x, negateY)};
}
Vec3 SwitchAxesXY(Vec3 v, bool negateX, bool negateY) {
  return {NegateIf(v.y, negateX), NegateIf(v.x, negateY), v.z};
}
Vec3 SwitchAxesXZ(Vec3 v, bool negateX, bool negateZ) {
  return {NegateIf(v.z, negateX), v.y, NegateIf(v.x, negateZ)};
}
Vec3 SwitchAxesYZ(Vec3 v, bool negateY, bool negateZ) {
  return {v.x, NegateIf(v.z, negateY), NegateIf(v.y, negateZ)};
}

bool AlmostEquals(float target, float second, float floatDiff) {
  return std::fabs(target - second) < floatDiff;
}
bool AlmostEqualsXYZ(Vec3 target, Vec3 second, float floatDiff) {
  return AlmostEquals(target.x, second.x, floatDiff) && AlmostEquals(target.y, second.y, floatDiff) &&
         AlmostEquals(target.z, second.z, floatDiff);
}
// A limit of 0.01 accepts vectors less than 0.1 apart.
bool AlmostEquals(Vec2 target, Vec2 second, float sqrMagnitudePrecision) {
  const Vec2 difference = target - second;
  return glm::dot(difference, difference) < sqrMagnitudePrecision;
}
bool AlmostEquals(Vec3 target, Vec3 second, float sqrMagnitudePrecision) {
  const Vec3 difference = target - second;
  return glm::dot(difference, difference) < sqrMagnitudePrecision;
}
bool AlmostEquals(Quat target, Quat second, float maxDegrees) {
  // The rotation that leads from target to second. A quaternion and its negative describe the same
  // rotation, so the absolute value of w keeps the angle between 0 and 180 degrees.
  const Quat turn = glm::conjugate(target) * second;
  return glm::degrees(2 * std::atan2(glm::length(Vec3(turn.x, turn.y, turn.z)), std::fabs(turn.w))) <
         maxDegrees;
}

float Remap(float value, float from1, float to1, float from2, float to2) {
  // from1 and to1 must differ, as their difference is the divisor. Remap(5, 0, 10, 100, 200) gives
  // 150.
  return (value - from1) / (to1 - from1) * (to2 - from2) + from2;
}

int GetCircleLineIntersectionPoint(Vec2 pointA, Vec2 pointB, Vec2 centre, float radius, Vec2& point,
                                   Vec2& point2, bool debugRays) {
  point = point2 = {};
  // Solves the quadratic equation for the fractions of the way from A to B at which the line meets the
  // circle.
  const Vec2 wayToB = pointB - pointA, wayToCentre = centre - pointA;
  const float squaredLength = glm::dot(wayToB, wayToB);
  // With A (-2, 0), B (2, 0) and a circle of radius 1 around (0, 0), middle is 8 / 16 = 0.5, the
  // product 3 / 16 and the discriminant 0.0625. Half the chord is then 0.25 of the way, which puts
  // the points at (-1, 0) and (1, 0).
  const float middle = glm::dot(wayToB, wayToCentre) / squaredLength;  // the point nearest to the centre
  const float productOfSolutions = (glm::dot(wayToCentre, wayToCentre) - radius * radius) / squaredLength;
  const float discriminant = middle * middle - productOfSolutions;
  if (discriminant < 0) return 0;
  const float halfChord = std::sqrt(discriminant);
  point = pointA + wayToB * (middle - halfChord);
  if (debugRays) {
    DebugRay(pointA, pointB, {1, 1, 1, 1});
    DebugRay(centre, point, {1, 0, 0, 1});
    DebugRay(point, pointB, {0, 0, 1, 1});
  }
  // The line only touches the circle, so point2 keeps the (0, 0) set at the start.
  if (discriminant == 0) return 1;
  point2 = pointA + wayToB * (middle + halfChord);
  if (debugRays) {
    DebugRay(centre, point2, {1, 1, 0, 1});
    DebugRay(pointB, point2, {0, 1, 0, 1});
  }
  return 2;
}

}  // namespace MathExtensions
