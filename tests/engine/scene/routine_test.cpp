#include "engine/scene/routine.h"

#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/base/memory.h"
#include "engine/scene/frame.h"

namespace Engine {
namespace {

std::string routineLog;
bool afterDrawing = false;
void LogStep(std::string_view what) {
  routineLog +=
      (routineLog.empty() ? "" : ", ") + std::string(what) + (afterDrawing ? " [after drawing]" : "");
}

/// Logs when the routine that has it as a local variable is freed.
struct LogsItsEnd {
  ~LogsItsEnd() { LogStep("variable freed"); }
};

/// Its routines log each point that they reach.
struct Host : Tracked {
  RoutineHandle itself;  // the running StopsItselfAfterAFrame()
  bool open = false;
  int count = 0;
  RoutineHandle Start(Routine r) { return Routines::Current().Start(*this, std::move(r)); }
  Routine WaitsInThreeWays() {
    LogStep("started");
    co_await NextFrame();
    LogStep("next frame");
    co_await Seconds(0.5f);
    LogStep("half a second later");
    co_await EndOfFrame();
    LogStep("end of frame");
  }
  Routine EndsAtOnce() {
    LogStep("ended at once");
    co_return;
  }
  Routine StopsItselfAtOnce() {
    LogsItsEnd local;
    Routines::Current().StopAll(*this);
    LogStep("stopped itself");
    co_await NextFrame();
    LogStep("went on after its end");
  }
  Routine StopsItselfAfterAFrame() {
    LogsItsEnd local;
    co_await NextFrame();
    Routines::Current().Stop(itself);
    LogStep("stopped itself");
    co_await NextFrame();
    LogStep("went on after its end");
  }
  Routine EndsItsHost() {
    LogsItsEnd local;
    co_await NextFrame();
    MarkDestroyed();
    LogStep("ended its host");
    co_await NextFrame();
    LogStep("went on after its end");
  }
  Routine Throws() {
    co_await NextFrame();
    throw std::runtime_error("inside");
  }
  Routine WaitsFor(RoutineHandle other) {
    co_await Ended(other);
    LogStep("waiter goes on");
  }
  Routine TakesAFrame() {
    LogStep("begun");
    co_await NextFrame();
    LogStep("done");
  }
  Routine WaitsForTwoOthers() {
    co_await Ended(Start(TakesAFrame()));
    LogStep("waited for the first");
    co_await Ended(Start(EndsAtOnce()));
    LogStep("waited for the second");
  }
  Routine WaitsUntilOpen() {
    co_await Until([this] { return open; });
    LogStep("open");
  }
  Routine RestartsItself(float secondsBefore) {
    co_await Seconds(secondsBefore);
    ++count;
    if (!open) Start(RestartsItself(secondsBefore));
  }
  Routine RunsForever() {
    for (;;) {
      ++count;
      co_await NextFrame();
    }
  }
  Routine HasAVariable() {
    LogsItsEnd local;
    co_await NextFrame();
    LogStep("went on after its end");
  }
  /// A static function belongs to no object, so it goes on when `object` is destroyed.
  static Routine LooksFor(Ref<Host> object) {
    co_await NextFrame();
    LogStep(object ? "object found" : "object gone");
  }
};

class RoutinesTest : public testing::Test {
 protected:
  void SetUp() override { routineLog.clear(); }
  void Frame(double dt = 0.1) {
    Engine::Frame::Advance(dt);
    routines.Step(/*endOfFrame=*/false);
    afterDrawing = true;
    routines.Step(/*endOfFrame=*/true);
    afterDrawing = false;
  }
  /// Returns what routines have logged since the last call of TakeLog().
  std::string TakeLog() { return std::exchange(routineLog, {}); }
  Routines& routines = Routines::Current();
  std::unique_ptr<Host> host = std::make_unique<Host>();
};

TEST_F(RoutinesTest, WaitForFramesTimeAndConditions) {
  host->Start(host->WaitsInThreeWays());
  EXPECT_EQ(TakeLog(), "started") << "Start must run the routine up to its first wait";
  Frame();
  EXPECT_EQ(TakeLog(), "next frame");
  Frame(0.4);
  EXPECT_EQ(TakeLog(), "") << "the routine waits for 0.5 s";
  Frame(0.2);
  EXPECT_EQ(TakeLog(), "half a second later, end of frame [after drawing]");

  const RoutineHandle ended = host->Start(host->EndsAtOnce());
  EXPECT_FALSE(routines.IsRunning(ended));
  routines.Stop(ended);  // does nothing
  TakeLog();

  host->Start(host->WaitsUntilOpen());
  Frame();
  EXPECT_EQ(TakeLog(), "");
  host->open = true;
  Frame();
  EXPECT_EQ(TakeLog(), "open");
}

TEST_F(RoutinesTest, ARoutineThatStopsItselfEndsAtItsNextWait) {
  host->Start(host->StopsItselfAtOnce());
  EXPECT_EQ(TakeLog(), "stopped itself, variable freed");

  host->itself = host->Start(host->StopsItselfAfterAFrame());
  Frame();
  routines.Stop(host->itself);  // must do nothing, as the routine has ended already
  EXPECT_EQ(TakeLog(), "stopped itself, variable freed");
}

// TakesAFrame logs "begun", and a frame later "done".
TEST_F(RoutinesTest, CanWaitForTheEndOfOthers) {
  RoutineHandle other = host->Start(host->TakesAFrame());
  host->Start(host->WaitsFor(other));
  EXPECT_EQ(TakeLog(), "begun");
  Frame();
  EXPECT_EQ(TakeLog(), "done, waiter goes on")
      << "a waiting routine must go on in the frame in which the other one ends";

  other = host->Start(host->TakesAFrame());
  host->Start(host->WaitsFor(other));
  routines.Stop(other);
  EXPECT_EQ(TakeLog(), "begun");
  Frame();
  EXPECT_EQ(TakeLog(), "") << "a routine that waits for a stopped one must end, too, and not go on";
  EXPECT_EQ(routines.Count(), 0u);

  host->Start(host->WaitsForTwoOthers());
  EXPECT_EQ(TakeLog(), "begun");
  Frame();
  EXPECT_EQ(TakeLog(), "done, waited for the first, ended at once, waited for the second");
}

TEST_F(RoutinesTest, AnExceptionEndsTheRoutineThatThrewIt) {
  Log::Quiet(true);
  host->Start(host->Throws());
  EXPECT_EQ(routines.Count(), 1u);
  Frame();  // in which the routine throws
  EXPECT_EQ(routines.Count(), 0u);
}

// The host starts three routines, which wait for the next frame. Two of them run functions of the guest, and
// the third one a static function, which belongs to no object.
TEST_F(RoutinesTest, EndWithTheObjectWhoseFunctionTheyRun) {
  auto guest = std::make_unique<Host>();
  host->Start(guest->TakesAFrame());
  host->Start(guest->HasAVariable());
  host->Start(Host::LooksFor(guest.get()));
  TakeLog();

  routines.EndRoutinesOf(*guest);
  EXPECT_EQ(TakeLog(), "variable freed") << "the local variables of an ended routine must be freed";
  guest.reset();
  Frame();
  EXPECT_EQ(TakeLog(), "object gone") << "only the static function must go on";
}

// EndsItsHost() destroys the host, and then waits for the next frame. It has a local variable that logs when
// it is freed, which shows that the routine has ended.
TEST_F(RoutinesTest, EndWithTheHostThatStartedThem) {
  host->Start(host->EndsItsHost());
  host->Start(host->RunsForever());
  Frame();
  EXPECT_EQ(TakeLog(), "ended its host, variable freed [after drawing]")
      << "the routine must run on to its next wait, and end in the frame's last step";
  Frame();
  EXPECT_EQ(TakeLog(), "");
  EXPECT_EQ(routines.Count(), 0u) << "all routines of a host must end with it";
}

TEST_F(RoutinesTest, RestartWithoutAllocating) {
  constexpr double frame = 0.1;
  // Each of them ends and starts again once a frame.
  for (int i = 0; i < 100; ++i) host->Start(host->RestartsItself(/*secondsBefore=*/frame / 2));
  for (int i = 0; i < 100; ++i) Frame(frame);  // by then, all memory that the routines need is reserved

  const auto before = Memory::Allocations();
  for (int i = 0; i < 1000; ++i) Frame(frame);
  EXPECT_EQ(Memory::Allocations(), before);
  EXPECT_GT(host->count, 100 * 1000) << "100 routines must have restarted in each of more than 1000 frames";
}

}  // namespace
}  // namespace Engine
