// The HUD and the banner in a level as it is played.
#include "../played_level.h"
#include "engine/input/input_script.h"
#include "engine/render/screen.h"
#include "game/core/ids/item_type.h"
#include "game/core/input/touch_input_handler.h"
#include "game/gameplay/level/end_level_celebration.h"
#include "game/gameplay/ui/gameplay_ui.h"
#include "game/gameplay/ui/level_objective_ui.h"
#include "game/gameplay/ui/settings_icon_view.h"
#include "game/tutorial/toasters.h"

namespace QIV::Gameplay::UI {
namespace {

constexpr const char* columnsOfTwo = R"(
  1 1 2 2 3 3 4 4 1 1 2
   1 . . . . . . . . 2
  1 . . . . . . . . . 2)";

TEST(LowBubbleWarning, ShowsItsTextOnlyWhenAShotLeavesFive) {
  PlayedLevel level("shots 7", columnsOfTwo);
  const Engine::SceneObject& text = *level.Service().Object().Find("FewBubbles/Word");
  level.ShootColourAtAngle(1, 0);
  EXPECT_FALSE(text.ActiveSelf());
  level.ShootColourAtAngle(2, 0);
  EXPECT_TRUE(text.ActiveSelf());
  for (const char* shots : {"shots 7", "shots 5"}) {
    level.Start(shots, columnsOfTwo);
    EXPECT_FALSE(text.ActiveSelf()) << shots;
  }
}

TEST(LowBubbleWarning, IsSilentWhenTheWinningShotLeavesFive) {
  PlayedLevel level("shots 6", R"(
    1 1 . . . . . . . . .
     1 . . . . . . . . .
    1 . . . . . . . . . .)");
  const Engine::SceneObject& text = *level.Service().Object().Find("FewBubbles/Word");
  bool shown = false;
  level.EachFrame = [&] { shown |= text.ActiveSelf(); };
  level.ShootColourTo(1, {1, 1});
  level.world.Play(5);
  EXPECT_EQ(level.Service().State(), IGameplayService::States::Won);
  EXPECT_FALSE(shown || text.ActiveSelf());
}

TEST(LowBubbleWarning, CalmsDownWhenTheLevelIsWon) {
  PlayedLevel level("shots 4", columnsOfTwo);
  const auto& count = *level.Service().Object().Find("Hopper/Count")->Get<Engine::Animator>();
  level.ShootColourAtAngle(1, 0);
  EXPECT_TRUE(count.Get<bool>("warning"));
  level.Service().InstantWin();
  level.world.Play(5);
  EXPECT_FALSE(count.Get<bool>("warning"));
}

TEST(Hopper, ShowsInItsBasketWhatIsNotOnTheLauncher) {
  PlayedLevel level("shots 5", columnsOfTwo);
  for (int inBasket = 3; inBasket >= 0; --inBasket) {
    int seen = 0;
    for (const char* bubble : {"Hopper/Left", "Hopper/Middle", "Hopper/Right"})
      seen += level.Service().Object().Find(bubble)->ActiveSelf();
    EXPECT_EQ(seen, inBasket);
    level.ShootColourAtAngle(1 + inBasket, 0);
  }
}

TEST(GameplayUI, ShowsTheLevelsAnimalAndCountsTheBonusUpToTheFinalScore) {
  PlayedLevel level("level 1 rescue 1\ndef B AnimalBubbleR2", R"(
    2 . . . . 1 . . . . .
     . . . . . . . . . .
    . . . . . B . . . . .)");
  Engine::SceneObject& hud = Engine::World::Current().Find<GameplayUI>(true)->Object();
  EXPECT_EQ(hud.Find("TopBar/Goal/Icon")->Get<Engine::Image>()->Sprite()->Path(), "bubbles/big/animal-lamb");

  level.Service().OnLevelEnded().CallListeners(true);
  level.world.Play(10);
  std::string shown(hud.Find("TopBar/Score/Count")->Get<Engine::Text>()->Value());
  ASSERT_GE(level.host.finalScore, 1000);
  EXPECT_EQ(shown, std::to_string(level.host.finalScore).insert(shown.size() - 4, ","));
}

TEST(GameplayUI, CountsNoBonusForLoadedBubblesWhenTheCelebrationStartsAtOnce) {
  PlayedLevel level("shots 7", columnsOfTwo);
  ASSERT_EQ(level.Service().Launcher()->FilledSlots(), 2);
  auto& celebration = *level.Service().Object().FindInSubtree<EndLevelCelebration>();
  celebration.Celebrate(7, {BubbleColor::Red});
  celebration.StartCelebration();  // normally once the last bubble has fallen
  level.world.Play(6);
  Engine::SceneObject& hud = Engine::World::Current().Find<GameplayUI>(true)->Object();
  EXPECT_EQ(hud.Find("TopBar/Score/Count")->Get<Engine::Text>()->Value(), "500");
}

TEST(GameplayUI, KeepsTheCountersAndTheRackBelowANotchAndTheLauncherAtTheLowerEdge) {
  PlayedLevel level("", columnsOfTwo);
  Engine::SceneObject& hud = Engine::World::Current().Find<GameplayUI>(true)->Object();
  const Engine::Camera& camera = *level.Service().Object().Find("Camera")->Get<Engine::Camera>();
  const auto heights = [&] {
    const auto of = [&](const Engine::SceneObject& o) {
      return camera.WorldToScreen(o.GetTransform().Position()).y;
    };
    level.world.Play(2);
    return std::array{of(*hud.Find("TopBar/Settings")), of(level.Field(0, 0).Object()),
                      of(level.Service().LauncherOfLevel().Object()), of(*hud.Find("BottomBar/Swap"))};
  };
  Engine::Screen::SetSize(1080, 1920);
  const auto before = heights();
  Engine::Screen::SetSize(1080, 2400);
  Engine::Screen::SetSafeArea({0, 0, 1080, 2300});
  level.Start("", columnsOfTwo);
  const auto after = heights();
  const float moved[] = {380, 380, 0, 0};
  for (std::size_t i = 0; i < after.size(); ++i) EXPECT_NEAR(after[i] - before[i], moved[i], 2) << i;
}

TEST(ImageToaster, LeavesTheLauncherInSightWhenItStandsBelow) {
  PlayedLevel level("", columnsOfTwo);
  const Engine::Camera& camera = *level.Service().Object().Find("Camera")->Get<Engine::Camera>();
  Engine::SceneObject& toaster =
      Engine::Instantiate(Engine::Load<Engine::ObjectTree>("tutorial/Toaster")->Root());
  toaster.SetActive(true);
  for (const int height : {1920, 2400}) {
    Engine::Screen::SetSize(1080, height);
    level.Start("", columnsOfTwo);
    toaster.Get<Vexo::FTUE::ImageToaster>()->SetYPosition(-500);
    level.world.Play(1);
    const Engine::Vec3 launcher = level.Service().LauncherOfLevel().GetTransform().Position();
    const float panel = toaster.Find("Place/Panel")->GetTransform().Position().y;  // on the screen
    EXPECT_LT(panel, camera.WorldToScreen(launcher).y - 150) << height;
  }
}

TEST(SettingsIconView, StepsAsideWhileAPowerUpIsArmed) {
  PlayedLevel level("", columnsOfTwo);
  GameplayService& service = level.Service();
  const Engine::SceneObject& icon = Engine::World::Current().Find<SettingsIconView>(true)->Object();
  for (auto* gone : {&service.OnPowerUpPutBack(), &service.OnPowerUpGotRemoved()}) {
    service.OnPowerUpIsRequired().CallListeners({ItemType::PowerUpFireball});
    EXPECT_FALSE(icon.ActiveSelf());
    gone->CallListeners(ItemType::PowerUpFireball);
    EXPECT_TRUE(icon.ActiveSelf());
  }
}

TEST(LevelObjectiveUI, GoesWithATapAfterAWin) {
  Engine::TestWorld world;
  Engine::OpenContent();
  GameplayService& service =
      OpenGameFor(*world.Place("InputHandler +TouchInputHandler").Get<Input::TouchInputHandler>());
  service.StartLevel({Engine::Load<LevelData>("Levels/1")});
  world.Play(6);
  service.OnLevelEnded().CallListeners(true);
  const auto& banner = ServiceLocator::GetUIService()->GetCachedUIContainer<LevelObjectiveUI>();
  for (int i = 0; i < 600 && !banner.Active(); ++i) world.Step();
  ASSERT_TRUE(banner.Active());
  Engine::InputScript::Start("hand", "20 tap 540,1200");
  world.Play(1);
  EXPECT_FALSE(banner.Active());
}

}  // namespace
}  // namespace QIV::Gameplay::UI
