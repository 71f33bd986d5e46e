#include "game/util/math_extensions.h"

#include <gtest/gtest.h>

namespace MathExtensions {
namespace {

// The line goes up along the y axis, and the circle has the radius 1.
TEST(MathExtensions, FindsWhereALineMeetsACircle) {
  struct {
    Vec2 centre;
    int count;
    Vec2 first, second;
  } cases[] = {{{0, 0}, 2, {0, -1}, {0, 1}}, {{1, 0}, 1, {0, 0}, {0, 0}}, {{2, 0}, 0, {0, 0}, {0, 0}}};
  for (auto& c : cases) {
    Vec2 first, second;
    EXPECT_EQ(GetCircleLineIntersectionPoint({0, -2}, {0, 2}, c.centre, /*radius=*/1, first, second),
              c.count);
    EXPECT_EQ(first, c.first);
    EXPECT_EQ(second, c.second);
  }
}

TEST(MathExtensions, RoundMovesHalvesAwayFromZeroButAConversionTruncates) {
  const Vec3 v(2.5f, -2.5f, 0.49f);
  EXPECT_EQ(Round(v), IntVector3(3, -3, 0));
  EXPECT_EQ(IntVector3(v), IntVector3(2, -2, 0));
}

TEST(MathExtensions, TurnsVectorsAndBoxSizesByQuarterTurns) {
  EXPECT_EQ(SwitchAxes({1, 2}, /*negateX=*/true, /*negateY=*/false), Vec2(-2, 1))
      << "the vector must turn to the left";
  EXPECT_EQ(SwitchAxesXZ({1, 2, 3}, /*negateX=*/false, /*negateZ=*/true), Vec3(3, 2, -1));
  EXPECT_EQ(SwitchAxesYZ({1, 2, 3}, /*negateY=*/true, /*negateZ=*/false), Vec3(1, -3, 2));
  // Rotated returns the size of a box after the rotation.
  EXPECT_EQ(Rotated({1, 2, 3}, Engine::FromEuler({0, 0, 90})), IntVector3(2, 1, 3));
  EXPECT_EQ(Rotated({1, 2, 3}, Engine::FromEuler({0, 180, 0})), IntVector3(1, 2, 3));
}

TEST(MathExtensions, AlmostEqualsAcceptsOnlyDifferencesBelowTheLimit) {
  EXPECT_FALSE(AlmostEquals(1, 1.5f, 0.5f)) << "a difference of exactly the limit is too large";
  // For vectors the limit applies to the squared distance, here 0.01.
  EXPECT_TRUE(AlmostEquals(Vec3(1, 1, 1), Vec3(1.1f, 1, 1), 0.02f));

  // For rotations it is an angle in degrees.
  const auto turned = Engine::FromEuler({10, 20.01f, 0});
  EXPECT_TRUE(AlmostEquals(turned, turned, 0.001f));
  EXPECT_TRUE(AlmostEquals(turned, -Engine::FromEuler({10, 20, 0}), 0.02f))
      << "a quaternion and its negative are the same rotation";
  EXPECT_FALSE(AlmostEquals(turned, Engine::FromEuler({10, 20, 0}), 0.005f));
}

TEST(IntegerExtension, APageNumberBeyondTheEndContinuesAtTheOtherEnd) {
  constexpr int first = 0, last = 4;
  EXPECT_EQ(IntegerExtension::TryIncrementOtherwiseCarousel(last, first, last), first);
  EXPECT_EQ(IntegerExtension::TryDecrementOtherwiseCarousel(first, first, last), last);
}

}  // namespace
}  // namespace MathExtensions
