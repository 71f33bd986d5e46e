#include "game/gameplay/contracts/hex_orientation.h"

#include <cmath>

namespace QIV::Gameplay::HexOrientation {

float LowerAngleBoundary(Direction d) {
  if (d == Direction::Undefined) return -360;
  return static_cast<float>((static_cast<int>(d) * 60 + 240) % 360);
}

float UpperAngleBoundary(Direction d) {
  return d == Direction::Undefined ? -360 : LowerAngleBoundary(TurnedClockwise(d, 1));
}

Engine::Vec2 ToVector2(Direction d) {
  // This vector rises at 58 degrees. The centre of the neighbour is at 60 degrees, which is close enough.
  constexpr Engine::Vec2 upRight{0.525731087f, 0.850650847f};
  switch (d) {
    case Direction::Left: return {-1, 0};
    case Direction::UpLeft: return {-upRight.x, upRight.y};
    case Direction::UpRight: return upRight;
    case Direction::Right: return {1, 0};
    case Direction::DownRight: return {upRight.x, -upRight.y};
    case Direction::DownLeft: return -upRight;
    case Direction::Undefined: break;
  }
  return {0, 0};
}

namespace {
/// Returns the direction whose sector of 60 degrees contains the angle.
Direction DirectionAt(float angle) {
  // UpRight, which has the number 2, is the first sector clockwise from 0 degrees.
  return WrapDirection(static_cast<int>(angle / 60) + 2);
}

/// Whether the angle is just inside or just outside the direction's sector.
bool IsNearBoundaryOf(Direction d, float angle) {
  constexpr float threshold = AngleThresholdWherePreferedIsFavored;
  // All angles are shifted by the threshold, so that those near the boundary at 0 don't wrap around.
  const float shiftedAngle = std::fmod(angle + threshold, 360.f);
  const float lowerBoundary = std::fmod(LowerAngleBoundary(d) + threshold, 360.f);
  const float upperBoundary = std::fmod(UpperAngleBoundary(d) + threshold, 360.f);
  return std::fabs(shiftedAngle - lowerBoundary) < threshold ||
         std::fabs(shiftedAngle - upperBoundary) < threshold;
}
}  // namespace

Direction ToDirection(Engine::Vec2 v, Engine::Vec2 up, Direction preferred, Direction toAvoid) {
  constexpr float toDegrees = 57.29578f;
  // Clockwise from `up` to `v`, in degrees.
  float angle = (std::atan2(v.x, v.y) - std::atan2(up.x, up.y)) * toDegrees;
  while (angle < 0) angle += 360;
  const Direction direction = DirectionAt(angle);
  // An angle just outside the sector of `preferred` still counts as this direction.
  const bool mayPrefer = preferred != Direction::Undefined && preferred != toAvoid;
  if (mayPrefer && IsNearBoundaryOf(preferred, angle)) return preferred;
  return direction == toAvoid ? TurnedClockwise(direction, -1) : direction;
}

}  // namespace QIV::Gameplay::HexOrientation
