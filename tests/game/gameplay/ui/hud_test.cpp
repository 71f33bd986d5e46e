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

// The middle of the two lower rows is empty, so that shots at angle 0 have a free way up. The
// second row has ten fields and the others eleven.
constexpr const char* smallRack = R"(
  1 1 2 2 3 3 4 4 1 1 2
   1 . . . . . . . . 2
  1 . . . . . . . . . 2)";

TEST(LowBubbleWarning, ShowsItsTextOnlyWhenAShotLeavesFiveBubbles) {
  // The first shot leaves 6 bubbles, which is not yet few enough, and the second leaves 5.
  PlayedLevel level("shots 7", smallRack);
  const Engine::SceneObject& warning = *level.Service().Object().Find("FewBubbles/Word");
  level.ShootColourAtAngle(1, 0);
  EXPECT_FALSE(warning.ActiveSelf());
  level.ShootColourAtAngle(2, 0);
  EXPECT_TRUE(warning.ActiveSelf());
  // The first of these starts happens while the warning of the last shot is still showing, so the
  // start itself must take it away. The second begins with exactly the count that causes the
  // warning, but no shot led to it.
  for (const char* shots : {"shots 7", "shots 5"}) {
    level.Start(shots, smallRack);
    EXPECT_FALSE(warning.ActiveSelf()) << shots << ": no level may begin with the warning";
  }
}

TEST(LowBubbleWarning, ShowsNoTextWhenTheShotThatLeavesFiveBubblesWinsTheLevel) {
  // All four bubbles have the same colour as the shot, so it clears the rack. It is also the shot
  // that goes from 6 to 5 bubbles, which would otherwise bring up the text.
  PlayedLevel level("shots 6", R"(
    1 1 . . . . . . . . .
     1 . . . . . . . . .
    1 . . . . . . . . . .)");
  const Engine::SceneObject& warning = *level.Service().Object().Find("FewBubbles/Word");
  bool shown = false;
  // Looks at the text in each frame, because it could appear and vanish again within the five
  // seconds. A look at the end alone would miss that.
  level.EachFrame = [&] { shown |= warning.ActiveSelf(); };
  level.ShootColourTo(1, {1, 1});
  level.world.Play(5);
  EXPECT_EQ(level.Service().State(), IGameplayService::States::Won);
  EXPECT_FALSE(shown || warning.ActiveSelf());
}

TEST(LowBubbleWarning, EndsWhenTheLevelIsWon) {
  PlayedLevel level("shots 4", smallRack);
  // This test reads the animator's flag on the counter instead of the text. It must be true before
  // the win, or its being false afterwards would prove nothing.
  const auto& count = *level.Service().Object().Find("Hopper/Count")->Get<Engine::Animator>();
  level.ShootColourAtAngle(1, 0);
  EXPECT_TRUE(count.Get<bool>("warning")) << "three remaining bubbles must cause a warning";
  level.Service().InstantWin();
  level.world.Play(5);
  EXPECT_FALSE(count.Get<bool>("warning"));
}

TEST(Hopper, ItsBasketShowsUpToThreeBubblesThatAreNotInTheLauncher) {
  // The basket has 5 - 2 = 3 bubbles at first. Each shot is replaced from the basket, so the
  // rounds see 3, 2, 1 and 0.
  PlayedLevel level("shots 5", smallRack);
  // Of five bubbles, two are in the launcher.
  for (int inBasket = 3; inBasket >= 0; --inBasket) {
    int shown = 0;
    for (const char* bubble : {"Hopper/Left", "Hopper/Middle", "Hopper/Right"})
      shown += level.Service().Object().Find(bubble)->ActiveSelf();
    EXPECT_EQ(shown, inBasket);
    // The rounds shoot the colours 4, 3, 2 and 1, so the shots can't form a group among
    // themselves.
    level.ShootColourAtAngle(1 + inBasket, 0);
  }
}

// The bubble of the kind AnimalBubbleR2 holds a lamb.
TEST(GameplayUI, ShowsTheAnimalToRescue) {
  // The second line of the description gives the letter B its meaning in the drawing below.
  PlayedLevel level("level 1 rescue 1\ndef B AnimalBubbleR2", R"(
    2 . . . . 1 . . . . .
     . . . . . . . . . .
    . . . . . B . . . . .)");
  Engine::SceneObject& hud = Engine::World::Current().Find<GameplayUI>(true)->Object();
  EXPECT_EQ(hud.Find("TopBar/Goal/Icon")->Get<Engine::Image>()->Sprite()->Path(), "bubbles/big/animal-lamb");
}

TEST(GameplayUI, ShowsTheFinalScoreAfterAWin) {
  PlayedLevel level("shots 100", smallRack);
  Engine::SceneObject& hud = Engine::World::Current().Find<GameplayUI>(true)->Object();
  level.Service().InstantWin();
  // Leaves the celebration time to finish, because the shown score must have caught up with the
  // final one.
  level.world.Play(10);
  const std::string shownScore(hud.Find("TopBar/Score/Count")->Get<Engine::Text>()->Value());
  ASSERT_GE(level.host.finalScore, 1000) << "a smaller score is shown without a comma";
  std::string finalScore = std::to_string(level.host.finalScore);
  // Puts the comma before the last three digits, so 12340 becomes "12,340". One comma is enough up
  // to 999,999.
  finalScore.insert(finalScore.size() - 3, ",");  // as in "1,000"
  EXPECT_EQ(shownScore, finalScore);
}

// After a win, the HUD adds a bonus for each bubble that is left, but not for those in the launcher.
TEST(GameplayUI, ShowsABonusOnlyForTheBubblesInTheHopper) {
  PlayedLevel level("shots 7", smallRack);
  ASSERT_EQ(level.Service().Launcher()->FilledSlots(), 2);
  // Starting the celebration directly, without a shot or a win, keeps all other points out of the
  // score. What is shown is then the bonus alone: (7 - 2) * 100 = 500.
  auto& celebration = *level.Service().Object().FindInSubtree<EndLevelCelebration>();
  celebration.Celebrate(/*remainingBubbles=*/7, {BubbleColor::Red});
  celebration.StartCelebration();
  level.world.Play(6);
  Engine::SceneObject& hud = Engine::World::Current().Find<GameplayUI>(true)->Object();
  EXPECT_EQ(hud.Find("TopBar/Score/Count")->Get<Engine::Text>()->Value(), "500")
      << "5 of 7 bubbles are in the hopper, and each is worth 100";
}

TEST(GameplayUI, OnTallScreensKeepsTheTopBarAndTheRackBelowANotchAndTheLauncherAtTheBottom) {
  PlayedLevel level("", smallRack);
  Engine::SceneObject& hud = Engine::World::Current().Find<GameplayUI>(true)->Object();
  const Engine::Camera& camera = *level.Service().Object().Find("Camera")->Get<Engine::Camera>();
  // Measures the four objects in screen pixels, in the order in which `objects` lists them below.
  // The two lists are compared by index, so a change to one needs the same change in the other.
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
  // The safe area ends at 2300 of 2400 pixels, which puts the notch in the uppermost 100. Heights
  // count from the bottom, so what hangs from the top moves by 2300 - 1920 = 380, and what stands
  // at the bottom doesn't move.
  Engine::Screen::SetSafeArea({0, 0, 1080, 2300});
  level.Start("", smallRack);
  const auto after = heights();
  const struct {
    const char* name;
    float expectedMove;  // the screen is 480 pixels taller, but 100 of them are behind the notch
  } objects[] = {{"settings button", 380}, {"top row of the rack", 380}, {"launcher", 0}, {"swap button", 0}};
  for (std::size_t i = 0; i < after.size(); ++i)
    EXPECT_NEAR(after[i] - before[i], objects[i].expectedMove, 2) << objects[i].name;
}

// A toaster is a speaker who appears with a line of text.
TEST(ImageToaster, StandsBelowTheLauncherWithoutCoveringIt) {
  PlayedLevel level("", smallRack);
  const Engine::Camera& camera = *level.Service().Object().Find("Camera")->Get<Engine::Camera>();
  Engine::SceneObject& toaster =
      Engine::Instantiate(Engine::Load<Engine::ObjectTree>("tutorial/Toaster")->Root());
  toaster.SetActive(true);
  constexpr int belowLauncher = -500;          // from the middle of the smallest screen
  constexpr float pixelsBetweenCentres = 150;  // at least
  for (const int height : {1920, 2400}) {
    Engine::Screen::SetSize(1080, height);
    level.Start("", smallRack);
    toaster.Get<Vexo::FTUE::ImageToaster>()->SetYPosition(belowLauncher);
    level.world.Play(1);
    const Engine::Vec3 launcher = level.Service().LauncherOfLevel().GetTransform().Position();
    // The panel's position is already in screen pixels, whereas the launcher stands in the world
    // and has to go through the camera before the two can be compared.
    const float panel = toaster.Find("Place/Panel")->GetTransform().Position().y;  // on the screen
    EXPECT_LT(panel, camera.WorldToScreen(launcher).y - pixelsBetweenCentres) << "screen height " << height;
  }
}

TEST(SettingsIconView, IsHiddenWhileAPowerUpIsLoaded) {
  PlayedLevel level("", smallRack);
  GameplayService& service = level.Service();
  const Engine::SceneObject& icon = Engine::World::Current().Find<SettingsIconView>(true)->Object();
  // A power-up can leave the launcher in two ways, and each must bring the icon back. The second
  // round also shows that the icon can be hidden again after it has returned.
  for (auto* powerUpIsGone : {&service.OnPowerUpPutBack(), &service.OnPowerUpGotRemoved()}) {
    service.OnPowerUpIsRequired().CallListeners({ItemType::PowerUpFireball});
    EXPECT_FALSE(icon.ActiveSelf());
    powerUpIsGone->CallListeners(ItemType::PowerUpFireball);
    EXPECT_TRUE(icon.ActiveSelf());
  }
}

TEST(LevelObjectiveUI, ATapClosesItAfterAWin) {
  Engine::TestWorld world;
  Engine::OpenContent();
  GameplayService& service =
      OpenGameFor(*world.Place("InputHandler +TouchInputHandler").Get<Input::TouchInputHandler>());
  service.StartLevel({Engine::Load<LevelData>("Levels/1")});
  world.Play(6);
  service.OnLevelEnded().CallListeners(true);
  const auto& banner = ServiceLocator::GetUIService()->GetCachedUIContainer<LevelObjectiveUI>();
  // Waits for at most 600 frames and stops in the very frame in which the banner appears, so that
  // the tap comes early in its life.
  for (int i = 0; i < 600 && !banner.Active(); ++i) world.Step();
  ASSERT_TRUE(banner.Active());
  Engine::InputScript::Start("hand", "20 tap 540,1200");  // in frame 20
  // One second includes frame 20, but is shorter than the 2.5 seconds after which the banner
  // closes by itself. So only the tap can have closed it.
  world.Play(1);
  EXPECT_FALSE(banner.Active());
}

}  // namespace
}  // namespace QIV::Gameplay::UI
