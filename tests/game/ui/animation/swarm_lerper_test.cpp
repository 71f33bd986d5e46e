#include "game/ui/animation/swarm_lerper.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"

namespace Vexo {
namespace {

struct Arrivals : Engine::Tracked {
  void On(Engine::SceneObject* o, Tracked* a, Tracked*) {
    told += o->Name() + (a ? "+" : "-"), swarm->Despawn();
  }
  void Logged(const Engine::LogLine& line) { told += line.text; }
  SwarmLerperAnimation* swarm;
  std::string told;
};

struct Swarms : PoolSystem::ScenePool<SwarmLerperAnimation> {
  static void Describe(Engine::Description<Swarms>& d) { d.Base<ScenePool>(); }
};

TEST(Swarm, MayBeDespawnedByTheListenerOfItsFirstArrival) {
  Engine::TestWorld frames;
  TimeManager::Instance();
  auto& world = Engine::World::Current();
  auto& pool = world.Make("pool").Add<Swarms>();
  pool.Initialize(world.Make("swarm").Add<SwarmLerperAnimation>(), 1);
  for (const bool byDeactivate : {false, true}) {
    Arrivals arrivals;
    arrivals.swarm = &pool.Spawn();
    arrivals.swarm->OnTransformReachedTarget.RegisterListener(Engine::Listen<&Arrivals::On>(&arrivals));
    for (int i = 0; i < 3; ++i)
      arrivals.swarm->AddToSwarmAndLerp(&world.Make("spark"), nullptr, nullptr, &world.Make("target"));
    Engine::Log::OnLine().Add(Engine::Listen<&Arrivals::Logged>(&arrivals));
    byDeactivate ? arrivals.swarm->Deactivate(true) : frames.Step(10);
    EXPECT_EQ(arrivals.told, "spark-") << "the other flights must end without an event";
    EXPECT_EQ(pool.ActiveItemCount(), 0);
  }
}

TEST(Swarm, FliesOutwardAndArrives) {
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
  frames.Step(0.5);
  EXPECT_NEAR(a.GetTransform().Position().x, 5, 1e-4);
  frames.Step(0.5);
  EXPECT_NEAR(a.GetTransform().Position().x, 10, 1e-4);
  EXPECT_EQ(arrivals.told, "a+") << "the flight of a destroyed object must end without an event";
  EXPECT_EQ(swarm.FlyingCount(), 0);

  settings.burst = true;
  settings.swarmAnimationValues.initialBurstStrength = 3;
  swarm.SwitchSettings(settings);
  swarm.AddToSwarmAndLerp(&b, nullptr, nullptr, &target, {0, -1}, 0);
  frames.Step(0.2);
  EXPECT_GT(b.GetTransform().Position().y, 2) << "a burst that is aimed down must go up";
  frames.Step(0.8);
  EXPECT_NEAR(b.GetTransform().Position().y, 0, 1e-4);
}

}  // namespace
}  // namespace Vexo
