/*
 * Checks the conversions between directions, axes, vectors and quarter turns. The first test walks
 * once around the eight directions and compares each result with a neighbour in that ring. The
 * later tests go from vectors to directions, where two rules apply: one keeps diagonals, and the
 * other has to pick one of four move directions. Their tables hold the borderline cases, and zero
 * vectors and avoided directions follow separately.
 */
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
    // Two steps further in the ring, so Forward at 0 becomes Right at 2.
    EXPECT_EQ(TurnAxis(ring[i], Rotation::cw90Deg), ring[(i + 2) % 8]);
    EXPECT_EQ(ToOppositeDirection(ring[i]), ring[(i + 4) % 8]);
    // Six steps forward are two steps back, without a negative index: Forward at 0 becomes Left at
    // 6.
    EXPECT_EQ(TurnAxis(ring[i], Rotation::ccw90Deg), ring[(i + 6) % 8]);
    EXPECT_EQ(TurnAxis(ring[i], Rotation::none), Undefined) << "there is no result without a rotation";

    const auto [axis, positive] = ToAxis(ring[i]);
    EXPECT_EQ(ToDirection(axis, positive), ring[i]);
    const auto vector = ToVector3(ring[i]);
    EXPECT_EQ(ConvertVector2ToDirection({vector.x, vector.z}), ring[i]);
    // The diagonals have the odd places in the ring.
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

TEST(Orientation, ADirectionIsDiagonalUnlessOneComponentIsMoreThanTwiceTheOther) {
  const struct {
    Vec2 vector;  // right, forward
    Axis axis;
    Direction direction;
  } cases[] = {{{3, 3}, Axis::Slash, ForwardRight},
               {{2, 1}, Axis::Slash, ForwardRight},
               {{3, 1}, Axis::Horizontal, Right},
               {{-1, 2}, Axis::BackSlash, ForwardLeft},
               {{0, -5}, Axis::Vertical, Back}};
  // For {2, 1} the longer part is exactly twice the shorter, not more, so it is still diagonal,
  // while in {3, 1} the 3 exceeds 2 and wins. ConvertVector2ToDirection gets no factor here but
  // must agree with the factor 2.
  for (auto& c : cases) {
    EXPECT_EQ(ConvertVector2ToAxis(c.vector, /*diagonalFactor=*/2), c.axis);
    EXPECT_EQ(ConvertVector2ToDirection(c.vector), c.direction);
  }
}

TEST(Orientation, AMoveDirectionFollowsTheLongerComponent) {
  const struct {
    Vec2 vector;  // right, forward
    MoveDirection direction;
  } cases[] = {{{3, 1}, MoveDirection::Right},
               {{2, 1}, MoveDirection::Right},
               {{-1, 2}, MoveDirection::Forward},
               {{0, -5}, MoveDirection::Back},
               {{3, 3}, MoveDirection::Forward}};  // also if both are equally long
  for (auto& c : cases) EXPECT_EQ(ToMoveDirection(c.vector), c.direction);
}

TEST(Orientation, AVectorWithoutLengthHasADefaultDirection) {
  // Both parts are 0 and so equally long, which gives Forward as for {3, 3}. Neither is more than
  // twice the other, so the other two results are diagonal.
  constexpr Vec2 nowhere{0, 0};
  EXPECT_EQ(ToMoveDirection(nowhere), MoveDirection::Forward);
  EXPECT_EQ(ConvertVector2ToDirection(nowhere), BackRight);
  EXPECT_EQ(ConvertVector2ToAxis(nowhere, /*diagonalFactor=*/2), Axis::BackSlash);
}

TEST(Orientation, ADirectionToAvoidCountsLess) {
  constexpr Vec2 mostlyRight{3, 2};  // right, forward
  constexpr float half = 0.5f;       // makes the 3 count as 1.5, which is less than 2
  EXPECT_EQ(ToMoveDirection(mostlyRight, /*avoidThisDirection=*/MoveDirection::Right, half),
            MoveDirection::Forward);
  // The vector does not point to the left, so nothing is halved and 3 still beats 2.
  EXPECT_EQ(ToMoveDirection(mostlyRight, /*avoidThisDirection=*/MoveDirection::Left, half),
            MoveDirection::Right);
}

}  // namespace
}  // namespace Orientation
