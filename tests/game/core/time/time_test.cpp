#include <gtest/gtest.h>

#include "engine/base/random.h"
#include "game/core/listeners/delayed_event_caller.h"
#include "game/ui/swarm_lerper.h"

namespace Vexo {
namespace {

using Engine::World;

void Frame(double seconds) {
  Engine::Frame::Advance(seconds);
  World::Current().EarlyUpdates();
  World::Current().Updates();
  World::Current().LateUpdates();
  World::Current().Bury();
}

TEST(Durations, RunOnTheirClock) {
  TimeManager::Instance();
  DurationGamePlay two(2, true);
  DurationUI other(2, true);
  Time::UI::Pause();
  Frame(0.5);
  EXPECT_FLOAT_EQ(two.TimeRemaining(), 1.5f);
  EXPECT_FLOAT_EQ(two.PercentagePassed(), 0.25f);
  EXPECT_FLOAT_EQ(other.TimeRemaining(), 2) << "a paused clock stands still";
  EXPECT_TRUE(two.Running());
  Frame(2);
  EXPECT_FALSE(two.Running()) << "asked first, it does not swallow the end";
  EXPECT_TRUE(two.JustEnded() && two.JustEnded());
  EXPECT_FLOAT_EQ(two.TimeRemaining(), -0.5f);
  Frame(0.1);
  EXPECT_FALSE(two.JustEnded());
  Duration never(0);
  EXPECT_TRUE(never.Ended());
  EXPECT_FALSE(never.JustEnded());
  EXPECT_FLOAT_EQ(never.PercentageRemaining(), 1);
}

TEST(Durations, StayExactAfterDays) {
  TimeManager::Instance();
  Frame(6 * 86400.);
  Duration second(1, true);
  for (int i = 0; i < 59; ++i) Frame(1 / 60.);
  EXPECT_FALSE(second.Ended());
  Frame(1 / 60.), Frame(1 / 60.);
  EXPECT_TRUE(second.Ended());
}

std::string out;
struct Caller : Engine::Tracked {
  void Say(char c) { out += c; }
  void Throws() { throw std::runtime_error("inside"); }
};

TEST(DelayedCalls, ComeInTheirFrameAndOnce) {
  Engine::Log::Quiet(true);
  World::Current().Make("calls").Add<DelayedEventCaller>();
  Frame(0.1);
  out.clear();
  Caller c;
  DelayedEventCaller::CallMeDelayed(Engine::Listen<&Caller::Throws>(&c), 1);
  DelayedEventCaller::CallMeDelayed(Engine::Listen<&Caller::Say>(&c, '1'), 1);
  DelayedEventCaller::CallMeDelayed(Engine::Listen<&Caller::Say>(&c, '2'), 2);
  DelayedEventCaller::CallMeDelayed(Engine::Listen<&Caller::Say>(&c, 'L'), 1, true);
  for (int i = 0; i < 4; ++i) out += '|', Frame(0.1);
  EXPECT_EQ(out, "|1L|2||");
}

struct Arrivals : Engine::Tracked {
  void On(Engine::SceneObject* o, Tracked* a, Tracked*) {
    out += o->Name() + (a ? "+" : "-"), swarm->Despawn();
  }
  void Logged(const Engine::LogLine& line) { out += line.text; }
  SwarmLerperAnimation* swarm;
};

struct Swarms : PoolSystem::ScenePool<SwarmLerperAnimation> {
  static void Describe(Engine::Description<Swarms>& d) { d.Base<ScenePool>(); }
};

TEST(Swarm, MayBeDespawnedByTheListenerOfItsFirstArrival) {
  TimeManager::Instance();
  auto& world = World::Current();
  auto& pool = world.Make("pool").Add<Swarms>();
  pool.Initialize(world.Make("swarm").Add<SwarmLerperAnimation>(), 1);
  for (const bool byDeactivate : {false, true}) {
    Arrivals arrivals;
    arrivals.swarm = &pool.Spawn();
    arrivals.swarm->OnTransformReachedTarget.RegisterListener(Engine::Listen<&Arrivals::On>(&arrivals));
    for (int i = 0; i < 3; ++i)
      arrivals.swarm->AddToSwarmAndLerp(&world.Make("spark"), nullptr, nullptr, &world.Make("target"));
    out.clear();
    Engine::Log::OnLine().Add(Engine::Listen<&Arrivals::Logged>(&arrivals));
    byDeactivate ? arrivals.swarm->Deactivate(true) : Frame(10);
    EXPECT_EQ(out, "spark-") << "the other flights end without an event";
    EXPECT_EQ(pool.ActiveItemCount(), 0);
  }
}

TEST(Swarm, FliesOutwardAndArrives) {
  TimeManager::Instance();
  Engine::Random::Looks().Seed(1);
  auto& world = World::Current();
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
  out.clear();
  Frame(0.5);
  EXPECT_NEAR(a.GetTransform().Position().x, 5, 1e-4);
  Frame(0.5);
  EXPECT_NEAR(a.GetTransform().Position().x, 10, 1e-4);
  EXPECT_EQ(out, "a+") << "what was destroyed on its way ends without a word";
  EXPECT_EQ(swarm.FlyingCount(), 0);

  settings.burst = true;
  settings.swarmAnimationValues.initialBurstStrength = 3;
  swarm.SwitchSettings(settings);
  swarm.AddToSwarmAndLerp(&b, nullptr, nullptr, &target, {0, -1}, 0);
  Frame(0.2);
  EXPECT_GT(b.GetTransform().Position().y, 2) << "a burst aimed down goes up";
  Frame(0.8);
  EXPECT_NEAR(b.GetTransform().Position().y, 0, 1e-4);
}

}  // namespace
}  // namespace Vexo
