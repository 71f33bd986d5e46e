#include <gtest/gtest.h>

#include "game/core/listeners/delayed_event_caller.h"
#include "game/core/time/duration.h"

namespace Vexo {
namespace {

using Engine::World;

void StepFrame(double seconds) {
  Engine::Frame::Advance(seconds);
  World::Current().RunEarlyUpdates();
  World::Current().RunUpdates();
  World::Current().RunLateUpdates();
  World::Current().FreeDestroyed();
}

TEST(Durations, RunOnTheirClockAndReportTheirEndInOneFrame) {
  TimeManager::Instance();
  DurationGamePlay running(2, /*startDirectly=*/true);
  DurationUI paused(2, /*startDirectly=*/true);
  Time::UI::Pause();
  StepFrame(0.5);
  EXPECT_FLOAT_EQ(running.TimeRemaining(), 1.5f);
  EXPECT_FLOAT_EQ(running.PercentagePassed(), 0.25f);
  EXPECT_FLOAT_EQ(paused.TimeRemaining(), 2) << "a paused clock must not advance";
  EXPECT_TRUE(running.Running());

  StepFrame(2);
  EXPECT_FALSE(running.Running()) << "Running() must not use up JustEnded()";
  EXPECT_TRUE(running.JustEnded() && running.JustEnded()) << "it must stay true during this frame";
  EXPECT_FLOAT_EQ(running.TimeRemaining(), -0.5f);
  StepFrame(0.1);
  EXPECT_FALSE(running.JustEnded());

  running.Restart();
  running.SetRunning(false);
  StepFrame(3);
  EXPECT_TRUE(running.Ended() && !running.JustEnded())
      << "a duration that is switched off must end without JustEnded()";

  Duration neverStarted(0);
  EXPECT_TRUE(neverStarted.Ended());
  EXPECT_FALSE(neverStarted.JustEnded());
  EXPECT_FLOAT_EQ(neverStarted.PercentageRemaining(), 1) << "nothing has passed of what never started";
}

struct Waiter : Engine::Tracked {
  Engine::Routine Wait() {
    co_await Time::UI::WaitForSeconds(1);
    done = true;
  }
  bool done = false;
};

TEST(Clocks, ARoutineWaitsLongerWhileItsClockIsPaused) {
  TimeManager::Instance();
  Waiter waiter;  // its routine waits for one second of the UI clock
  Engine::Routines::Current().Start(waiter, waiter.Wait());
  const auto isDoneAfter = [&](double seconds) {
    StepFrame(seconds);
    Engine::Routines::Current().Step(/*endOfFrame=*/false);
    return waiter.done;
  };
  Time::UI::Pause();
  EXPECT_FALSE(isDoneAfter(2));
  Time::UI::Resume();
  EXPECT_FALSE(isDoneAfter(0.9));
  EXPECT_TRUE(isDoneAfter(0.2));
}

TEST(Durations, AreStillExactWhenTheGameHasRunForDays) {
  TimeManager::Instance();
  constexpr double day = 86400;
  StepFrame(6 * day);
  Duration second(1, /*startDirectly=*/true);
  for (int i = 0; i < 59; ++i) StepFrame(1 / 60.);
  EXPECT_FALSE(second.Ended());
  StepFrame(1 / 60.), StepFrame(1 / 60.);
  EXPECT_TRUE(second.Ended());
}

std::string calls;
struct Caller : Engine::Tracked {
  void Say(char c) { calls += c; }
  void Throws() { throw std::runtime_error("inside"); }
};

TEST(DelayedCalls, EachComesOnceInItsFrameEvenIfAnotherThrows) {
  Engine::Log::Quiet(true);
  World::Current().Make("calls").Add<DelayedEventCaller>();
  StepFrame(0.1);
  calls.clear();
  Caller caller;
  // The numbers say after how many frames to call.
  DelayedEventCaller::CallMeDelayed(Engine::Listen<&Caller::Throws>(&caller), 1);
  DelayedEventCaller::CallMeDelayed(Engine::Listen<&Caller::Say>(&caller, '1'), 1);
  DelayedEventCaller::CallMeDelayed(Engine::Listen<&Caller::Say>(&caller, '2'), 2);
  DelayedEventCaller::CallMeDelayed(Engine::Listen<&Caller::Say>(&caller, 'L'), 1, /*inLatePhase=*/true);
  for (int frame = 0; frame < 4; ++frame) {
    calls += '|';  // begins a frame
    StepFrame(0.1);
  }
  EXPECT_EQ(calls, "|1L|2||");
}

}  // namespace
}  // namespace Vexo
