#include "game/util/math_extensions.h"

#include <gtest/gtest.h>

namespace MathExtensions {
namespace {

TEST(MathExtensions, MeetsCirclesWithLines) {
  struct {
    Vec2 centre;
    int count;
    Vec2 first, second;
  } cases[] = {{{0, 0}, 2, {0, -1}, {0, 1}}, {{1, 0}, 1, {0, 0}, {0, 0}}, {{2, 0}, 0, {0, 0}, {0, 0}}};
  for (auto& c : cases) {
    Vec2 first, second;
    EXPECT_EQ(GetCircleLineIntersectionPoint({0, -2}, {0, 2}, c.centre, 1, first, second), c.count);
    EXPECT_EQ(first, c.first);
    EXPECT_EQ(second, c.second);
  }
}

TEST(MathExtensions, RoundsAwayFromZeroAndCutsTowardsIt) {
  const Vec3 v(2.5f, -2.5f, 0.49f);
  EXPECT_EQ(Round(v), IntVector3(3, -3, 0));
  EXPECT_EQ(IntVector3(v), IntVector3(2, -2, 0));
}

TEST(MathExtensions, TurnsByQuarters) {
  EXPECT_EQ(SwitchAxes({1, 2}, true, false), Vec2(-2, 1)) << "the vector must turn to the left";
  EXPECT_EQ(SwitchAxesXZ({1, 2, 3}, false, true), Vec3(3, 2, -1));
  EXPECT_EQ(SwitchAxesYZ({1, 2, 3}, true, false), Vec3(1, -3, 2));
  EXPECT_EQ(Rotated({1, 2, 3}, Engine::FromEuler({0, 0, 90})), IntVector3(2, 1, 3));
  EXPECT_EQ(Rotated({1, 2, 3}, Engine::FromEuler({0, 180, 0})), IntVector3(1, 2, 3));
}

TEST(MathExtensions, TellsSmallDifferences) {
  EXPECT_FALSE(AlmostEquals(1, 1.5f, 0.5f));
  EXPECT_TRUE(AlmostEquals(Vec3(1, 1, 1), Vec3(1.1f, 1, 1), 0.02f));
  const auto turned = Engine::FromEuler({10, 20.01f, 0});
  EXPECT_TRUE(AlmostEquals(turned, turned, 0.001f));
  EXPECT_TRUE(AlmostEquals(turned, -Engine::FromEuler({10, 20, 0}), 0.02f));
  EXPECT_FALSE(AlmostEquals(turned, Engine::FromEuler({10, 20, 0}), 0.005f));
}

TEST(IntegerExtension, GoesRoundInACircle) {
  EXPECT_EQ(IntegerExtension::TryIncrementOtherwiseCarousel(4, 0, 4), 0);
  EXPECT_EQ(IntegerExtension::TryDecrementOtherwiseCarousel(0, 0, 4), 4);
}

}  // namespace
}  // namespace MathExtensions
