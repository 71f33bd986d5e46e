/*
 * Sends one particle effect through its pool twice and checks that it returns by itself when it
 * has ended, and that a paused animation clock holds up that end.
 */
#include "game/core/pools/particle_pool_item.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/scene/template.h"
#include "game/core/pools/pool.h"
#include "game/core/time/time.h"

namespace Vexo::PoolSystem::PFX {
namespace {

struct Effects : ScenePool<ParticlePoolItem> {
  static void Describe(Engine::Description<Effects>& d) { d.Base<ScenePool>(); }
};

TEST(ParticlePoolItem, ReturnsToItsPoolWhenTheEffectEndsByTheAnimationClock) {
  Engine::TestWorld world(
      {{"Pop.tree", "Pop +ParticleSystem duration=0.2 rate=20 life=0.4 +ParticlePoolItem\n"}});
  world.Place("Clocks +TimeManager");
  const auto original = Engine::Template<ParticlePoolItem>::Load("Pop");
  auto& pool = world.Place("Pops").Add<Effects>();
  pool.Initialize(*original, 1);

  // In the second round, the effect comes from the pool. It lasts 0.2 s, and its particles live for 0.4 s.
  for (int round = 0; round < 2; ++round) {
    const ParticlePoolItem& item = pool.Spawn();
    // The effect has stopped emitting now, but its last particles would live until about 0.6 s, so
    // the item is still playing when the clock is paused.
    world.Play(0.2);
    Time::Animation::Pause();
    world.Play(2);
    EXPECT_EQ(item.CurrentState(), ParticlePoolItem::State::Playing)
        << "an effect must not end while the animation clock is paused";
    Time::Animation::Resume();
    // This brings the animation clock to 0.7 s, past the end of the last particle.
    world.Play(0.5);
    EXPECT_EQ(item.CurrentState(), ParticlePoolItem::State::Despawned);
    // Still 1 after the second round, so the pool has made no second item.
    EXPECT_EQ(pool.InactiveItemCount(), 1);
  }
}

}  // namespace
}  // namespace Vexo::PoolSystem::PFX
