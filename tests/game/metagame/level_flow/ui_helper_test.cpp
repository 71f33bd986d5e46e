// Leaving a level, in the whole game.
#include "game/metagame/level_flow/ui_helper.h"

#include "engine/input/input_script.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/events/challenge/challenge_screens_game.h"

namespace QIV {
namespace {

TEST(UIHelper, AsksBeforeLeavingALevelOnlyOnceABubbleWasShot) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  auto& level = dynamic_cast<Gameplay::GameplayService&>(*ServiceLocator::GetGameService()->Gameplay());
  // Polling this also enters a level, because it taps Play whenever that is possible. The level is
  // checked before the launcher, which is asked only while a level exists.
  const auto canShoot = [&] {
    if (WholeGame::CanTap("MetagameUI/Play")) game.Tap("MetagameUI/Play");
    return level.Level() && !ServiceLocator::GetInputService()->IsPaused() &&
           level.LauncherOfLevel().AllowInput();
  };
  const auto isLeft = [&] { return !level.Level(); };

  ASSERT_TRUE(game.Until(canShoot));
  ASSERT_TRUE(game.Tap("TopBar/Settings"));
  ASSERT_TRUE(game.Tap("SettingsUI/Leave"));
  ASSERT_TRUE(game.Until(isLeft, 5));

  ASSERT_TRUE(game.Until(canShoot));
  ASSERT_TRUE(game.ShootFirstBubble());
  ASSERT_TRUE(game.Until(canShoot));
  ASSERT_TRUE(game.Tap("TopBar/Settings"));
  ASSERT_TRUE(game.Tap("SettingsUI/Leave"));
  // That something does not happen can only be seen by letting time pass, so three seconds go by
  // before the check.
  game.Play(3);
  EXPECT_FALSE(isLeft());
  ASSERT_TRUE(game.Tap("Buttons/Confirm"));  // the glowing button continues the level
  game.Play(3);
  EXPECT_FALSE(isLeft());
  // The settings are still open beneath the dialog after Confirm, so Leave can be tapped again
  // without a tap on the top bar.
  ASSERT_TRUE(game.Tap("SettingsUI/Leave"));
  ASSERT_TRUE(game.Tap("Buttons/Cancel"));
  EXPECT_TRUE(game.Until(isLeft, 5));
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(UIHelper, ALevelThatIsLeftCountsAsLostOnlyOnceABubbleWasShot) {
  for (const bool challenge : {false, true}) {
    SCOPED_TRACE(challenge ? "challenge" : "standard");
    ChallengeScreensGame game;
    ASSERT_TRUE(game.Begin({}));
    LivesService::Instance().SetLives(3);
    const int lost = game.User().LostLevels;
    const auto enter = [&] { return challenge ? game.EnterChallengeLevel() : game.EnterLevel(); };

    ASSERT_TRUE(enter());
    // This is the step after the player's consent, so no dialog has to be answered here.
    UI::UIHelper::ConfirmedQuitGameplay(*ServiceLocator::GetGameService());
    ASSERT_TRUE(game.Until([&] { return !game.Level().Level(); }));
    ASSERT_TRUE(game.ReturnsToIsland());
    EXPECT_EQ(game.Lives(), 3);
    EXPECT_EQ(game.User().LostLevels, lost);

    ASSERT_TRUE(enter());
    ASSERT_TRUE(game.ShootFirstBubble());
    UI::UIHelper::ConfirmedQuitGameplay(*ServiceLocator::GetGameService());
    // A lost challenge level costs no life, so 3 stay 3, while a standard level takes them to 2.
    // Both raise the count of lost levels by one.
    EXPECT_EQ(game.Lives(), challenge ? 3 : 2);
    EXPECT_EQ(game.User().LostLevels, lost + 1);
  }
}

TEST(UIHelper, TheBackKeyEndsAimingWithoutAShot) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  const auto& launcher = game.Level().LauncherOfLevel();
  const auto& line = *launcher.Object().Child("Aim")->Get<Gameplay::LauncherPreviewPathRenderer>();
  // Each line of a script names a frame, what the finger or a key does in it, and where.
  const auto play = [&](const char* script) {
    Engine::InputScript::Start("hand", script);
    while (Engine::InputScript::Running()) game.Play(0.1);
    game.Play(0.5);
  };
  // The finger goes down in frame 1 and has moved 20 to the right by frame 20. No "up" follows, so
  // it is still down when the next script presses the back key.
  constexpr const char* aim = "1 down 700,1200\n20 move 720,1200";
  ASSERT_TRUE(game.EnterLevel());
  play(aim);
  EXPECT_FALSE(line.PreviewPoints().empty());
  play("1 key Escape");
  ASSERT_TRUE(game.Until([&] { return !game.Level().Level(); }, 5))
      << "before the first shot, the back key must leave the level";
  // The finger is lifted only after the level is gone, and that late release must not bring the
  // aiming line back.
  play("1 up 720,1200");
  EXPECT_TRUE(line.PreviewPoints().empty());

  ASSERT_TRUE(game.EnterLevel());
  ASSERT_TRUE(game.ShootFirstBubble());
  ASSERT_TRUE(game.Until([&] { return launcher.AllowInput(); }));
  play(aim);
  play("1 key Escape");
  EXPECT_TRUE(line.PreviewPoints().empty());
  play("1 up 720,1200");
  // ShootFirstBubble has made the turn 1. If lifting the finger fired the aimed bubble, it would
  // be 2.
  EXPECT_EQ(game.Level().CurrentTurn(), 1) << "no shot may be fired beneath the dialog";
  ASSERT_TRUE(game.Tap("Buttons/Confirm"));
  EXPECT_TRUE(game.Until([&] { return launcher.AllowInput(); }));
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

}  // namespace
}  // namespace QIV
