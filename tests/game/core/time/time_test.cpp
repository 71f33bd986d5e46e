#include <gtest/gtest.h>

#include "game/core/listeners/delayed_event_caller.h"
#include "game/core/time/duration.h"

namespace Vexo {
namespace {

using Engine::World;

void Frame(double seconds) {
  Engine::Frame::Advance(seconds);
  World::Current().RunEarlyUpdates();
  World::Current().RunUpdates();
  World::Current().RunLateUpdates();
  World::Current().FreeDestroyed();
}

TEST(Durations, RunOnTheirClock) {
  TimeManager::Instance();
  DurationGamePlay two(2, true);
  DurationUI other(2, true);
  Time::UI::Pause();
  Frame(0.5);
  EXPECT_FLOAT_EQ(two.TimeRemaining(), 1.5f);
  EXPECT_FLOAT_EQ(two.PercentagePassed(), 0.25f);
  EXPECT_FLOAT_EQ(other.TimeRemaining(), 2) << "a paused clock must not advance";
  EXPECT_TRUE(two.Running());
  Frame(2);
  EXPECT_FALSE(two.Running()) << "Running() must not use up JustEnded()";
  EXPECT_TRUE(two.JustEnded() && two.JustEnded());
  EXPECT_FLOAT_EQ(two.TimeRemaining(), -0.5f);
  Frame(0.1);
  EXPECT_FALSE(two.JustEnded());
  two.Restart();
  two.SetRunning(false);
  Frame(3);
  EXPECT_TRUE(two.Ended() && !two.JustEnded())
      << "a duration that is switched off must end without JustEnded()";
  Duration never(0);
  EXPECT_TRUE(never.Ended());
  EXPECT_FALSE(never.JustEnded());
  EXPECT_FLOAT_EQ(never.PercentageRemaining(), 1);
}

struct Waiter : Engine::Tracked {
  Engine::Routine Wait() {
    co_await Time::UI::WaitForSeconds(1);
    done = true;
  }
  bool done = false;
};

TEST(Clocks, LetRoutinesWaitLongerWhileTheyStandStill) {
  TimeManager::Instance();
  Waiter waiter;
  Engine::Routines::Current().Start(waiter, waiter.Wait());
  const auto doneAfter = [&](double seconds) {
    Frame(seconds);
    Engine::Routines::Current().Step(/*endOfFrame=*/false);
    return waiter.done;
  };
  Time::UI::Pause();
  EXPECT_FALSE(doneAfter(2));
  Time::UI::Resume();
  EXPECT_FALSE(doneAfter(0.9));
  EXPECT_TRUE(doneAfter(0.2));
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

}  // namespace
}  // namespace Vexo
