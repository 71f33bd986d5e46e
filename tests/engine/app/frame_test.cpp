// The order of a frame's steps, and how its time is counted.
#include <gtest/gtest.h>

#include "engine/animate/tween.h"
#include "engine/app/app.h"
#include "engine/app/pace.h"
#include "engine/app/test_world.h"
#include "engine/physics/physics.h"
#include "engine/scene/frame.h"
#include "engine/system/post.h"
#include "engine/system/settings.h"

namespace Engine {
namespace {

std::string frameLog;
void Tell(std::string_view what) { frameLog += (frameLog.empty() ? "" : " ") + std::string(what); }

struct Early : Behaviour {
  // Order(-100) puts this Update() before the physics step, while that of Witness, which sets no
  // order, follows it; the expected log has "early physics touch update".
  static void Describe(Description<Early>& d) { d.Base<Behaviour>().Order(-100); }
  void Update() override { Tell("early"); }
};

struct Witness : Behaviour, ITouchListener {
  static void Describe(Description<Witness>& d) { d.Base<Behaviour>(); }
  void Started() override { Tell("started"); }
  void PhysicsStep() override { Tell("physics"); }
  void TriggerEntered(Collider&) override { Tell("touch"); }
  void Update() override { Tell("update"); }
  void LateUpdate() override { Tell("late"); }
  void Destroyed() override { Tell("destroyed"); }
  void Called() { Tell("call"); }
  void TweenDone() { Tell("tween"); }
  void Paused(bool paused) { Tell(paused ? "pause" : "back"); }
  // Shows whether App::Quitting() is already true while the listeners of OnQuit() run.
  void Quit() { Tell(App::Quitting() ? "quit" : "not quitting"); }
  Routine Wait() {
    co_await NextFrame();
    Tell("routine");
    co_await EndOfFrame();
    Tell("end");
  }
};

TEST(Frame, GoesThroughItsStepsInOrder) {
  frameLog.clear();
  {
    // The inner scope ends the world before the last expectation, so that the log then holds what
    // its end causes: the witness hears of the pause and of quitting before it is destroyed.
    TestWorld world;
    auto& witness = World::Current().Make("Witness").Add<Witness>();
    World::Current().Make("Early").Add<Early>();
    // Both objects are made without a position, so the trigger and the other collider overlap from
    // the start and the first physics step reports a touch.
    witness.Object().Add<Collider>().SetTrigger(true);
    World::Current().Make("Other").Add<Collider>();
    witness.StartRoutine(witness.Wait());
    witness.CallLater(Listen<&Witness::Called>(&witness), 0);
    Tween::MoveLocal(witness.Object(), {1, 0, 0}, 0).OnDone(Listen<&Witness::TweenDone>(&witness));
    Post([] { Tell("answer"); });
    App::OnPause().Add(Listen<&Witness::Paused>(&witness));
    App::OnQuit().Add(Listen<&Witness::Quit>(&witness));
    world.Step();
    // All but "early" and the posted "answer" are callbacks of the witness. "end" is the end of the frame.
    EXPECT_EQ(frameLog, "answer started early physics touch update call routine tween late end");
    frameLog.clear();
    App::SimulateBackground(3600);
    EXPECT_EQ(frameLog, "pause back");
    frameLog.clear();
  }
  EXPECT_EQ(frameLog, "pause quit destroyed");
}

TEST(Frame, MakesWholePhysicsSteps) {
  TestWorld world;
  World::Current().Make("Witness").Add<Witness>();
  auto steps = [&](double seconds) {
    frameLog.clear();
    world.Step(seconds);
    int n = 0;
    for (auto at = frameLog.find("physics"); at != frameLog.npos; at = frameLog.find("physics", at + 1)) ++n;
    return n;
  };
  // 1/60 has no exact binary form, so over a thousand frames an error that adds up would show as a
  // frame with no step or with two.
  for (int i = 0; i < 1000; ++i) ASSERT_EQ(steps(1 / 60.), 1) << i;
  EXPECT_EQ(steps(1 / 30.), 2);
  EXPECT_EQ(steps(0.01), 0) << "a step takes 1/60 s";
  // 0.01 + 0.01 = 0.02 s holds one step of about 0.0167 s and leaves 0.0033 s.
  EXPECT_EQ(steps(0.01), 1) << "the rest of the last frame must count, too";
  EXPECT_EQ(steps(2), 6) << "a frame must not take more than 0.1 s of game time";
  EXPECT_EQ(steps(1 / 60.), 1) << "time beyond the maximum number of steps must be dropped";
  Engine::Frame::SetTimeScale(0);
  EXPECT_EQ(steps(1), 0);
}

TEST(Frame, RoundsFrameTimesThatAreNearlyWholeStepsAndLimitsLongOnes) {
  // A step takes 1/60 s. Times within 2 ms of whole steps are rounded, and 0.1 s is the most.
  const struct {
    double measured, rounded;
  } cases[] = {{0.0149, 1 / 60.}, {0.0185, 1 / 60.}, {0.0341, 2 / 60.}, {0.0250, 0.0250},
               {0.0014, 0.0014},  {0.0987, 0.1},     {0.7, 0.1}};
  // 0.0149 lies 1.8 ms below one step and is rounded, while 0.0250 is 8.3 ms from both one and two
  // steps and stays. 0.0014 stays although it is within 2 ms of zero, since rounding it to 0 would
  // lose the time of very short frames.
  for (const auto& c : cases) EXPECT_DOUBLE_EQ(Pace::RoundFrameTime(c.measured), c.rounded) << c.measured;
}

}  // namespace
}  // namespace Engine
