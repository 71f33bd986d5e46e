// Directions of a square grid on the ground: forward is +z, right is +x, and a 2D vector is (right, forward).
#pragma once
#include <array>
#include <utility>
#include <vector>

#include "engine/base/math.h"
#include "engine/describe/names.h"

namespace Orientation {

using Engine::Vec2, Engine::Vec3;

/// The eight cells around a cell: row by row from front to back, and each row from left to right.
enum class Direction : int {
  Undefined = -1,
  ForwardLeft,
  Forward,
  ForwardRight,
  Left,
  Right,
  BackLeft,
  Back,
  BackRight
};
Engine::Enum<Direction::Undefined, Direction::BackRight> Names(Direction);
/// The straight directions, with the same numbers as in Direction.
enum class MoveDirection : int { Undefined = -1, Forward = 1, Left = 3, Right = 4, Back = 6 };
Engine::Enum<MoveDirection::Undefined, MoveDirection::Back> Names(MoveDirection);
/// Slash goes from back left to forward right.
enum class Axis : int { Undefined = -1, Horizontal, Vertical, Slash, BackSlash };
/// Degrees clockwise, seen from above.
enum class Rotation : int { none = 0, cw90Deg = 90, cw180Deg = 180, ccw90Deg = 270 };

inline constexpr std::array AllDirections{
    Direction::ForwardLeft, Direction::Forward,  Direction::ForwardRight, Direction::Left,
    Direction::Right,       Direction::BackLeft, Direction::Back,         Direction::BackRight};
inline constexpr std::array AllMoveDirections{MoveDirection::Forward, MoveDirection::Left,
                                              MoveDirection::Right, MoveDirection::Back};

// These functions return Undefined if there is no matching direction.
Direction ToDirection(MoveDirection direction);
MoveDirection ToMoveDirection(Direction direction);
/// Also true for Undefined.
bool IsDiagonal(Direction direction);
/// Returns the two straight parts of a diagonal. For a straight direction, logs a warning and returns none.
std::vector<MoveDirection> SplitDiagonalIntoMoveDirections(Direction direction);
/// Returns Left for Forward and Back, and Forward for all others.
MoveDirection ToSideDirection(MoveDirection direction);

/// Turns the direction clockwise, seen from above. Rotation::none is no turn, so the result is Undefined, not
/// the same direction.
Direction TurnAxis(Direction direction, Rotation rotation);
MoveDirection TurnAxis(MoveDirection direction, Rotation rotation);
Direction ToOppositeDirection(Direction direction);
MoveDirection ToOppositeDirection(MoveDirection direction);
/// Returns the rotation that turns Forward to this direction. Logs an error for Undefined.
Rotation AsRotationAwayFromForward(MoveDirection direction);
/// Returns the direction that Forward has after the rotation.
MoveDirection RotationToMoveDirection(Rotation rotation);
/// Makes a quarter turn: clockwise for 1, anticlockwise for -1. For other numbers, the result may wrongly be
/// Forward.
MoveDirection RotateToMoveDirection(MoveDirection direction, int rotationDirection);

/// Returns the direction's axis. The bool is true for Forward and for all directions to the right.
std::pair<Axis, bool> ToAxis(Direction direction);
Direction ToDirection(Axis axis, bool positive);
MoveDirection ToMoveDirection(Axis axis, bool positive);

Vec3 ToVector3(Direction direction);
Axis ConvertVector2ToStraightAxis(Vec2 vector);
/// `avoidanceFactor` says how strongly to avoid the axis, from 0 (not at all) to 1.
Axis ConvertVector2ToStraightAxis(Vec2 vector, Axis avoidThisAxis, float avoidanceFactor);
MoveDirection ToMoveDirection(Vec2 vector);
MoveDirection ToMoveDirection(Vec3 vector);
/// Returns the straight direction nearest to the vector. If that is the direction to avoid, its axis counts
/// less, as in ConvertVector2ToStraightAxis.
MoveDirection ToMoveDirection(Vec2 vector, MoveDirection avoidThisDirection, float avoidanceFactor);
/// Returns Horizontal or Vertical if one component is more than `diagonalFactor` times the other, and
/// otherwise a diagonal axis.
Axis ConvertVector2ToAxis(Vec2 vector, float diagonalFactor);
/// Always returns a diagonal axis, even if the vector is horizontal or vertical.
Axis ConvertVector2ToDiagonalToAxis(Vec2 vector);
Direction ConvertVector2ToDirection(Vec2 vector);

}  // namespace Orientation
