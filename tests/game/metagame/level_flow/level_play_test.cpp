// What levels change on the player's account, in the whole game.
#include "game/metagame/level_flow/level_play.h"

#include <set>

#include "engine/app/app.h"
#include "engine/ui/text.h"
#include "game/account_game.h"
#include "game/backend/actions/currency_actions.h"
#include "game/backend/actions/tuning_actions.h"
#include "game/gameplay/ui/level_objective_ui.h"
#include "game/metagame/level_flow/post_game_ui.h"
#include "game/metagame/level_flow/ui_helper.h"
#include "game/ui/ui_service.h"
#include "platform/faults.h"

namespace QIV {
namespace {

// The level host is looked up anew on each call, because Kill and Launch replace the running game.
// Call it only while a game runs, since the result is dereferenced without a check.
Gameplay::ILevelHost& HostOfLevels() { return *Engine::World::Current().Find<LevelPlay>(true); }

const RewardData& RewardsOfGame() { return *ServiceLocator::GetBackendService()->GetRewardData(); }
/// Coins for a won level whose data list no other reward.
int CoinsOfAWin() { return RewardsOfGame().DefaultLevelReward().at(0).amount; }

// Entering a level takes a life at once, on the device and on the backend. The win must give it
// back and pay its coins by the time WinLevel returns, because the kill follows directly.
TEST(LevelPlay, SavesAWinAndReturnsItsLifeBeforeTheResultIsShown) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  const int coinsBefore = game.User().Coins.Value();
  ASSERT_TRUE(game.EnterLevel());
  EXPECT_EQ(game.Lives(), game.allLives - 1);
  EXPECT_EQ(game.LivesOnBackend(), game.allLives - 1);

  game.SetOnline(false);  // so only the files can keep the win
  ASSERT_TRUE(game.WinLevel());
  const int coins = game.User().Coins.Value();
  // This is a lower bound, because the score of the win may add bonus coins.
  EXPECT_GE(coins, coinsBefore + CoinsOfAWin());
  EXPECT_EQ(game.Lives(), game.allLives);
  game.Kill();

  // In the offline round, level, coins and lives can only come from the files. In the online round
  // the older account on the backend must not replace them.
  for (const bool online : {false, true}) {
    game.Launch();
    game.SetOnline(online);
    ASSERT_TRUE(game.Until([] { return ServiceLocator::GetGameService(); }));
    EXPECT_EQ(game.User().CurrentLevel, 1);
    EXPECT_EQ(game.User().Coins.Value(), coins);
    EXPECT_EQ(game.Lives(), game.allLives);
  }
  // Checked after the loop, because the win can reach the backend only in the online round.
  EXPECT_EQ(game.CoinsOnBackend(), coins);
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(LevelPlay, KeepsAWinAndAllItsCoinsIfTheGameIsKilledDuringTheCelebration) {
  int coins = 0;
  // The order matters: the round without a kill measures the coins that the killed round must also
  // reach.
  for (const bool killed : {false, true}) {
    SCOPED_TRACE(killed ? "killed during the celebration" : "not killed");
    AccountGame game;
    ASSERT_TRUE(game.Start());
    ASSERT_TRUE(game.EnterLevel());
    if (killed) {
      using Gameplay::EndLevelCelebration;
      const auto& celebration = *game.Level().Object().FindInSubtree<EndLevelCelebration>();
      // The end of the level is signalled by hand, so that the test can stop in the middle of the
      // celebration. The win must be stored by then, since nothing after the kill can add it.
      game.Level().OnLevelEnded().CallListeners(/*won=*/true);
      ASSERT_TRUE(
          game.Until([&] { return celebration.CurrentState() == EndLevelCelebration::State::Celebrating; }));
      game.Kill();
      ASSERT_TRUE(game.Start());
    } else {
      ASSERT_TRUE(game.WinLevel());
      coins = game.User().Coins.Value();
    }
    EXPECT_EQ(game.User().CurrentLevel, 1);
    EXPECT_EQ(game.User().Coins.Value(), coins) << "a kill must cost none of the win's coins";
    EXPECT_EQ(game.Lives(), game.allLives);
    EXPECT_EQ(game.CoinsOnBackend(), coins);
    EXPECT_EQ(game.LivesOnBackend(), game.allLives);
  }
}

// Each round lets GrantWin write 0, 1, 2 or 3 times before the simulated kill. After the restart,
// level and coins must agree, wherever the writes stopped.
TEST(LevelPlay, SavesAllOfAWinOrNothingIfTheGameIsKilledWhileSaving) {
  std::set<int> levelsReached;
  for (int writes = 0; writes < 4; ++writes) {
    SCOPED_TRACE("killed after " + std::to_string(writes) + " writes");
    AccountGame game;
    ASSERT_TRUE(game.Start());
    ASSERT_TRUE(game.EnterLevel());
    const int coinsBefore = game.CoinsOnBackend();
    Engine::Log::Quiet(true);
    Engine::Simulation::Kill(writes);  // after so many more writes to files
    HostOfLevels().GrantWin(
        {*game.Level().Level(), Gameplay::GameplayMode::Standard, /*won=*/true, /*finalScore=*/0});
    game.Kill();
    ASSERT_TRUE(game.Start());
    // A new account starts at level 0, so CurrentLevel is also the number of wins that were saved.
    // It is 0 with no coins added, or 1 with the coins of one win. The final score of 0 keeps
    // bonus coins out of this sum.
    EXPECT_EQ(game.CoinsOnBackend(), coinsBefore + CoinsOfAWin() * game.User().CurrentLevel)
        << "the level must count if, and only if, its coins were paid";
    levelsReached.insert(game.User().CurrentLevel);
  }
  // This guards the range of the loop. If saving a win came to need more than three writes, each
  // round could end at level 0, and the loop would have to run further.
  EXPECT_EQ(levelsReached, (std::set{0, 1}))
      << "some kills must come before the win is saved, and some after";
}

TEST(LevelPlay, PaysByLevelAndScoreInStandardModeOnly) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.EnterLevel());
  using Mode = Gameplay::GameplayMode;
  // The bonus counts the steps that the score has gone beyond. A score of step + 1 earns one
  // bonus, and 3 * step - 1 earns two, because it is beyond 2 * step but not beyond 3 * step.
  const int step = RewardsOfGame().BonusCoinsPointStep(), bonus = RewardsOfGame().BonusCoinsPerPointStep();
  // A score of exactly one step earns no bonus. A level's own rewards replace the usual coins of a win.
  const struct {
    Mode mode;
    int score;
    std::vector<Reward> ownRewards;
    int coins;
  } cases[] = {{Mode::Standard, step, {}, CoinsOfAWin()},
               {Mode::Standard, step + 1, {}, CoinsOfAWin() + bonus},
               {Mode::Standard, 3 * step - 1, {{ItemType::Coins, 3}}, 3 + 2 * bonus},
               {Mode::DailyChallenge, 9000, {}, 0}};
  for (const auto& c : cases) {
    // Read again in each round, because the coins of the earlier cases stay on the account.
    const int coins = game.User().Coins.Value();
    game.User().CurrentLevel = 0;  // each case wins the first level
    // The cases share one level, so an empty list also removes the rewards that the case before
    // has set.
    game.Level().Level()->SetRewards(c.ownRewards);
    HostOfLevels().GrantWin({*game.Level().Level(), c.mode, /*won=*/true, c.score});
    EXPECT_EQ(game.User().Coins.Value(), coins + c.coins) << c.score;
    EXPECT_EQ(game.CoinsOnBackend(), coins + c.coins);
    // A win in the daily challenge must leave the progress through the standard levels as it is.
    EXPECT_EQ(game.User().CurrentLevel, c.mode == Mode::Standard ? 1 : 0);
  }
}

TEST(LevelPlay, ALevelHasTheNumberOfBubblesThatItsTuningSets) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  game.User().CurrentLevel = 3;  // counted from 0, so the next level is level 4
  constexpr int bubbles = 33;
  // The entry for level 1 comes first, so code that took the first entry, whatever its level,
  // would give 40 instead of 33.
  game.User().TunedHoppers = {{.l = 1, .h = 40}, {.l = 4, .h = bubbles}};  // level and size of its hopper
  EXPECT_EQ(HostOfLevels().LevelToPlay(Gameplay::GameplayMode::Standard).tunedHopperSize, bubbles);
}

TEST(LevelPlay, TheLastLevelIsPlayedAgainUntilLevelsAreAdded) {
  constexpr auto mode = Gameplay::GameplayMode::Standard;
  AccountGame game;
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.EnterLevel());
  const int count = game.Backend().GetAllLevelData()->Count();
  // CurrentLevel counts from 0 and level ids count from 1. The value count therefore lies one past
  // the last level, and LevelToPlay must fall back to the level whose id is count.
  game.User().CurrentLevel = count;  // all levels are won
  EXPECT_EQ(HostOfLevels().LevelToPlay(mode).level->LevelId(), count);

  // The account stands at count, so adding one would give count + 1. When a level is added, its
  // index is count, and the player would miss it.
  HostOfLevels().GrantWin({*game.Level().Level(), mode, /*won=*/true, /*finalScore=*/0});
  EXPECT_EQ(game.User().CurrentLevel, count) << "another win must not skip the first level that is added";
}

// Some players get the same levels in another order.
TEST(LevelPlay, ShowsALevelsPlaceInThePlayersOrderButReportsItsIdAndVersion) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  // The order is changed before the level is entered, so that both the level and its banner come
  // from the new order.
  game.Backend().ChangeLevelData(
      Engine::Load<Backend::AllLevelData>("LevelData/AllLevelData_LEVEL_FUNNEL_A"));
  constexpr int seventhLevel = 6, itsId = 8;  // in this order, level 8 comes seventh
  game.User().CurrentLevel = seventhLevel;
  ASSERT_TRUE(game.EnterLevel());
  const auto textOn = [](const Vexo::UIContainer& screen, const char* path) {
    return std::string(screen.Object().Find(path)->Get<Engine::Text>()->Value());
  };
  Vexo::UIService& screens = *ServiceLocator::GetUIService();
  EXPECT_EQ(textOn(screens.GetCachedUIContainer<Gameplay::UI::LevelObjectiveUI>(), "Banner/Level"),
            "Level 7");
  // Offline, the report of the level's end stays in the queue, where the test can read it below.
  game.SetOnline(false);  // the report waits
  ASSERT_TRUE(game.WinLevel());
  // The win has already moved the account on by one, so a label made from the new CurrentLevel
  // would say "Level 8". It must name the level that was just won.
  EXPECT_EQ(textOn(screens.GetCachedUIContainer<Gameplay::UI::PostGameUI>(), "Panel/Standard/Ribbon/Label"),
            "Level 7 done!");

  const auto reports = game.Queue().Waiting<TuningSystemLevelEndAction>();
  ASSERT_EQ(reports.size(), 1u);
  EXPECT_EQ(reports[0]->Record().level, itsId);
  // The remainder drops the 100 of a staging build: 103 gives 3. A missing version gives 0 on
  // either kind of build, since 100 also leaves 0.
  const int version = reports[0]->Record().version % 100;  // staging builds add 100 to the levels' version
  EXPECT_GT(version, 0) << "the report must contain the version";
}

TEST(LevelPlay, ALostLifeComesBackAfterHalfAnHourEvenIfTheGameWasClosed) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.EnterLevel());
  game.Level().OnLevelEnded().CallListeners(/*won=*/false);
  ASSERT_TRUE(game.EnterLevel());
  EXPECT_EQ(game.User().LostLevels, 1);
  EXPECT_EQ(game.Lives(), game.allLives - 2) << "one for the lost level, and one for the next";
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
  // The second call must change nothing. If it returned a life again, the lost level would cost
  // nothing and all lives would be back.
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
  EXPECT_EQ(game.Lives(), game.allLives - 1)
      << "a level left before the first shot must return its life, but only once";
  // The changes to the lives must reach the backend before the game closes, so that the launches
  // below start from settled numbers.
  ASSERT_TRUE(game.EmptyQueue());

  // The life comes back after 1800 seconds.
  for (const auto& [seconds, lives] : {std::pair{1750, game.allLives - 1}, {50, game.allLives}}) {
    game.Quit();
    // The time passes between Quit and Launch, while no game runs. The waits add up: after 1750
    // seconds the life is still missing, and the next 50 complete the 1800.
    game.Wait(seconds);
    game.Launch();
    ASSERT_TRUE(game.Until([] { return ServiceLocator::GetGameService(); }));
    EXPECT_EQ(game.Lives(), lives);
  }
}

TEST(LevelPlay, ReturnsTheLifeIfTheGameWasClosedBeforeTheFirstShot) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  // Restarts the game and waits until a level can be entered. The condition also taps the start
  // screen's button once it can be tapped, because the game doesn't get past that screen by
  // itself.
  const auto startAgain = [&](bool killed) {
    killed ? game.Kill() : game.Quit();
    game.Launch();
    return game.Until([&] {
      if (game.CanTap("StartScreen/Play")) game.Tap("StartScreen/Play");
      return ServiceLocator::GetGameService() && game.CanTap("MetagameUI/Play");
    });
  };
  // After a kill, the game can only return the life at its next start, from what it had stored
  // while the level ran.
  for (const bool killed : {false, true}) {
    SCOPED_TRACE(killed ? "killed" : "closed");
    ASSERT_TRUE(game.EnterLevel());
    ASSERT_EQ(game.Lives(), game.allLives - 1);
    ASSERT_TRUE(startAgain(killed));
    EXPECT_EQ(game.Lives(), game.allLives);
    EXPECT_EQ(game.LivesOnBackend(), game.allLives);
  }

  // A level takes its life in LevelBegan. Another call, as for a new level, is followed by a kill in the same
  // frame.
  constexpr auto mode = Gameplay::GameplayMode::Standard;
  ASSERT_TRUE(game.EnterLevel());
  // No Step runs between this call and the kill. If the taken life were only recorded in a later
  // frame, the next start wouldn't know that it has to return one.
  LevelPlay::Current().LevelBegan(
      {.level = LevelPlay::Current().GetCurrentLevelData(mode), .mode = mode, .restart = false});
  ASSERT_TRUE(startAgain(/*killed=*/true));
  EXPECT_EQ(game.Lives(), game.allLives) << "a kill in the frame that takes the life must return it";

  ASSERT_TRUE(game.EnterLevel());
  // The first shot is the limit: from then on, closing the game no longer returns the life.
  ASSERT_TRUE(game.ShootFirstBubble());
  ASSERT_TRUE(startAgain(/*killed=*/false));
  EXPECT_EQ(game.Lives(), game.allLives - 1) << "a level that was played must cost a life";
}

TEST(LevelPlay, ReturnsALifeAtMostOnceIfTheGameIsKilledWhileSaving) {
  for (int writes = 0; writes < 4; ++writes) {
    SCOPED_TRACE("killed after " + std::to_string(writes) + " writes");
    AccountGame game;
    ASSERT_TRUE(game.Start());
    // The number is below the full lives, so that a life returned twice shows as 4. With full
    // lives, the upper limit could hide it.
    constexpr int livesBefore = 3;
    LivesService::Instance().SetLives(livesBefore);
    ASSERT_TRUE(game.EnterLevel());
    // With an empty queue, the writes counted below belong to the return of the life and not to
    // earlier requests.
    ASSERT_TRUE(game.EmptyQueue());
    Engine::Log::Quiet(true);
    Engine::Simulation::Kill(writes);  // after so many more writes to files
    LevelPlay::Current().ReturnLifeIfLeftEarly();
    game.Step();
    game.Kill();
    ASSERT_TRUE(game.Start());
    ASSERT_TRUE(game.Until([] { return AccountGame::CanTap("MetagameUI/Play"); }));
    // The level took one of three lives. A kill may leave 2 or bring back 3, so only a gain is an
    // error.
    EXPECT_LE(game.Lives(), livesBefore);
  }
}

// The number of lives goes from 3 to 2 on the first device, to full on the tablet, and back to 3
// on the first device while it is offline. Once online, the refill must win, because it is newer
// than the loss of the life.
TEST(LevelPlay, ReturningALifeKeepsTheRefillOfASecondDevice) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  game.User().ToNextLevel(17);
  game.User().SaveUserData();
  LivesService::Instance().SetLives(3);
  const std::string deviceId = game.User().DeviceId();
  ASSERT_TRUE(game.EnterLevel());
  ASSERT_EQ(game.LivesOnBackend(), 2);
  game.Quit();
  // The two waits of 120 seconds set the loss, the refill and the return clearly apart, by more
  // than the minute that the backend tolerates between times.
  game.Wait(120);

  // The player refills the lives on a tablet.
  game.LaunchWithAccountOf(deviceId, "tablet");
  ASSERT_TRUE(game.Load());
  LivesService::Instance().SetLives(game.allLives);
  ASSERT_TRUE(game.EmptyQueue());
  game.Quit();
  game.Wait(120);

  // The first device returns the life of its level before it hears of the refill.
  game.Launch();
  // Offline before Load, so that the first device can't learn of the refill before it returns its
  // life.
  game.SetOnline(false);
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.Tap("StartScreen/Play"));
  ASSERT_TRUE(game.Until([] { return AccountGame::CanTap("MetagameUI/Play"); }));
  EXPECT_EQ(game.Lives(), 3) << "the life that the level took must be back";
  game.SetOnline(true);
  EXPECT_TRUE(game.Until([&] { return game.Lives() == game.allLives; }, 60));
  // The 3 lives of the first device must not have overwritten the refill on the backend either.
  EXPECT_EQ(game.LivesOnBackend(), game.allLives);
}

// The level with index 17 is won while the account already stands at 19. Adding one to the account
// would give 20 and skip a level, and storing the level after the won one would go back to 18.
TEST(LevelPlay, AWinSkipsNoLevelIfAnotherDeviceIsFurtherMeanwhile) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  game.User().CurrentLevel = 17;
  ASSERT_TRUE(game.EnterLevel());
  game.User().CurrentLevel = 19;  // as after a pull
  ASSERT_TRUE(game.WinLevel());
  EXPECT_EQ(game.User().CurrentLevel, 19);
}

TEST(LevelPlay, ReturnsALifeEvenWhileItsLossIsStillBeingSent) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  game.SetOnline(false);
  ASSERT_TRUE(game.EnterLevel());  // takes a life, which the backend doesn't hear of yet
  // When the player gets the life back, the game sends the number of lives with the time of the loss. This
  // time is old by then, and the backend ignores numbers that are more than a minute older than its own.
  constexpr double longerThanAMinute = 120;
  Engine::App::SimulateBackground(longerThanAMinute);

  // The slow backend keeps the request for the loss running long enough for the player to quit
  // during it. The delay must be set before the game goes online.
  Platform::Faults::Of(Platform::Service::Backend).SetDelay(1);
  game.SetOnline(true);
  const auto isSendingLoss = [&] { return !game.Queue().Running<PlayFabSetLivesAction>().empty(); };
  ASSERT_TRUE(game.Until(isSendingLoss));

  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());  // before the first shot, this costs no life
  Platform::Faults::Clear();

  EXPECT_EQ(game.LivesOnBackend(), game.allLives);
  EXPECT_EQ(game.Lives(), game.allLives);
}

TEST(LevelPlay, GivingUpCostsALifeEvenIfABubbleWasOnlyGivenToTheChargeBar) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  // The level has to be one with a charge bar, since the test taps it.
  game.User().CurrentLevel = 17;
  ASSERT_TRUE(game.EnterLevel());
  ASSERT_TRUE(game.Tap("ChargeBar/Touch"));
  ASSERT_TRUE(game.Until([&] { return game.Level().CurrentTurn() == 1; }));
  // A turn has been played, so this opens a dialog instead of leaving the level at once, as it
  // does before the first turn.
  UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
  ASSERT_TRUE(game.Tap("ConfirmUI2Buttons/Cancel"));  // "Give up"
  // The level is gone once its pointer is null. The life is checked after that.
  ASSERT_TRUE(game.Until([&] { return !game.Level().Level(); }));
  EXPECT_EQ(game.Lives(), game.allLives - 1) << "giving up must cost a life, as the dialog says";
}

TEST(LevelPlay, DoesNotThreatenAPlayerWithUnlimitedLivesWithALostLife) {
  // The unlimited lives last 3600 seconds, so 4000 seconds away end them during the level. The
  // dialog must go by whether the level took a life when it began, not by whether lives are
  // unlimited now.
  for (const double secondsAway : {0., 4000.}) {
    SCOPED_TRACE(secondsAway > 0 ? "unlimited lives end during the level" : "unlimited lives last");
    AccountGame game;
    ASSERT_TRUE(game.Start());
    game.User().CurrentLevel = 17;
    // Set before EnterLevel, so that the level begins without taking a life.
    game.User().SetCheatUnlimitedLivesTime(ServerNow(), 3600);
    ASSERT_TRUE(game.EnterLevel());
    // This gives a bubble to the charge bar, which counts as a turn like a shot.
    ASSERT_TRUE(game.Tap("ChargeBar/Touch"));
    ASSERT_TRUE(game.Until([&] { return game.Level().CurrentTurn() == 1; }));
    if (secondsAway > 0) Engine::App::SimulateBackground(secondsAway);
    UI::UIHelper::QuitGameplay(*ServiceLocator::GetGameService());
    const Vexo::UIContainer* dialog = ServiceLocator::GetUIService()->GetTopUIContainer();
    EXPECT_EQ(dialog->Object().Find("Panel/Body")->Get<Engine::Text>()->Value(),
              Engine::Terms::Get("Gameplay/QuitTextEvent"))
        << "the dialog must not speak of a lost life";
    ASSERT_TRUE(game.Tap("ConfirmUI2Buttons/Cancel"));  // "Give up"
    ASSERT_TRUE(game.Until([&] { return !game.Level().Level(); }));
    EXPECT_EQ(game.Lives(), game.allLives);
  }
}

TEST(LevelPlay, ShowsALostLifeOnlyAfterALevelThatTookOne) {
  for (const bool tookLife : {true, false}) {
    SCOPED_TRACE(tookLife ? "limited lives" : "unlimited lives, which end during the level");
    AccountGame game;
    ASSERT_TRUE(game.Start());
    game.User().CurrentLevel = 17;
    if (!tookLife) game.User().SetCheatUnlimitedLivesTime(ServerNow(), /*durationInSeconds=*/3600);
    ASSERT_TRUE(game.EnterLevel());
    // Both rounds are away for 4000 seconds. That ends the 3600 seconds of unlimited lives, and it
    // is also longer than the 1800 seconds in which a life comes back. So neither the current
    // lives nor the current time limit tells what the level took.
    Engine::App::SimulateBackground(4000);

    game.Level().InstantLose();
    ASSERT_TRUE(game.Until([&] { return game.CanTap("ConfirmLevelFailUI/Anywhere"); }));
    const Vexo::UIContainer* screen = ServiceLocator::GetUIService()->GetTopUIContainer();
    const bool showsInfinity = screen->Object().Find("Panel/Heart/Life/Endless")->ActiveSelf();
    EXPECT_EQ(showsInfinity, !tookLife) << "the screen shows either a lost life or the infinity symbol";
  }
}

// The wait for the next life starts when EnterLevel takes one. The late answer to a second loss
// must not start it again, although the game was in the background meanwhile.
TEST(LevelPlay, APauseDuringARequestDoesNotDelayTheNextLife) {
  AccountGame game;
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.EnterLevel());
  // The delay below applies to the next answer, so no older request may be left to use it up.
  ASSERT_TRUE(game.EmptyQueue());
  Platform::Faults::Of(Platform::Service::Backend).DelayNextAnswers(1, /*seconds=*/0.1);
  LivesService::Instance().ConsumeLives(1);
  // This step lets the request start, so that the pause falls between the request and its answer.
  game.Step();
  Engine::App::SimulateBackground(900);
  ASSERT_TRUE(game.EmptyQueue());
  // Of 1800 seconds, 900 are left after the pause. A wait that started again with the answer would
  // be near 1800. The tolerance of 20 covers the time that the other steps take.
  EXPECT_NEAR(LivesService::Instance().NextLifeGainInSeconds(), 900, 20)
      << "half of the 1800 seconds until the next life must have passed";
}

}  // namespace
}  // namespace QIV
