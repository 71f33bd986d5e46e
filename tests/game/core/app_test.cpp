#include "game/core/app.h"

#include <gtest/gtest.h>

#include "engine/app/app.h"
#include "engine/app/test_world.h"
#include "engine/scene/frame.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"

namespace Vexo {
namespace {

std::string heard;
struct Ear : Engine::Tracked {
  void Pause(bool paused) { heard += paused ? "pause " : "back "; }
  void Quit() { heard += "quit "; }
};

TEST(App, TellsOfPauseAndQuit) {
  Ear ear;
  {
    Engine::TestWorld world;
    world.Place("Game").Add<App>();
    App::OnApplicationPauseEvent().RegisterListener(Engine::Listen<&Ear::Pause>(&ear));
    App::OnApplicationQuitEvent().RegisterListener(Engine::Listen<&Ear::Quit>(&ear));
    world.Step();
    EXPECT_TRUE(App::InitializationDone());
    Engine::App::SimulateBackground(10);
    EXPECT_EQ(std::exchange(heard, ""), "pause back ");
  }
  EXPECT_EQ(std::exchange(heard, ""), "pause quit ");
}

TEST(RoutineService, CallsLaterInGameTime) {
  Engine::TestWorld world;
  world.Place("Game").Add<App>();
  world.Step();
  auto& service = *ServiceLocator::GetRoutineService();
  int calls = 0;
  service.ExecuteWithDelay([&] { ++calls; }, 2);
  service.StopRoutine(service.ExecuteWithDelay([&] { calls += 100; }, 1));
  service.ExecuteWithDelay({}, 1);
  Engine::Frame::SetTimeScale(0);
  world.Play(3, 0.5);
  EXPECT_EQ(calls, 0);
  Engine::Frame::SetTimeScale(1);
  world.Play(3, 0.5);
  EXPECT_EQ(calls, 1);
}

TEST(Bootstrap, CopiesItsTemplatesOnceInARun) {
  Engine::TestWorld world({{"Clock.tree", "Clock\n"}});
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
