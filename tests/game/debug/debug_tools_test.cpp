// The debug menu, its widgets and the cheats, tapped in the whole game.
#include <gmock/gmock.h>

#include "engine/app/app.h"
#include "engine/render/screen.h"
#include "engine/scene/builder.h"
#include "engine/system/device.h"
#include "game/account_game.h"
#include "game/core/i_game_service.h"
#include "game/debug/cheats/cheat_screens.h"
#include "game/debug/cheats/cheat_service.h"
#include "game/debug/cheats/gameplay_cheat_ui.h"
#include "game/debug/hud/console_widget.h"
#include "game/debug/hud/hud_delegate.h"
#include "game/gameplay/contracts/rack_marks.h"
#include "game/gameplay/launcher/hopper.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/game_ftue_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "platform/faults.h"

namespace Quillmoor::Log {
namespace {

namespace CheatService = QIV::CheatService;
using QIV::Backend::UserService;

class DebugTools : public testing::Test {
 protected:
  /// `level` 0: stays on the start screen.
  void Start(bool debug, int level = 0) {
    game.Launch();
    Engine::App::SetDebugBuild(debug);
    Engine::Log::Quiet(true);
    if (level) QIV::LevelPlay::BeginWith(level);
    ASSERT_TRUE(game.Load());
  }
  void OpenMenu() {
    for (int i = 0; i < 3; ++i) {
      EXPECT_FALSE(game.CanTap("Centre/Console"));
      ASSERT_TRUE(game.Tap("HUD/Open"));
    }
  }
  static const std::string& TextAt(std::string_view path) {
    return HUDDelegate::Instance()->Object().Find(path)->Get<Engine::Text>()->Value();
  }
  static QIV::Gameplay::GameplayService& Level() {
    return dynamic_cast<QIV::Gameplay::GameplayService&>(*QIV::ServiceLocator::GetGameService()->Gameplay());
  }

  AccountGame game;
};

TEST_F(DebugTools, AreOffInAReleaseBuild) {
  Start(/*debug=*/false, /*level=*/6);
  ASSERT_TRUE(game.Until([&] { return game.CanTap("TopBar/Settings"); }));
  EXPECT_FALSE(HUDDelegate::Instance());
  EXPECT_FALSE(game.CanTap("LevelCheats/Button"));
  const int gems = UserService::Instance().Gems.Value();
  CheatService::AddGems(100);  // must do nothing
  game.Play(1);
  EXPECT_EQ(UserService::Instance().Gems.Value(), gems);
}

// The debug menu is a ring of buttons around its centre. "HUD/Centre" goes back to the menu above, and
// "HUD/Open" closes all menus. The button Fps shows a widget with the frame rate, and the button History one
// (FPSView) that adds the average of each ten seconds. The button Services shows one with
// buttons of its own ("Buttons/…"), which change the device's network and time. Widgets stay when the menu is
// closed.
TEST_F(DebugTools, TheMenuOpensSubmenusAndWidgetsAndCanChangeTimeAndNetwork) {
  Start(/*debug=*/true);
  OpenMenu();
  ASSERT_TRUE(game.Tap("Centre/Performance"));
  ASSERT_TRUE(game.Tap("Centre/Fps"));
  ASSERT_TRUE(game.Tap("Centre/History"));
  game.Play(/*seconds=*/12, /*frame=*/1 / 16.);
  EXPECT_EQ(TextAt("Widgets/Fps_hud/Value"), "16.0");
  EXPECT_EQ(TextAt("Widgets/FPSView_hud/Rate"), "16 fps");
  EXPECT_EQ(TextAt("Widgets/FPSView_hud/History"), "history :  16 | ");
  ASSERT_TRUE(game.Tap("Centre/Fps"));
  EXPECT_FALSE(HUDDelegate::Instance()->WidgetsRoot().Child("Fps_hud"))
      << "a second tap must remove the widget";

  ASSERT_TRUE(game.Tap("HUD/Centre"));
  EXPECT_EQ(TextAt("Centre/Text"), "Root");
  ASSERT_TRUE(game.Tap("Centre/Services"));
  ASSERT_TRUE(game.Tap("HUD/Open"));
  EXPECT_FALSE(game.CanTap("Centre/Console")) << "one tap must close the whole menu";

  // The widget of Services is still open.
  ASSERT_TRUE(game.Tap("Buttons/Network"));  // switches the network off
  EXPECT_EQ(Engine::Device::Network(), Engine::Reachability::None);
  const auto before = Engine::Clock::TrueUtcMilliseconds();
  ASSERT_TRUE(game.Tap("Buttons/Away a day"));
  game.Step();
  EXPECT_GE(Engine::Clock::TrueUtcMilliseconds() - before, WholeGame::day * 1000);
}

TEST_F(DebugTools, TheConsoleCountsFiltersAndLimitsItsLines) {
  Start(/*debug=*/true);
  game.Play(5);
  OpenMenu();
  ASSERT_TRUE(game.Tap("Centre/Console"));
  ASSERT_TRUE(game.Tap("HUD/Open"));
  auto& console = *HUDDelegate::Instance()->Object().FindInSubtree<Widget::ConsoleWidget>();
  console.ClearLog();
  Engine::Log::Warning(std::string(250, 'w'));
  Engine::Log::Assert("an assert");
  for (int i = 0; i < 999; ++i) Engine::Log::Info("line " + std::to_string(i));
  game.Step();
  // The numbers of messages, warnings and errors, each in its colour.
  EXPECT_EQ(TextAt("Widgets/Console_hud/Minimized/Counts"),
            "<color=#FFFFFF>999</color>/<color=#FFEB04>1</color>/<color=#FF6B6B>1</color>");

  const auto linesInView = [&] {
    std::vector<std::string> lines;
    for (const auto& view : console.Object().Find("Fullscreen/List/Lines")->Children())
      if (view->Active()) lines.push_back(view->Get<Engine::Text>()->Value());
    return lines;
  };
  ASSERT_TRUE(game.Tap("Minimized"));
  game.Step();
  EXPECT_LT(linesInView().size(), 30u) << "only the lines that fit on the screen may be active";
  EXPECT_THAT(linesInView(), testing::Contains("line 998"));

  ASSERT_TRUE(game.Tap("Fullscreen/Errors"));    // shows only errors
  ASSERT_TRUE(game.Tap("Fullscreen/Warnings"));  // shows only warnings
  game.Step();
  // There is one warning. It is cut to 200 letters, but a tap shows all of them.
  EXPECT_THAT(linesInView(), testing::ElementsAre(std::string(200, 'w')));
  ASSERT_TRUE(game.Tap("Lines/Line"));
  EXPECT_THAT(TextAt("Widgets/Console_hud/Fullscreen/Trace"), testing::StartsWith(std::string(250, 'w')));

  ASSERT_EQ(console.Items().size(), 1001u);  // the next line is too many
  Engine::Log::Info("one more");
  EXPECT_EQ(console.Items().size(), 101u)
      << "a full console must keep only the newest 100 lines, and add the new one";
}

TEST_F(DebugTools, CheatsActOnTheLevelAndOnTheAccount) {
  Start(/*debug=*/true, /*level=*/6);
  const auto cheat = [&](std::string_view button) {
    return game.Tap("LevelCheats/Button", 40) && game.Tap(button);
  };
  ASSERT_TRUE(cheat("Actions/Ten"));
  EXPECT_EQ(Level().Hopper().RemainingBubbles(), 10 + Level().Launcher()->FilledSlots())
      << "ten bubbles must be left, besides those in the launcher";

  const int gems = UserService::Instance().Gems.Value();
  ASSERT_TRUE(game.Tap("ProgressCheats/Button"));
  ASSERT_TRUE(game.Tap("Buttons/100 gems"));
  EXPECT_TRUE(game.Until([&] { return UserService::Instance().Gems.Value() == gems + 100; }, 5));
  ASSERT_TRUE(game.Tap("Buttons/Unlimited lives"));
  EXPECT_TRUE(CheatService::HasUnlmitedLives());
  ASSERT_TRUE(game.Tap("Buttons/Unlimited lives"));
  EXPECT_FALSE(CheatService::HasUnlmitedLives());
  ASSERT_TRUE(game.Tap("MetagameCheatUI/Close"));

  bool done = false;
  Platform::Faults::Of(Platform::Service::Backend).FailNext(5);
  CheatService::AddItem("Fireball", [&] { done = true; });
  EXPECT_TRUE(game.Until([&] { return done && !Vexo::LoadingScreen::IsSpinnerActive(); }, 5))
      << "the callback must be called after failures, too";
  Platform::Faults::Clear();

  ASSERT_TRUE(cheat("Actions/Win"));
  static constexpr int level7 = 6;  // the account counts levels from 0
  EXPECT_TRUE(game.Until([] { return UserService::Instance().CurrentLevel == level7; }))
      << "after the win of level 6, the player must be at level 7";
  EXPECT_THAT(game.Errors(), testing::IsEmpty());
}

TEST_F(DebugTools, TheCheatThatChangesTheLevelEndsTheTutorialsAtLevel5) {
  Start(/*debug=*/true, /*level=*/6);
  const std::string script =
      "Tutorials +LevelEventHandler +FTUEService flow=Flow contextual=Contextual\n"
      "  Flow\n    FTUEEndFTUE +FlowElement\n  Contextual";
  auto& tutorials = *Engine::World::Current()
                         .Place(Engine::BuildTemplate({"Steps.tree", script}))
                         .Get<QIV::FTUE::FTUEService>();
  QIV::ServiceLocator::SetFTUEService(&tutorials);
  // All steps are completed, except the one that ends the tutorials.
  tutorials.Progress().LoadProgress(Vexo::FTUE::Progress::Factory::CreateFTUEStepDictionary(
      /*defaultState=*/true, std::array{QIV::FTUE::FTUEStep::FTUEEndFTUE}));

  for (const int index : {3, 4}) {  // levels 4 and 5
    ASSERT_TRUE(
        game.Until([] { return Level().State() == QIV::Gameplay::IGameplayService::States::Playing; }));
    QIV::CheatScreens::ShowForCurrentScreen();
    game.Play(1);
    QIV::ServiceLocator::GetUIService()
        ->GetCachedUIContainer<QIV::Gameplay::UI::GameplayCheatUI>()
        .ChangeLevel(index);
    EXPECT_EQ(UserService::Instance().CurrentLevel, index);
    EXPECT_EQ(QIV::FTUE::TutorialSteps::IsComplete(QIV::FTUE::FTUEStep::FTUEEndFTUE), index == 4);
  }
}

TEST_F(DebugTools, MarksOfTheRackDoNoHarmOnTheIslandWhereThereIsNone) {
  Start(/*debug=*/true, /*level=*/6);
  ASSERT_TRUE(game.Until([&] { return game.CanTap("TopBar/Settings"); }));
  OpenMenu();
  ASSERT_TRUE(game.Tap("Centre/Marks"));
  ASSERT_TRUE(game.Tap("HUD/Open"));  // closes the menu
  EXPECT_TRUE(QIV::Gameplay::RackMarks::Shown());

  QIV::ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/false);
  EXPECT_TRUE(game.Until([&] { return game.CanTap("MetagameUI/Play"); }));
  EXPECT_THAT(game.Errors(), testing::IsEmpty());
}

TEST_F(DebugTools, TheCheatButtonOnTheIslandAddsGemsAndResetsTheProgress) {
  Start(/*debug=*/true, /*level=*/6);
  ASSERT_TRUE(game.Until([&] { return game.CanTap("TopBar/Settings"); }));
  QIV::ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/false);  // goes to the island
  ASSERT_TRUE(game.Tap("MetagameUI/Cheats/Button"));
  const int gems = UserService::Instance().Gems.Value();
  ASSERT_TRUE(game.Tap("Buttons/100 gems"));
  EXPECT_TRUE(game.Until([&] { return UserService::Instance().Gems.Value() == gems + 100; }, 5));

  UserService::Instance().SaveUserData();
  ASSERT_TRUE(game.EmptyQueue());
  ASSERT_TRUE(game.Tap("Buttons/Reset progress"));
  EXPECT_TRUE(game.Until([&] { return game.CanTap("MetagameUI/Play"); }, 5));
  game.Play(5);
  // The backend's data must be reset, too, or the old progress would come back.
  UserService::Instance().ImportPlayFabUserData(game.FetchFromBackend(), /*forcePlayfabDataCopy*/ false,
                                                /*processUserData*/ true);
  EXPECT_EQ(UserService::Instance().CurrentLevel, 0);
  EXPECT_THAT(game.Errors(), testing::IsEmpty());
}

}  // namespace
}  // namespace Quillmoor::Log
