/*
 * Checks how a figure from a pool plays its list of clips: their order, delays, speed and
 * repetition, and that all of it stops while the figure is back in the pool. SpawnFigure builds a
 * switched-off original with the given list, hands it to the pool and returns the skeleton of the
 * spawned figure. The tests then advance the world and look at which clips are enabled, either as
 * a string of names or directly.
 */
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
                           "  clip sniff length=0.2\n  clip yawn length=0.2\n  clip blink length=0.2\n"}};
  Vexo::PoolSystem::SimpleSceneObjectPool& pool =
      *world.Place("Pool +SimpleSceneObjectPool\n").Get<Vexo::PoolSystem::SimpleSceneObjectPool>();

  // The text is pasted below animationsPlayedOnSpawn, so its lines need an indent of six spaces
  // and a line break at the end. Shell follows as a child because "land" moves it by that name.
  Engine::Skeleton& SpawnFigure(const std::string& animations) {
    auto& original = world.Place(
        "Snail off +ScenePoolItem +Skeleton clips=snail\n"
        "  +PoolItemAnimationTrigger animator=. referencedPoolItem=.\n"
        "    animationsPlayedOnSpawn\n" +
        animations + "  Shell\n");
    pool.Initialize(*original.Get<Vexo::PoolSystem::ScenePoolItem>(), 1);
    return *pool.Spawn().Object().Get<Engine::Skeleton>();
  }
  /// Plays for some seconds, and returns the names of the clips that start meanwhile.
  std::string ClipsStartedWithin(double seconds, const Engine::Skeleton& figure) {
    std::string started, previous;
    for (int frame = 0; frame < seconds * 60; ++frame) {
      world.Step();
      std::string playing;
      for (const char* clip : {"land", "sniff", "yawn", "blink"})
        if (figure.State(clip).enabled) playing = clip;
      // A name is added only when it differs from the frame before. A pause empties previous, so
      // the same clip counts again after it.
      if (playing != previous && !playing.empty()) started += playing + ' ';
      previous = playing;
    }
    return started;
  }
};

// The figure first plays all clips without loop=yes, one after another. Then it repeats a single clip: the
// last one with loop=yes, which is "blink". So it never plays "yawn".
TEST_F(PooledFigure, PlaysItsOtherClipsOnceAndThenRepeatsTheLastLoopingOne) {
  auto& figure = SpawnFigure(R"(      - name=land offset=0.3
      - name=yawn loop=yes minTimeInBetweenLoops=0.5 maxTimeInBetweenLoops=0.5
      - name=blink loop=yes minTimeInBetweenLoops=0.5 maxTimeInBetweenLoops=0.5
      - name=sniff speed=0.5
)");
  EXPECT_EQ(ClipsStartedWithin(0.25, figure), "") << "\"land\" must wait for 0.3 s";
  // Roughly, land runs from 0.3 to 0.5 s, sniff at half speed to 0.9 s and blink to 1.1 s. After
  // the pause of 0.5 s, blink starts again at 1.6 s. The third would come at 2.3 s, after the
  // window has closed at 2.05 s.
  EXPECT_EQ(ClipsStartedWithin(1.8, figure), "land sniff blink blink ");
}

TEST_F(PooledFigure, StopsItsClipsInThePoolAndStartsThemAgainWhenItIsSpawned) {
  auto& figure = SpawnFigure("      - name=land\n      - name=blink\n");
  auto& item = *figure.Object().Get<Vexo::PoolSystem::ScenePoolItem>();
  auto& shell = figure.Object().Child("Shell")->GetTransform();
  // The references above serve all rounds, which relies on the pool handing out the same figure
  // again.
  for (int round = 0; round < 3; ++round) {
    SCOPED_TRACE(round);
    // At 0.15 s the shell is past its key at 0.1 s, and the clip of 0.2 s is still running.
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
