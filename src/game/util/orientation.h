// Directions of a square grid on the ground: forward is +z, right is +x, and a 2D vector is (right, forward).
#pragma once
#include <array>
#include <utility>
#include <vector>

#include "engine/base/math.h"
#include "engine/describe/names.h"

namespace Orientation {

using Engine::Vec2, Engine::Vec3;

/// The cells around one, row by row from the forward left.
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
/// The straight ones, with the same numbers.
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

// What has no answer gives Undefined.
Direction ToDirection(MoveDirection direction);
MoveDirection ToMoveDirection(Direction direction);
/// Also true for Undefined.
bool IsDiagonal(Direction direction);
/// Its two straight parts; none, with a warning, for a straight one.
std::vector<MoveDirection> SplitDiagonalIntoMoveDirections(Direction direction);
MoveDirection ToSideDirection(MoveDirection direction);

/// Turning by none gives Undefined.
Direction TurnAxis(Direction direction, Rotation rotation);
MoveDirection TurnAxis(MoveDirection direction, Rotation rotation);
Direction ToOppositeDirection(Direction direction);
MoveDirection ToOppositeDirection(MoveDirection direction);
Rotation AsRotationAwayFromForward(MoveDirection direction);
MoveDirection RotationToMoveDirection(Rotation rotation);
/// By so many quarter turns clockwise, which must end between one to the left of forward and a full turn.
MoveDirection RotateToMoveDirection(MoveDirection direction, int rotationDirection);

/// The axis, and whether the direction is its positive end: the right one, of the vertical axis the forward
/// one.
std::pair<Axis, bool> ToAxis(Direction direction);
Direction ToDirection(Axis axis, bool positive);
MoveDirection ToMoveDirection(Axis axis, bool positive);

Vec3 ToVector3(Direction direction);
Axis ConvertVector2ToStraightAxis(Vec2 vector);
/// The axis to avoid counts less, by a factor from 0 to 1.
Axis ConvertVector2ToStraightAxis(Vec2 vector, Axis avoidThisAxis, float avoidanceFactor);
MoveDirection ToMoveDirection(Vec2 vector);
MoveDirection ToMoveDirection(Vec3 vector);
MoveDirection ToMoveDirection(Vec2 vector, MoveDirection avoidThisDirection, float avoidanceFactor);
/// Straight when one component is more than so many times the other.
Axis ConvertVector2ToAxis(Vec2 vector, float diagonalFactor);
/// Slash or backslash, however flat or steep the vector is.
Axis ConvertVector2ToDiagonalToAxis(Vec2 vector);
Direction ConvertVector2ToDirection(Vec2 vector);

}  // namespace Orientation
