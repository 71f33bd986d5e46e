// Maths that GLM lacks.
#pragma once
#include "engine/base/math.h"

/// Cells of grids. Made from float vectors they are cut towards zero.
using IntVector2 = glm::ivec2;
using IntVector3 = glm::ivec3;

namespace MathExtensions {

using Engine::Quat, Engine::Vec2, Engine::Vec3;

/// Halves go away from zero.
IntVector3 Round(Vec3 v);
/// Swaps components as whole quarter turns about x, y and z do, without their signs.
IntVector3 Rotated(IntVector3 v, Quat rotation);

/// (y, x) with the signs asked for: negating x is a quarter turn to the left, negating y one to the right.
Vec2 SwitchAxes(Vec2 v, bool negateX, bool negateY);
Vec3 SwitchAxesXY(Vec3 v, bool negateX, bool negateY);
Vec3 SwitchAxesXZ(Vec3 v, bool negateX, bool negateZ);
Vec3 SwitchAxesYZ(Vec3 v, bool negateY, bool negateZ);

// All of them are strict: a difference of exactly that much is too much.
bool AlmostEquals(float target, float second, float floatDiff);
bool AlmostEqualsXYZ(Vec3 target, Vec3 second, float floatDiff);
bool AlmostEquals(Vec2 target, Vec2 second, float sqrMagnitudePrecision);
bool AlmostEquals(Vec3 target, Vec3 second, float sqrMagnitudePrecision);
bool AlmostEquals(Quat target, Quat second, float maxDegrees);

/// From one range to another; goes on outside.
float Remap(float value, float from1, float to1, float from2, float to2);

/// Where the endless line through two different points meets a circle: 0, 1 or 2 points. The first is the one
/// nearer to where the line comes from. `debugRays` draws them for a few seconds.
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
