// From the icon to the start screen, with the packed content.
#include <gtest/gtest.h>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/input/input_script.h"
#include "engine/scene/scenes.h"
#include "engine/system/device.h"
#include "engine/system/files.h"
#include "game/app/app.h"
#include "game/app/start_screen_ui.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/level_flow/post_game_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/loading_screen_progress.h"
#include "game/ui/ui_service.h"

namespace QIV {
namespace {

/// Where the player would: in the middle of the button.
void Tap(Engine::TestWorld& world, const char* name) {
  const auto* button = Engine::World::Current().FindByName(name);
  ASSERT_TRUE(button) << name;
  Engine::Rect& rect = *Engine::Rect::Of(*button);
  const Engine::Camera* camera = rect.GetCanvas()->GetCamera();
  Engine::Vec3 at = button->GetTransform().PointToWorld(Engine::Vec3(rect.Area().Centre(), 0));
  if (camera) at = camera->WorldToScreen(at);
  Engine::InputScript::Start("tap", "1 tap " + std::to_string(int(at.x)) + ',' + std::to_string(int(at.y)));
  world.Play(0.1);
}

/// Fails until the player tries again.
struct Doorbell : Vexo::LoadingScreenProgressPart {
  static void Describe(Engine::Description<Doorbell>& d) { d.Base<LoadingScreenProgressPart>(); }
  void StartProgression() override { SetProgressState(ProgressStates::Error); }
  void ProgressionRestarted() override { SetProgress(1), SetProgressState(ProgressStates::Done); }
};
ENGINE_REGISTER(Doorbell);

TEST(Start, GoesOnWhenThePlayerTriesAgain) {
  Engine::TestWorld world;
  Engine::OpenContent();
  Engine::Template<Vexo::LoadingScreenProgress>::Load("start/Loading").Instantiate();
  bool done = false;
  Vexo::LoadingScreenProgress::Show([&] { done = true; },
                                    {{1, world.Place("Bell +Doorbell").Get<Doorbell>()}});
  world.Play(0.2);
  EXPECT_EQ(Vexo::LoadingScreenProgress::State(), Vexo::LoadingScreenProgress::States::ErrorHandling);
  Tap(world, "Retry");
  world.Play(1);
  EXPECT_TRUE(done);
  EXPECT_FALSE(Vexo::LoadingScreenProgress::IsActive());
}

TEST(Start, LeadsFromTheTermsToPlay) {
  Engine::TestWorld world;
  Engine::Device::SetNetwork(Engine::Reachability::None);
  Engine::OpenContent();
  Engine::LoadScene("PreBoot");
  world.Play(1);
  EXPECT_FALSE(Engine::World::Current().Find<App>()) << "nobody has accepted the terms";
  // The list of bundles is missing at first.
  const std::string package = Engine::Files::Package();
  Engine::Files::SetPackage("nowhere");
  Tap(world, "Accept");
  const auto failed = [] { return Engine::World::Current().FindByName("Retry"); };
  for (int i = 0; i < 5000 && !failed(); ++i) world.Step();
  Engine::Files::SetPackage(package);
  Tap(world, "Retry");
  for (int i = 0; i < 5000 && Vexo::LoadingScreenProgress::IsActive(); ++i) world.Step();
  ASSERT_FALSE(Vexo::LoadingScreenProgress::IsActive());
  const auto top = [] {
    return dynamic_cast<UI::StartScreenUI*>(ServiceLocator::GetUIService()->GetTopUIContainer());
  };
  ASSERT_TRUE(top());
  EXPECT_EQ(top()->CurrentState(), Vexo::UIContainer::State::Open);

  Tap(world, "Play");
  EXPECT_TRUE(Vexo::LoadingScreen::IsActive());
  const auto until = [&world](const auto& holds) {
    for (int i = 0; i < 1800 && !holds(); ++i) world.Step();
    return holds();
  };
  auto* level = Engine::World::Current().Find<Gameplay::GameplayService>(true);
  ASSERT_TRUE(level);
  const auto playable = [level] {
    return !Vexo::LoadingScreen::IsActive() && !ServiceLocator::GetInputService()->IsPaused() &&
           level->LauncherOfLevel().AllowInput();
  };
  ASSERT_TRUE(until(playable)) << "the first level waits for a shot";
  const int first = level->Level()->LevelId();

  // Won: its result, and on to the next one. Lost: the same once more. Left: the start screen.
  const auto screen = [] { return ServiceLocator::GetUIService()->GetTopUIContainer(); };
  level->OnLevelEnded().CallListeners(true);
  const auto result = [&] { return dynamic_cast<Gameplay::UI::PostGameUI*>(screen()); };
  ASSERT_TRUE(until([&] { return result() && result()->CurrentState() == Vexo::UIContainer::State::Open; }));
  result()->OnContinueButtonClicked();
  ASSERT_TRUE(until([&] { return level->Level() && level->Level()->LevelId() == first + 1 && playable(); }));
  level->OnLevelEnded().CallListeners(false);
  ASSERT_TRUE(
      until([&] { return level->State() == Gameplay::GameplayService::States::Playing && playable(); }));
  EXPECT_EQ(level->Level()->LevelId(), first + 1);
  screen()->BackButtonPressed();
  ASSERT_TRUE(until([&] { return top() && !Vexo::LoadingScreen::IsActive(); })) << "back at the start screen";
  EXPECT_FALSE(level->Level());
}

}  // namespace
}  // namespace QIV
