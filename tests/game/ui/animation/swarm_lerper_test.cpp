#include "game/ui/animation/swarm_lerper.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"

namespace Vexo {
namespace {

/// Notes which objects have arrived, and despawns the swarm at each arrival.
struct Arrivals : Engine::Tracked {
  void On(Engine::SceneObject* object, Tracked* reference, Tracked*) {
    objects += object->Name() + ' ';
    lastReference = reference;
    swarm->Despawn();
  }
  void Logged(const Engine::LogLine& line) { objects += line.text; }  // an error makes the test fail
  SwarmLerperAnimation* swarm;
  std::string objects;
  Tracked* lastReference = nullptr;
};

struct Swarms : PoolSystem::ScenePool<SwarmLerperAnimation> {
  static void Describe(Engine::Description<Swarms>& d) { d.Base<ScenePool>(); }
};

TEST(Swarm, AListenerMayDespawnTheSwarmAtTheFirstArrival) {
  Engine::TestWorld frames;
  TimeManager::Instance();
  auto& world = Engine::World::Current();
  auto& pool = world.Make("pool").Add<Swarms>();
  pool.Initialize(world.Make("swarm").Add<SwarmLerperAnimation>(), 1);
  for (const bool byDeactivate : {false, true}) {
    Arrivals arrivals;  // despawns the swarm when an object arrives
    arrivals.swarm = &pool.Spawn();
    arrivals.swarm->OnTransformReachedTarget.RegisterListener(Engine::Listen<&Arrivals::On>(&arrivals));
    for (int i = 0; i < 3; ++i)
      arrivals.swarm->AddToSwarmAndLerp(&world.Make("spark"), nullptr, nullptr, &world.Make("target"));
    Engine::Log::OnLine().Add(Engine::Listen<&Arrivals::Logged>(&arrivals));
    if (byDeactivate)
      arrivals.swarm->Deactivate(/*fireReachedTargetEventForStillActiveSwarmElements=*/true);
    else
      frames.Step(10);
    EXPECT_EQ(arrivals.objects, "spark ") << "the other flights must end without an event";
    EXPECT_EQ(arrivals.lastReference, nullptr);
    EXPECT_EQ(pool.ActiveItemCount(), 0);
  }
}

TEST(Swarm, FliesItsObjectsToTheirTargetWithOrWithoutABurst) {
  Engine::TestWorld frames;
  TimeManager::Instance();
  auto& world = Engine::World::Current();
  auto& swarm = world.Make("swarm").Add<SwarmLerperAnimation>();
  auto& target = world.Make("target");
  auto &a = world.Make("a"), &b = world.Make("b"), &lost = world.Make("lost");
  target.GetTransform().SetPosition({10, 0, 0});
  SwarmLerperAnimationSettings settings;
  settings.burst = false;
  settings.lerpingDuration.SetDurationLength(1);
  swarm.SwitchSettings(settings);
  Arrivals arrivals;
  arrivals.swarm = &swarm;
  swarm.OnTransformReachedTarget.RegisterListener(Engine::Listen<&Arrivals::On>(&arrivals));
  swarm.AddToSwarmAndLerp(&a, &arrivals, nullptr, &target);
  swarm.AddToSwarmAndLerp(&lost, nullptr, nullptr, &target);
  Engine::Destroy(&lost);
  // The flight from 0 to 10 lasts one second.
  frames.Step(0.5);
  EXPECT_NEAR(a.GetTransform().Position().x, 5, 1e-4);
  frames.Step(0.5);
  EXPECT_NEAR(a.GetTransform().Position().x, 10, 1e-4);
  EXPECT_EQ(arrivals.objects, "a ") << "the flight of a destroyed object must end without an event";
  EXPECT_EQ(arrivals.lastReference, &arrivals) << "the event must pass the object's reference";
  EXPECT_EQ(swarm.FlyingCount(), 0);

  // With a burst, an object flies in another direction first.
  settings.burst = true;
  settings.swarmAnimationValues.initialBurstStrength = 3;
  swarm.SwitchSettings(settings);
  swarm.AddToSwarmAndLerp(&b, nullptr, nullptr, &target, /*burstDirection=*/{0, -1},
                          /*degreesOfDeviation=*/0);
  frames.Step(0.2);
  EXPECT_GT(b.GetTransform().Position().y, 2) << "a burst that is aimed down must go up";
  frames.Step(0.8);
  EXPECT_NEAR(b.GetTransform().Position().y, 0, 1e-4);
}

}  // namespace
}  // namespace Vexo
