#include "game/util/orientation.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace Orientation {
namespace {

using enum Direction;

TEST(Orientation, TurnsAllDirectionsAndConvertsThemToAxesAndVectors) {
  // Clockwise, so a quarter turn is two steps, and half a turn is four.
  constexpr Direction ring[] = {Forward, ForwardRight, Right, BackRight, Back, BackLeft, Left, ForwardLeft};
  for (int i = 0; i < 8; ++i) {
    EXPECT_EQ(TurnAxis(ring[i], Rotation::cw90Deg), ring[(i + 2) % 8]);
    EXPECT_EQ(ToOppositeDirection(ring[i]), ring[(i + 4) % 8]);
    EXPECT_EQ(TurnAxis(ring[i], Rotation::ccw90Deg), ring[(i + 6) % 8]);
    EXPECT_EQ(TurnAxis(ring[i], Rotation::none), Undefined) << "there is no result without a rotation";

    const auto [axis, positive] = ToAxis(ring[i]);
    EXPECT_EQ(ToDirection(axis, positive), ring[i]);
    const auto vector = ToVector3(ring[i]);
    EXPECT_EQ(ConvertVector2ToDirection({vector.x, vector.z}), ring[i]);
    EXPECT_EQ(IsDiagonal(ring[i]), i % 2 == 1);
  }
  EXPECT_EQ(TurnAxis(MoveDirection::Left, Rotation::cw90Deg), MoveDirection::Forward);
  constexpr int clockwise = 1, anticlockwise = -1;
  EXPECT_EQ(RotateToMoveDirection(MoveDirection::Left, clockwise), MoveDirection::Forward);
  EXPECT_EQ(RotateToMoveDirection(MoveDirection::Forward, anticlockwise), MoveDirection::Left);
  EXPECT_EQ(RotationToMoveDirection(Rotation::ccw90Deg), MoveDirection::Left);
  EXPECT_EQ(RotationToMoveDirection(static_cast<Rotation>(45)), MoveDirection::Forward)
      << "a rotation that is no quarter turn must change nothing";
  EXPECT_THAT(SplitDiagonalIntoMoveDirections(BackRight),
              testing::ElementsAre(MoveDirection::Right, MoveDirection::Back));
}

TEST(Orientation, FindsTheDirectionNearestToAVector) {
  struct {
    Vec2 vector;  // right, forward
    Axis axis;
    Direction direction;  // one of eight
    MoveDirection move;   // one of four
  } cases[] = {{{3, 3}, Axis::Slash, ForwardRight, MoveDirection::Forward},
               {{3, 1}, Axis::Horizontal, Right, MoveDirection::Right},
               {{2, 1}, Axis::Slash, ForwardRight, MoveDirection::Right},
               {{-1, 2}, Axis::BackSlash, ForwardLeft, MoveDirection::Forward},
               {{0, 0}, Axis::BackSlash, BackRight, MoveDirection::Forward},
               {{0, -5}, Axis::Vertical, Back, MoveDirection::Back}};
  for (auto& c : cases) {
    // The axis is diagonal unless one component is more than twice the other.
    EXPECT_EQ(ConvertVector2ToAxis(c.vector, /*diagonalFactor=*/2), c.axis);
    EXPECT_EQ(ConvertVector2ToDirection(c.vector), c.direction);
    EXPECT_EQ(ToMoveDirection(c.vector), c.move);
  }
  // When a direction is to be avoided, the length along its axis counts only half: 1.5 instead of 3.
  constexpr Vec2 mostlyRight{3, 2};
  EXPECT_EQ(
      ToMoveDirection(mostlyRight, /*avoidThisDirection=*/MoveDirection::Right, /*avoidanceFactor=*/0.5f),
      MoveDirection::Forward);
  EXPECT_EQ(ToMoveDirection(mostlyRight, /*avoidThisDirection=*/MoveDirection::Left, 0.5f),
            MoveDirection::Right);
}

}  // namespace
}  // namespace Orientation
