#include "game/ui/animation/bone_animation_trigger.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/scene/frame.h"
#include "game/core/pools/pool.h"

namespace {

class PooledFigure : public testing::Test {
 protected:
  Engine::TestWorld world{{"snail.tree",
                           "+SkeletonClips\n  clip land length=0.2\n    Shell pos 0=0,0 0.1=5,5\n"
                           "  clip blink length=0.2\n  clip sniff length=0.2\n"}};
  Vexo::PoolSystem::SimpleSceneObjectPool& pool =
      *world.Place("Pool +SimpleSceneObjectPool\n").Get<Vexo::PoolSystem::SimpleSceneObjectPool>();

  Engine::Skeleton& SpawnFigure(const std::string& animations) {
    auto& original = world.Place(
        "Snail off +ScenePoolItem +Skeleton clips=snail\n"
        "  +PoolItemAnimationTrigger animator=. referencedPoolItem=.\n"
        "    animationsPlayedOnSpawn\n" +
        animations + "  Shell\n");
    pool.Initialize(*original.Get<Vexo::PoolSystem::ScenePoolItem>(), 1);
    return *pool.Spawn().Object().Get<Engine::Skeleton>();
  }
  /// Returns what plays, one letter for each tenth of a second.
  std::string Play(const Engine::Skeleton& figure, int tenths) {
    std::string played;
    for (; tenths > 0; --tenths) {
      world.Play(0.1);
      const char* found = ".";
      for (const char* clip : {"land", "blink", "sniff"})
        if (figure.State(clip).enabled) found = clip;
      played += *found;
    }
    return played;
  }
};

TEST_F(PooledFigure, PlaysEachClipThatDoesNotLoopAndThenRepeatsTheLastThatDoes) {
  auto& figure = SpawnFigure(R"(      - name=land offset=0.3
      - name=sniff loop=yes minTimeInBetweenLoops=1 maxTimeInBetweenLoops=1
      - name=blink loop=yes minTimeInBetweenLoops=0.5 maxTimeInBetweenLoops=0.5
      - name=sniff speed=0.5
)");
  // A letter for each tenth of a second: l for "land", s for "sniff", b for "blink", and a dot for no clip.
  const std::string played = Play(figure, /*tenths=*/20);
  EXPECT_TRUE(played.starts_with("...ll")) << played << ": \"land\" must start after 0.3 s";
  EXPECT_NE(played.find("ss"), played.npos) << played;
  EXPECT_EQ(std::count(played.begin(), played.end(), 'l'), 2) << played;
  EXPECT_GE(std::count(played.begin(), played.end(), 'b'), 4) << played << ": \"blink\" must be repeated";
  EXPECT_GT(played.find('b'), played.rfind('s')) << played << ": \"blink\" must come last";
}

TEST_F(PooledFigure, StopsItsClipsInThePoolAndStartsThemAgainWhenItIsSpawned) {
  auto& figure = SpawnFigure("      - name=land\n      - name=blink\n");
  auto& item = *figure.Object().Get<Vexo::PoolSystem::ScenePoolItem>();
  auto& shell = figure.Object().Child("Shell")->GetTransform();
  for (int round = 0; round < 3; ++round) {
    SCOPED_TRACE(round);
    world.Play(0.15);
    EXPECT_TRUE(figure.State("land").enabled);
    EXPECT_NE(shell.LocalPosition(), Engine::Vec3(0)) << "the clip must move the shell";

    item.Despawn();
    EXPECT_FALSE(figure.State("land").enabled);
    EXPECT_EQ(shell.LocalPosition(), Engine::Vec3(0));
    world.Play(1);
    EXPECT_FALSE(figure.State("blink").enabled) << "the list of animations must not go on in the pool";
    pool.Spawn();
  }
}

}  // namespace
