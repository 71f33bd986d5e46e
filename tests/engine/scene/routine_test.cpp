#include "engine/scene/routine.h"

#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/base/memory.h"
#include "engine/scene/frame.h"

namespace Engine {
namespace {

std::string steps;
struct Guard {
  char c;
  ~Guard() { steps += c; }
};

struct Host : Tracked {
  RoutineHandle mine;
  bool open = false;
  int count = 0;
  RoutineHandle Start(Routine r) { return Routines::Current().Start(*this, std::move(r)); }
  Routine Steps() {
    steps += 'a';
    co_await NextFrame();
    steps += 'b';
    co_await Seconds(0.5f);
    steps += 'c';
    co_await EndOfFrame();
    steps += 'd';
  }
  Routine NoWait() {
    steps += 'n';
    co_return;
  }
  Routine StopsItselfEarly() {
    Guard g{'g'};
    Routines::Current().StopAll(*this);
    steps += 's';
    co_await NextFrame();
    steps += '!';
  }
  Routine StopsItselfLate() {
    Guard g{'g'};
    co_await NextFrame();
    Routines::Current().Stop(mine);
    steps += 's';
    co_await NextFrame();
    steps += '!';
  }
  Routine KillsHost() {
    Guard g{'g'};
    co_await NextFrame();
    MarkDestroyed();
    steps += 'k';
    co_await NextFrame();
    steps += '!';
  }
  Routine Throws() {
    co_await NextFrame();
    throw std::runtime_error("inside");
  }
  Routine Waits(RoutineHandle h) {
    co_await Ended(h);
    steps += 'w';
  }
  Routine Child() {
    steps += '1';
    co_await NextFrame();
    steps += '2';
  }
  Routine Parent() {
    co_await Ended(Start(Child()));
    steps += '3';
    co_await Ended(Start(NoWait()));
    steps += '4';
  }
  Routine Condition() {
    co_await Until([this] { return open; });
    steps += 'o';
  }
  Routine Again(float pause, std::string name) {
    co_await Seconds(pause);
    ++count;
    if (!open) Start(Again(pause, name));
  }
  Routine Forever() {
    for (;;) {
      ++count;
      co_await NextFrame();
    }
  }
  static Routine Outlives(Ref<Host> host, std::string name) {
    co_await NextFrame();
    steps += host ? name : "gone";
  }
};

class RoutinesTest : public testing::Test {
 protected:
  void SetUp() override { steps.clear(); }
  void Frame(double dt = 0.1) {
    Engine::Frame::Advance(dt);
    steps += '|';
    routines.Step(false);
    steps += ',';
    routines.Step(true);
  }
  std::string Said() { return std::exchange(steps, {}); }
  Routines& routines = Routines::Current();
  std::unique_ptr<Host> h = std::make_unique<Host>();
};

TEST_F(RoutinesTest, WaitForFramesTimeAndConditions) {
  h->Start(h->Steps());
  EXPECT_EQ(Said(), "a") << "Start must run the routine up to its first wait";
  Frame();
  EXPECT_EQ(Said(), "|b,");
  Frame(0.4), Frame(0.2);
  EXPECT_EQ(Said(), "|,|c,d");
  const auto done = h->Start(h->NoWait());
  EXPECT_FALSE(routines.IsRunning(done));
  routines.Stop(done);
  Said();
  h->Start(h->Condition());
  Frame();
  h->open = true;
  Frame();
  EXPECT_EQ(Said(), "|,|o,");
}

TEST_F(RoutinesTest, MayStopThemselvesAndEachOther) {
  h->Start(h->StopsItselfEarly());
  EXPECT_EQ(Said(), "sg") << "a routine that stops itself must run on to its next wait and end there";
  h->mine = h->Start(h->StopsItselfLate());
  Frame(), routines.Stop(h->mine);
  EXPECT_EQ(Said(), "|sg,");
  h->mine = h->Start(h->Child());
  h->Start(h->Waits(h->mine));
  Frame();
  EXPECT_EQ(Said(), "1|2w,") << "a waiting routine must go on in the frame in which the other one ends";
  h->mine = h->Start(h->Child());
  h->Start(h->Waits(h->mine));
  routines.Stop(h->mine);
  Frame();
  EXPECT_EQ(Said(), "1|,");
  EXPECT_EQ(routines.Count(), 0u) << "waiting for a stopped routine must end";
  h->Start(h->Parent());
  Frame();
  EXPECT_EQ(Said(), "1|23n4,");
  Log::Quiet(true);
  h->Start(h->Throws());
  Frame();
  EXPECT_EQ(routines.Count(), 0u);
}

TEST_F(RoutinesTest, EndWithTheirHostAndTheirOwnObject) {
  auto guest = std::make_unique<Host>();
  h->Start(guest->Child());
  h->Start(guest->StopsItselfLate());
  h->Start(Host::Outlives(guest.get(), "x"));
  routines.EndRoutinesOf(*guest);
  EXPECT_EQ(Said(), "1g");
  guest.reset();
  Frame();
  EXPECT_EQ(Said(), "|gone,");
  h->Start(h->KillsHost());
  h->Start(h->Forever());
  Frame(), Frame();
  EXPECT_EQ(Said(), "|k,g|,");
  EXPECT_EQ(routines.Count(), 0u);
}

TEST_F(RoutinesTest, RestartWithoutAllocating) {
  for (int i = 0; i < 100; ++i) h->Start(h->Again(0.05f, "short"));
  for (int i = 0; i < 100; ++i) Frame(), steps.clear();
  const auto before = Memory::Allocations();
  for (int i = 0; i < 1000; ++i) Frame(), steps.clear();
  EXPECT_EQ(Memory::Allocations(), before);
  EXPECT_GT(h->count, 100000);
}

}  // namespace
}  // namespace Engine
