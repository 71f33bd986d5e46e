/*
 * Tests what the running game reports and sets up: pause and quit events, delayed calls that
 * follow game time, and templates that are copied only once. Each test builds its own world; the
 * first two place an App in it and play a frame before they check its work.
 */
#include "game/core/app.h"

#include <gtest/gtest.h>

#include "engine/app/app.h"
#include "engine/app/test_world.h"
#include "engine/scene/frame.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"

namespace Vexo {
namespace {

std::string reported;
struct AppListener : Engine::Tracked {
  void Pause(bool paused) { reported += paused ? "paused " : "resumed "; }
  void Quit() { reported += "quit "; }
};

TEST(App, ReportsWhenTheGameIsPausedResumedAndQuit) {
  // Declared outside the block to outlive the world, whose end still calls it with a pause and a
  // quit.
  AppListener listener;
  {
    Engine::TestWorld world;
    world.Place("Game").Add<App>();
    App::OnApplicationPauseEvent().RegisterListener(Engine::Listen<&AppListener::Pause>(&listener));
    App::OnApplicationQuitEvent().RegisterListener(Engine::Listen<&AppListener::Quit>(&listener));
    world.Step();
    EXPECT_TRUE(App::InitializationDone());
    Engine::App::SimulateBackground(/*seconds=*/10);
    EXPECT_EQ(std::exchange(reported, ""), "paused resumed ");
  }  // the end of the world is the end of the game
  EXPECT_EQ(std::exchange(reported, ""), "paused quit ");
}

TEST(RoutineService, DelayedCallsWaitWhileGameTimeStandsStill) {
  Engine::TestWorld world;
  world.Place("Game").Add<App>();
  world.Step();
  auto& service = *ServiceLocator::GetRoutineService();
  int calls = 0;
  service.ExecuteWithDelay([&] { ++calls; }, /*delay=*/2);
  service.StopRoutine(service.ExecuteWithDelay([&] { calls += 100; }, 1));  // must never be called
  service.ExecuteWithDelay({}, 1);                                          // an empty function does no harm
  Engine::Frame::SetTimeScale(0);
  // Three seconds pass in steps of half a second, more than either delay, yet with a time scale of
  // 0 none of it counts.
  world.Play(3, 0.5);
  EXPECT_EQ(calls, 0);
  Engine::Frame::SetTimeScale(1);
  world.Play(3, 0.5);
  EXPECT_EQ(calls, 1);
}

TEST(Bootstrap, OnlyTheFirstOneInARunCopiesItsTemplates) {
  Engine::TestWorld world({{"Clock.tree", "Clock\n"}});
  // The second Start in the same world must find the work done and get no child.
  for (const int copies : {1, 0}) {
    auto& bootstrap = world.Place("Start +Bootstrap templatesToInitialize=[Clock]");
    EXPECT_EQ(int(bootstrap.Children().size()), copies);
    if (copies) {
      EXPECT_EQ(bootstrap.Children()[0]->Name(), "Clock");
    }
  }
}

}  // namespace
}  // namespace Vexo
