/*
 * Tests durations, pausable clocks and delayed calls in frames whose length each test chooses.
 * StepFrame moves the time and runs the world's update phases. The tests of durations and clocks
 * call TimeManager::Instance() before they create anything that measures time. The last test
 * records its calls in a string shared with its listener.
 */
#include <gtest/gtest.h>

#include "game/core/listeners/delayed_event_caller.h"
#include "game/core/time/duration.h"

namespace Vexo {
namespace {

using Engine::World;

// The clock moves first, so that all three phases see the new time. Destroyed objects are freed
// only after the late phase.
void StepFrame(double seconds) {
  Engine::Frame::Advance(seconds);
  World::Current().RunEarlyUpdates();
  World::Current().RunUpdates();
  World::Current().RunLateUpdates();
  World::Current().FreeDestroyed();
}

TEST(Durations, PassOnlyWhileTheirClockRuns) {
  TimeManager::Instance();
  DurationGamePlay running(/*durationLength=*/2, /*startDirectly=*/true);
  DurationUI paused(/*durationLength=*/2, /*startDirectly=*/true);
  // Stops only the UI clock: the gameplay duration falls from 2 to 1.5 seconds, a quarter of its
  // length, while the other keeps its 2.
  Time::UI::Pause();
  StepFrame(0.5);
  EXPECT_FLOAT_EQ(running.TimeRemaining(), 1.5f);
  EXPECT_FLOAT_EQ(running.PercentagePassed(), 0.25f);
  EXPECT_FLOAT_EQ(paused.TimeRemaining(), 2);
  EXPECT_TRUE(running.Running());
}

TEST(Durations, ReportTheirEndInOneFrame) {
  TimeManager::Instance();
  DurationGamePlay duration(/*durationLength=*/2, /*startDirectly=*/true);
  // Overshoots the length of 2 by half a second. The remaining time is not cut off at 0, hence the
  // -0.5 below.
  StepFrame(2.5);
  EXPECT_FALSE(duration.Running()) << "Running() must not use up JustEnded()";
  EXPECT_TRUE(duration.JustEnded() && duration.JustEnded()) << "it must stay true during this frame";
  EXPECT_FLOAT_EQ(duration.TimeRemaining(), -0.5f);
  StepFrame(0.1);
  EXPECT_FALSE(duration.JustEnded());
  EXPECT_TRUE(duration.Ended());
}

TEST(Durations, DoNotReportTheirEndIfTheyWereSwitchedOffOrNeverStarted) {
  TimeManager::Instance();
  DurationGamePlay switchedOff(/*durationLength=*/2, /*startDirectly=*/true);
  switchedOff.SetRunning(false);
  StepFrame(3);
  EXPECT_TRUE(switchedOff.Ended()) << "the time of a duration that is switched off must still pass";
  EXPECT_FALSE(switchedOff.JustEnded());

  Duration neverStarted(/*durationLength=*/0);
  EXPECT_TRUE(neverStarted.Ended()) << "no time remains of a length of 0";
  EXPECT_FALSE(neverStarted.JustEnded());
  EXPECT_FLOAT_EQ(neverStarted.PercentageRemaining(), 1) << "before its start, all of it must remain";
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
    // StepFrame does not step the routines itself.
    Engine::Routines::Current().Step(/*endOfFrame=*/false);
    return waiter.done;
  };
  Time::UI::Pause();
  EXPECT_FALSE(isDoneAfter(2));
  Time::UI::Resume();
  EXPECT_FALSE(isDoneAfter(0.9));
  // The 2 paused seconds don't count: 0.9 is still too short, and 0.9 + 0.2 = 1.1 is enough.
  EXPECT_TRUE(isDoneAfter(0.2));
}

TEST(Durations, AreStillExactWhenTheGameHasRunForDays) {
  TimeManager::Instance();
  constexpr double day = 86400;
  // At 518400 seconds, neighbouring float values are 1/32 second apart, more than a frame of 1/60,
  // so a clock kept in a float would fail here.
  StepFrame(6 * day);
  Duration second(1, /*startDirectly=*/true);
  for (int i = 0; i < 59; ++i) StepFrame(1 / 60.);
  EXPECT_FALSE(second.Ended());
  // Goes to 61 frames, as the rounded sum of 60 might fall just short of a second.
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
  // Registered after the call that throws and due in the same frame, so it shows that the
  // exception doesn't stop the others.
  DelayedEventCaller::CallMeDelayed(Engine::Listen<&Caller::Say>(&caller, '1'), 1);
  DelayedEventCaller::CallMeDelayed(Engine::Listen<&Caller::Say>(&caller, '2'), 2);
  DelayedEventCaller::CallMeDelayed(Engine::Listen<&Caller::Say>(&caller, 'L'), 1, /*inLatePhase=*/true);
  for (int frame = 0; frame < 4; ++frame) {
    calls += '|';  // begins a frame
    StepFrame(0.1);
  }
  // Frame 1 has '1' and then 'L' from the late phase, frame 2 has '2', and the two empty frames
  // show that nothing is repeated.
  EXPECT_EQ(calls, "|1L|2||");
}

}  // namespace
}  // namespace Vexo
