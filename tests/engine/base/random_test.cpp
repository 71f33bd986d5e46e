/*
 * Pins down the exact numbers that seeds give, and how many draws each method takes. Both matter
 * together: one draw more or less in any call would shift all numbers that follow it.
 */
#include "engine/base/random.h"

#include <gtest/gtest.h>

namespace Engine {
namespace {

// Levels are tuned by seed: these draws may never change, with any compiler or option.
TEST(Random, ASeedGivesTheSameDrawsEverywhere) {
  struct {
    int seed;
    std::uint32_t draws[10];
  } cases[] = {{-1,
                {1690806306u, 1175666736u, 601713809u, 1455133790u, 2659000460u, 4270424894u, 2374250840u,
                 2397061969u, 2596767737u, 205054604u}},
               {0,
                {3894649422u, 2055130073u, 2315086854u, 2925816488u, 3443325253u, 1644475139u, 428639621u,
                 1241310737u, 3521718650u, 338531392u}},
               {1234,
                {2653504168u, 209608674u, 1195720523u, 3249742110u, 76957682u, 3144134622u, 2510553852u,
                 2126586030u, 2110775405u, 2940631255u}}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.seed);
    // A new generator for each seed, so that no state carries over from the case before.
    Random r;
    r.Seed(c.seed);
    for (auto expected : c.draws) EXPECT_EQ(r.Next(), expected);
  }
}

TEST(Random, EachCallMakesOneDraw) {
  Random a, b;
  a.Seed(5), b.Seed(5);
  // Each of these calls must use up one draw, so that `a` is level with `b` after its three calls
  // of Next().
  a.Int(3, 3), a.Float(2, 2), a.Int(5, -5);  // even these empty ranges
  b.Next(), b.Next(), b.Next();
  EXPECT_EQ(a.Next(), b.Next());
  for (int i = 0; i < 10000; ++i) {
    // The upper limit is excluded for Int(), which gives -2 to 2 here, but allowed for Float().
    const int n = a.Int(-2, 3);
    ASSERT_TRUE(n >= -2 && n < 3);
    const float f = a.Float(-1, 0.1f);
    ASSERT_TRUE(f >= -1 && f <= 0.1f);
  }
}

}  // namespace
}  // namespace Engine
