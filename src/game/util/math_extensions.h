// Maths that GLM lacks.
#pragma once
#include "engine/base/math.h"

/// Cells of grids. Converting a float vector to these types truncates it towards zero.
using IntVector2 = glm::ivec2;
using IntVector3 = glm::ivec3;

namespace MathExtensions {

using Engine::Quat, Engine::Vec2, Engine::Vec3;

/// Rounds halves away from zero.
IntVector3 Round(Vec3 v);
/// Returns the size that a box of size `v` has after a rotation by quarter turns.
IntVector3 Rotated(IntVector3 v, Quat rotation);

/// Returns (y, x). With `negateX` this is (-y, x), a quarter turn to the left. With `negateY` it is (y, -x),
/// a quarter turn to the right.
Vec2 SwitchAxes(Vec2 v, bool negateX, bool negateY);
Vec3 SwitchAxesXY(Vec3 v, bool negateX, bool negateY);
Vec3 SwitchAxesXZ(Vec3 v, bool negateX, bool negateZ);
Vec3 SwitchAxesYZ(Vec3 v, bool negateY, bool negateZ);

// The limits are exclusive: values that differ by exactly the limit are not equal.
bool AlmostEquals(float target, float second, float floatDiff);
bool AlmostEqualsXYZ(Vec3 target, Vec3 second, float floatDiff);
bool AlmostEquals(Vec2 target, Vec2 second, float sqrMagnitudePrecision);
bool AlmostEquals(Vec3 target, Vec3 second, float sqrMagnitudePrecision);
bool AlmostEquals(Quat target, Quat second, float maxDegrees);

/// Maps a value from one range to another, without clamping.
float Remap(float value, float from1, float to1, float from2, float to2);

/// Returns in how many points, 0 to 2, the infinite line through A and B meets the circle. On the way from A
/// to B, `point` comes before `point2`. A and B must differ.
int GetCircleLineIntersectionPoint(Vec2 pointA, Vec2 pointB, Vec2 centre, float radius, Vec2& point,
                                   Vec2& point2, bool debugRays = false);

}  // namespace MathExtensions

/// Steps through pages that follow each other in a circle.
namespace IntegerExtension {
inline int TryDecrementOtherwiseCarousel(int number, int min, int max) {
  return number - 1 < min ? max : number - 1;
}
inline int TryIncrementOtherwiseCarousel(int number, int min, int max) {
  return number + 1 > max ? min : number + 1;
}
}  // namespace IntegerExtension
