// The six directions of a hexagon that stands on its tip.
#pragma once
#include <array>

#include "engine/base/math.h"
#include "engine/describe/names.h"

namespace QIV::Gameplay::HexOrientation {

enum class Direction : std::int32_t {
  Undefined = -1,
  Left = 0,
  UpLeft = 1,
  UpRight = 2,
  Right = 3,
  DownRight = 4,
  DownLeft = 5
};
Engine::Enum<Direction::Undefined, Direction::DownLeft> Names(Direction);

/// Clockwise. Every loop over all neighbours uses this order.
inline constexpr std::array AllDirections{Direction::Left,  Direction::UpLeft,    Direction::UpRight,
                                          Direction::Right, Direction::DownRight, Direction::DownLeft};
/// In ToDirection, the sector of `preferred` is wider by this many degrees on each side.
inline constexpr float AngleThresholdWherePreferedIsFavored = 10;

constexpr Direction WrapDirection(int index) {
  return AllDirections[static_cast<std::size_t>(((index % 6) + 6) % 6)];
}
constexpr Direction TurnedClockwise(Direction d, int steps) {
  return WrapDirection(static_cast<int>(d) + steps);
}
constexpr Direction Invert(Direction d) { return TurnedClockwise(d, 3); }

/// In degrees clockwise from up. The sector of a direction spans 60 degrees.
float LowerAngleBoundary(Direction d);
float UpperAngleBoundary(Direction d);
/// Returns a unit vector; zero for Undefined.
Engine::Vec2 ToVector2(Direction d);

/// Returns the direction whose sector of 60 degrees contains the vector, or `preferred` if the vector is
/// close to that sector. `up` is the upper tip of the hexagon. If the result would be `toAvoid`, returns the
/// next direction anticlockwise.
Direction ToDirection(Engine::Vec2 vector, Engine::Vec2 up = {0, 1},
                      Direction preferred = Direction::Undefined, Direction toAvoid = Direction::Undefined);

}  // namespace QIV::Gameplay::HexOrientation
