/*
 * Checks how objects fly to a target: their path, when the arrival event comes, and what ends a
 * flight without one. The tests add objects to a swarm, step the frames by chosen times and
 * compare positions with what Arrivals has recorded. Arrivals must be registered before the frames
 * are stepped, or it misses the event. One test takes its swarm from a pool, so that a listener
 * can give it back in the middle of the arrivals.
 */
#include "game/ui/animation/swarm_lerper.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"

namespace Vexo {
namespace {

/// Records which objects arrive at their target.
struct Arrivals : Engine::Tracked {
  explicit Arrivals(SwarmLerperAnimation& swarm) {
    swarm.OnTransformReachedTarget.RegisterListener(Engine::Listen<&Arrivals::Record>(this));
  }
  // The names add up, so a second arrival shows as a longer text, while the references are
  // overwritten each time.
  void Record(Engine::SceneObject* object, Tracked* reference1, Tracked* reference2) {
    objects += object->Name() + ' ';
    references = {reference1, reference2};
  }
  std::string objects;
  std::pair<Tracked*, Tracked*> references;  // of the last object
};

// Gives the pool template a concrete type that can be added to an object.
struct Swarms : PoolSystem::ScenePool<SwarmLerperAnimation> {
  static void Describe(Engine::Description<Swarms>& d) { d.Base<ScenePool>(); }
};

class Swarm : public testing::Test {
 protected:
  Engine::TestWorld frames;
  Engine::World& world = Engine::World::Current();

  // Called for its effect alone, as the result is dropped. It runs before a test makes its swarm.
  void SetUp() override { TimeManager::Instance(); }
  /// Makes a swarm whose objects fly for one second.
  SwarmLerperAnimation& MakeSwarm(bool burst) {
    auto& swarm = world.Make("swarm").Add<SwarmLerperAnimation>();
    SwarmLerperAnimationSettings settings;
    settings.burst = burst;
    settings.swarmAnimationValues.initialBurstStrength = 3;
    settings.lerpingDuration.SetDurationLength(1);
    swarm.SwitchSettings(settings);
    return swarm;
  }
  Engine::SceneObject& MakeTarget(Engine::Vec3 position) {
    auto& target = world.Make("target");
    target.GetTransform().SetPosition(position);
    return target;
  }
};

// Despawning the swarm inside its own event changes the list of flights while the swarm is working
// through it. The remaining two flights must be dropped without events or logged errors.
TEST_F(Swarm, AListenerMayDespawnTheSwarmAtTheFirstArrival) {
  auto& pool = world.Make("pool").Add<Swarms>();
  pool.Initialize(world.Make("swarm").Add<SwarmLerperAnimation>(), 1);
  // Lives outside the loop, so its log covers both rounds. Its swarm pointer must be set anew
  // after each Spawn, before an arrival can use it.
  struct : Engine::Tracked {
    SwarmLerperAnimation* swarm = nullptr;
    void DespawnSwarm(Engine::SceneObject*, Tracked*, Tracked*) { swarm->Despawn(); }
    std::string log;
    void AddToLog(const Engine::LogLine& line) { log += line.text; }
  } listener;
  Engine::Log::OnLine().Add(Engine::Listen<&decltype(listener)::AddToLog>(&listener));
  for (const bool deactivate : {false, true}) {
    SCOPED_TRACE(deactivate ? "Deactivate ends the flights" : "the flights end by themselves");
    auto& swarm = pool.Spawn();
    Arrivals arrivals(swarm);
    listener.swarm = &swarm;
    swarm.OnTransformReachedTarget.RegisterListener(
        Engine::Listen<&decltype(listener)::DespawnSwarm>(&listener));
    // All three objects start together with the same settings, so they are due in the same step,
    // and the first arrival despawns the swarm while two others are pending.
    for (int i = 0; i < 3; ++i)
      swarm.AddToSwarmAndLerp(&world.Make("spark"), nullptr, nullptr, &world.Make("target"));

    if (deactivate)
      swarm.Deactivate(/*fireReachedTargetEventForStillActiveSwarmElements=*/true);
    else
      frames.Step(/*seconds=*/10);
    EXPECT_EQ(arrivals.objects, "spark ") << "the other flights must end without an event";
    EXPECT_EQ(pool.ActiveItemCount(), 0);
    EXPECT_EQ(listener.log, "") << "there must be no error";
  }
}

TEST_F(Swarm, WithoutABurstAnObjectFliesStraightToItsTarget) {
  auto& swarm = MakeSwarm(/*burst=*/false);
  Arrivals arrivals(swarm);
  auto& spark = world.Make("spark");
  Engine::Tracked reference1, reference2;
  swarm.AddToSwarmAndLerp(&spark, &reference1, &reference2, &MakeTarget({10, 0, 0}));
  frames.Step(0.5);
  // Half of the one second gives half of the way: 10 * 0.5 = 5. The speed is constant.
  EXPECT_NEAR(spark.GetTransform().Position().x, 5, 1e-4);
  EXPECT_EQ(arrivals.objects, "");

  frames.Step(0.5);
  EXPECT_NEAR(spark.GetTransform().Position().x, 10, 1e-4);
  EXPECT_EQ(arrivals.objects, "spark ");
  EXPECT_EQ(arrivals.references, std::pair(&reference1, &reference2))
      << "the event must pass the references that came with the object";
}

TEST_F(Swarm, TheFlightOfADestroyedObjectEndsWithoutAnEvent) {
  auto& swarm = MakeSwarm(/*burst=*/false);
  Arrivals arrivals(swarm);
  auto& spark = world.Make("spark");
  swarm.AddToSwarmAndLerp(&spark, nullptr, nullptr, &MakeTarget({10, 0, 0}));
  // The object goes while it is in flight. The step of 1 s covers the whole flight, so an event
  // would have come by then, and the count shows that the entry has been removed as well.
  Engine::Destroy(&spark);
  frames.Step(1);
  EXPECT_EQ(arrivals.objects, "");
  EXPECT_EQ(swarm.FlyingCount(), 0);
}

TEST_F(Swarm, ABurstFliesUpFirstEvenIfItIsAimedDown) {
  auto& swarm = MakeSwarm(/*burst=*/true);
  auto& spark = world.Make("spark");
  // A deviation of 0 takes chance out of the direction. A straight flight would keep y at 0, so a
  // y above 2 comes from the burst, and its sign shows that the burst goes against the given
  // direction.
  swarm.AddToSwarmAndLerp(&spark, nullptr, nullptr, &MakeTarget({10, 0, 0}),
                          /*burstDirection=*/{0, -1}, /*degreesOfDeviation=*/0);
  frames.Step(0.2);
  EXPECT_GT(spark.GetTransform().Position().y, 2) << "it must fly away from the launcher, which is below";

  frames.Step(0.8);
  EXPECT_NEAR(spark.GetTransform().Position().y, 0, 1e-4) << "the flight must end at the target";
}

}  // namespace
}  // namespace Vexo
