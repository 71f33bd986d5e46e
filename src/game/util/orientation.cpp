/*
 * Converts between directions on a grid, axes, quarter turns and vectors. Turning works on cell
 * offsets: a direction becomes steps to the right and forward, these are swapped or negated, and
 * the result becomes a direction again. Vectors take another path: their larger component, or
 * their signs for diagonals, selects an axis, and a sign then selects one of its two ends in a
 * shared constant table. The variants for MoveDirection, which has only straight directions,
 * mostly delegate to those for Direction and turn diagonals into Undefined.
 */
#include "game/util/orientation.h"

#include <cmath>

#include "engine/base/log.h"

namespace Orientation {

namespace {

/// The way from a cell to its neighbour, in cells.
struct Offset {
  int right, forward;
};
// A direction's number counts the cells around a centre cell, row by row from the front left. Both functions
// convert between this number and the cell's index in the square of 3 x 3 cells, where the centre is index 4.
Offset ToOffset(Direction direction) {
  // The centre has no number of its own, so numbers from 4 up move one cell on. Right is number 4
  // and cell 5, which gives 1 to the right and 0 forward. Undefined has no offset, so callers must
  // handle it first.
  const int number = static_cast<int>(direction);
  const int cell = number < 4 ? number : number + 1;
  return {cell % 3 - 1, 1 - cell / 3};
}
Direction FromOffset(Offset offset) {
  // Reverses ToOffset. The offset must not be (0, 0), because the centre cell would come out as
  // number 3, which is Left.
  const int cell = (1 - offset.forward) * 3 + offset.right + 1;
  return static_cast<Direction>(cell < 4 ? cell : cell - 1);
}

/// The ends of each Axis, the positive one first.
constexpr std::pair<Direction, Direction> axes[] = {{Direction::Right, Direction::Left},
                                                    {Direction::Forward, Direction::Back},
                                                    {Direction::ForwardRight, Direction::BackLeft},
                                                    {Direction::BackRight, Direction::ForwardLeft}};

/// Returns the end of a straight axis that the vector points to.
MoveDirection DirectionAlongAxis(Axis axis, Vec2 vector) {
  // Zero counts as positive, so a zero vector points Right or Forward.
  return ToMoveDirection(axis, (axis == Axis::Horizontal ? vector.x : vector.y) >= 0);
}

}  // namespace

// The casts here and in ToMoveDirection rely on both enums giving a straight direction the same
// number.
Direction ToDirection(MoveDirection direction) { return static_cast<Direction>(direction); }
MoveDirection ToMoveDirection(Direction direction) {
  return IsDiagonal(direction) ? MoveDirection::Undefined : static_cast<MoveDirection>(direction);
}
bool IsDiagonal(Direction direction) {
  // Undefined passes this test as well. ToMoveDirection relies on that to map it to
  // MoveDirection::Undefined.
  return direction != Direction::Forward && direction != Direction::Left && direction != Direction::Right &&
         direction != Direction::Back;
}

std::vector<MoveDirection> SplitDiagonalIntoMoveDirections(Direction direction) {
  switch (direction) {
    case Direction::ForwardRight: return {MoveDirection::Right, MoveDirection::Forward};
    case Direction::ForwardLeft: return {MoveDirection::Forward, MoveDirection::Left};
    case Direction::BackLeft: return {MoveDirection::Left, MoveDirection::Back};
    case Direction::BackRight: return {MoveDirection::Right, MoveDirection::Back};
    default: break;
  }
  Engine::Log::Warning("Tried to split " + std::string(Engine::NamesOf<Direction>::Name(direction)) +
                       " which is not a diagonal direction!");
  // Straight directions and Undefined end here, so callers must be ready for an empty list.
  return {};
}

MoveDirection ToSideDirection(MoveDirection direction) {
  // The result is perpendicular to the given direction: Left for Forward and Back, Forward for
  // Left and Right. Undefined also gives Forward.
  const bool isForwardOrBack = direction == MoveDirection::Forward || direction == MoveDirection::Back;
  return isForwardOrBack ? MoveDirection::Left : MoveDirection::Forward;
}

Direction TurnAxis(Direction direction, Rotation rotation) {
  if (direction == Direction::Undefined) return direction;
  const auto [right, forward] = ToOffset(direction);
  switch (rotation) {
    // Clockwise, ForwardRight at (1, 1) becomes (1, -1), which is cell 8 and so number 7,
    // BackRight.
    case Rotation::cw90Deg: return FromOffset({forward, -right});
    case Rotation::cw180Deg: return FromOffset({-right, -forward});
    case Rotation::ccw90Deg: return FromOffset({-forward, right});
    default: return Direction::Undefined;  // not a turn
  }
}
MoveDirection TurnAxis(MoveDirection direction, Rotation rotation) {
  return ToMoveDirection(TurnAxis(ToDirection(direction), rotation));
}
Direction ToOppositeDirection(Direction direction) { return TurnAxis(direction, Rotation::cw180Deg); }
MoveDirection ToOppositeDirection(MoveDirection direction) { return TurnAxis(direction, Rotation::cw180Deg); }

Rotation AsRotationAwayFromForward(MoveDirection direction) {
  switch (direction) {
    case MoveDirection::Forward: return Rotation::none;
    case MoveDirection::Right: return Rotation::cw90Deg;
    case MoveDirection::Back: return Rotation::cw180Deg;
    case MoveDirection::Left: return Rotation::ccw90Deg;
    default: break;
  }
  Engine::Log::Error("AsRotationAwayFromForward() was called with an invalid MoveDirection " +
                     std::string(Engine::NamesOf<MoveDirection>::Name(direction)));
  return Rotation::none;
}
MoveDirection RotationToMoveDirection(Rotation rotation) {
  const MoveDirection turned = TurnAxis(MoveDirection::Forward, rotation);
  // TurnAxis answers Undefined for Rotation::none, since that is not a turn. Here it means that
  // the direction stays Forward.
  return turned == MoveDirection::Undefined ? MoveDirection::Forward : turned;
}
// Each step of rotationDirection is a quarter turn, clockwise if positive. Right with 1 gives 90 +
// 90 = 180, so Back; Forward with -1 gives -90, so Left. Meant for single steps, because totals
// that the switch doesn't list come out as Forward. An Undefined direction is logged as an error
// and then treated as Forward.
MoveDirection RotateToMoveDirection(MoveDirection direction, int rotationDirection) {
  // The enumerators of Rotation have their degrees as values.
  const int degreesFromForward =
      static_cast<int>(AsRotationAwayFromForward(direction)) + 90 * rotationDirection;
  switch (degreesFromForward) {
    case 90: return MoveDirection::Right;
    case 180: return MoveDirection::Back;
    case 270:
    case -90: return MoveDirection::Left;
    default: return MoveDirection::Forward;  // 0 or 360
  }
}

std::pair<Axis, bool> ToAxis(Direction direction) {
  for (int i = 0; i < 4; ++i) {
    // The position in the table doubles as the number of the Axis, so the table and the enum must
    // keep the same order. ToDirection indexes the table in the same way.
    if (axes[i].first == direction) return {static_cast<Axis>(i), true};
    if (axes[i].second == direction) return {static_cast<Axis>(i), false};
  }
  return {Axis::Undefined, false};
}
Direction ToDirection(Axis axis, bool positive) {
  if (axis == Axis::Undefined) return Direction::Undefined;
  const auto& ends = axes[static_cast<int>(axis)];
  return positive ? ends.first : ends.second;
}
MoveDirection ToMoveDirection(Axis axis, bool positive) {
  return ToMoveDirection(ToDirection(axis, positive));
}

Vec3 ToVector3(Direction direction) {
  if (direction == Direction::Undefined) return {};
  const auto [right, forward] = ToOffset(direction);
  // Diagonals have the length of the square root of 2, so the division gives them unit length too:
  // ForwardRight becomes about (0.71, 0, 0.71). Undefined has already returned as a zero vector.
  const float length = std::sqrt(static_cast<float>(right * right + forward * forward));
  return Vec3(right, 0, forward) / length;
}

Axis ConvertVector2ToStraightAxis(Vec2 vector) {
  // A tie goes to Vertical, and so does a zero vector.
  return std::fabs(vector.x) > std::fabs(vector.y) ? Axis::Horizontal : Axis::Vertical;
}
Axis ConvertVector2ToStraightAxis(Vec2 vector, Axis avoidThisAxis, float avoidanceFactor) {
  // Factor 0 changes nothing, and factor 1 removes the component of the avoided axis entirely.
  // With (3, 2), Horizontal avoided and a factor of 0.5, x shrinks to 1.5 and Vertical wins. The
  // vector is a copy, so the caller keeps its original components.
  const float weight = 1 - std::clamp(avoidanceFactor, 0.f, 1.f);
  if (avoidThisAxis == Axis::Horizontal) vector.x *= weight;
  if (avoidThisAxis == Axis::Vertical) vector.y *= weight;
  return ConvertVector2ToStraightAxis(vector);
}
MoveDirection ToMoveDirection(Vec2 vector) {
  return DirectionAlongAxis(ConvertVector2ToStraightAxis(vector), vector);
}
MoveDirection ToMoveDirection(Vec3 vector) { return ToMoveDirection(Vec2(vector.x, vector.z)); }
MoveDirection ToMoveDirection(Vec2 vector, MoveDirection avoidThisDirection, float avoidanceFactor) {
  const MoveDirection nearest = ToMoveDirection(vector);
  if (nearest != avoidThisDirection) return nearest;
  const Axis axisToAvoid = ToAxis(ToDirection(nearest)).first;
  // The avoided direction is only made less likely: with a factor of 0.5 and Right avoided, (3, 2)
  // gives Forward but (3, 1) still gives Right. The sign comes from the unweighted vector, so it
  // survives even a weight of 0.
  return DirectionAlongAxis(ConvertVector2ToStraightAxis(vector, axisToAvoid, avoidanceFactor), vector);
}

Axis ConvertVector2ToAxis(Vec2 vector, float diagonalFactor) {
  const float x = std::fabs(vector.x), y = std::fabs(vector.y);
  // An axis is straight if its component is more than diagonalFactor times the other. With a
  // factor of 2, (3, 1) is Horizontal, while (3, 2) is diagonal because 3 is not above 4.
  if (x > y && x > y * diagonalFactor) return Axis::Horizontal;
  if (x <= y && x * diagonalFactor < y) return Axis::Vertical;
  return ConvertVector2ToDiagonalToAxis(vector);
}
Axis ConvertVector2ToDiagonalToAxis(Vec2 vector) {
  // A component of 0 matches neither sign, so such a vector falls to BackSlash.
  const bool haveSameSign = (vector.x > 0 && vector.y > 0) || (vector.x < 0 && vector.y < 0);
  return haveSameSign ? Axis::Slash : Axis::BackSlash;
}
Direction ConvertVector2ToDirection(Vec2 vector) {
  const Axis axis = ConvertVector2ToAxis(vector, /*diagonalFactor=*/2);
  if (axis == Axis::Vertical) return ToDirection(axis, vector.y >= 0);
  // The positive end of BackSlash is BackRight, so a vector to the right or to the back selects
  // it: (3, -2) gives BackRight and (-3, 2) gives ForwardLeft. For Horizontal and Slash, the
  // positive end is the one on the right, so the sign of x is enough.
  if (axis == Axis::BackSlash) return ToDirection(axis, vector.x >= 0 || vector.y < 0);
  return ToDirection(axis, vector.x >= 0);
}

}  // namespace Orientation
