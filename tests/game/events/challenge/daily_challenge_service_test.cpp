// The rules of the daily challenge: offline, with calendars of the tests' own and without its screens.
#include "game/events/challenge/daily_challenge_service.h"

#include "engine/app/app.h"
#include "engine/system/files.h"
#include "game/backend/actions/reward_actions.h"
#include "game/core/time/time_provider_service.h"
#include "game/events/challenge/save_daily_challenge_player_action.h"
#include "game/events/i_event_screens.h"
#include "game/metagame/islands/island_game.h"
#include "game/metagame/islands/scripted_events.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/level_flow/ui_helper.h"
#include "game/util/file_helper.h"
#include "game/util/script_localization.h"
#include "platform/crash_reports_for_tests.h"
#include "platform/faults.h"
#include "platform/notifications/embedded_notifications.h"

namespace com::kvib::qiv::service {
namespace {

using Engine::Json;
using QIV::Gameplay::GameplayMode;
using Theme = data::DailyChallengeThemeId;
using Texts = std::vector<std::string>;
constexpr double hour = 3600;
constexpr double secondsBetweenExchanges = 150;  // with the time server

/// Returns the date so many hours after the first start of a test's game.
std::string DateAt(double hours) {
  return Vexo::ToIso8601(Vexo::DateTime(
      std::chrono::milliseconds(Engine::Simulation::defaultDate + std::llround(hours * hour * 1000))));
}

Json EntryOf(const std::string& id, double fromHour, double toHour, const Texts& themes = {"Bees", "Moles"}) {
  return {{"id", id}, {"startDateUtc", DateAt(fromHour)}, {"endDateUtc", DateAt(toHour)}, {"themes", themes}};
}

/// Returns a configuration: challenges from level 12 on, two levels a theme, and a tutorial of five hours.
std::string ConfigOf(const std::vector<Json>& entries) {
  Json config = Json::parse(R"({"activated": true, "availableFromLevel": 12, "signPostAvailableFromLevel": 11,
      "notifyBeforeTheEndInSeconds": 3600, "tutorialTheme": "UFO", "tutorialLevels": [1001, 1002],
      "tutorialDurationInSeconds": 18000, "themes": [
        {"theme": "Bees", "rewardItemId": "DailyChallengeRewardBees", "levels": [1006, 1007]},
        {"theme": "Moles", "rewardItemId": "DailyChallengeRewardMoles", "levels": [1011, 1012]}]})");
  config["dailyChallenges"] = entries;
  return config.dump();
}

struct NoScreens : QIV::IEventScreens {
  Vexo::UIContainer* ShowOverview(float) override { return nullptr; }
  bool ShowContinueOffer(int, const Answer&, const Answer&) override { return false; }
  bool ShowDontLeave(const Action&) override { return false; }
  bool ShowEndOfChallenge(const Action&, ChallengeTheme) override { return false; }
  bool ShowNoMoreChallenges(const Action&, ChallengeTheme) override { return false; }
  bool ShowChallengeIntroduction(const Action&) override { return false; }
  bool ShowCollectionMain() override { return false; }
  bool ShowCollectionIntroduction(const Action&) override { return false; }
};

struct ChallengeRules : IslandGame {
  static DailyChallengeService& Service() { return DailyChallengeService::Instance(); }
  static const DailyChallengeService::Player& Record() { return Service().PlayerData().value(); }
  static std::string CurrentId() { return Service().IsRunning() ? Service().DailyChallenge()->Id : "none"; }

  /// Begins on the island: before level 11, or, with a `record`, after the tutorial and before level 21.
  testing::AssertionResult Begin(const std::vector<Json>& entries, const std::string& record = {}) {
    if (auto arrived = Arrive(); !arrived) return arrived;
    if (auto emptied = EmptyQueue(); !emptied) return emptied;
    SetOnline(false);
    Play(0.1);
    DoWithoutScreens();
    Service().DeserializeRemotePlayerData(record);
    Service().DeserializeRemoteConfig(ConfigOf(entries));
    if (!record.empty()) User().CurrentLevel = 20;
    User().SaveUserData();
    Service().StartDailyChallenge(/*forceStart=*/false);
    return testing::AssertionSuccess();
  }
  testing::AssertionResult BeginPastTutorial(const std::vector<Json>& entries) {
    return Begin(entries, R"({"Id": "long ago", "Completed": true})");
  }
  /// Launches the game offline, and plays up to the start screen.
  testing::AssertionResult Relaunch() {
    Launch();
    SetOnline(false);
    auto loaded = Load();
    if (loaded) DoWithoutScreens();
    return loaded;
  }
  /// Saves the record as another device of the account would.
  void SaveOnBackend(const std::string& record) {
    bool saved = false;
    QIV::Backend::BackendClient::Instance().Call(
        "UpdateUserData", {{"Data", {{"DailyChallenge", record}}}}, [&](const Json&) { saved = true; },
        [](const QIV::Backend::PlayFabError&) {});
    ASSERT_TRUE(Until([&] { return saved; }));
  }
  Json RecordOnBackend() { return Json::parse(*FetchFromBackend().FindUserData("DailyChallenge")); }
  void DoWithoutScreens() {
    QIV::IEventScreens::Set(&noScreens);
    QIV::Metagame::IIslandEvents::Join(&noEvents);
    Service().OnDailyChallengeEnded.Clear();
    Service().OnDailyChallengeEnded.RegisterListener(Engine::Listen<&ChallengeRules::Ended>(this));
  }
  void Ended(const DailyChallengeService::Challenge& challenge) { ended.push_back(challenge.Id); }

  /// Returns the level's id.
  static int StartLevel(GameplayMode mode = GameplayMode::DailyChallenge) {
    Service().SetIsIntroDialogDone(true);
    QIV::ServiceLocator::GetGameService()->OnGameplayStarted().CallListeners(mode);
    return Level().Level()->LevelId();
  }
  static int PlayLevel(bool won, GameplayMode mode = GameplayMode::DailyChallenge) {
    const int id = StartLevel(mode);
    Level().OnLevelEnded().CallListeners(won);
    return id;
  }
  static Texts RewardsInQueue() {
    Texts rewards;
    for (const auto* action : Queue().Waiting<action::PlayFabAddRewardAction>())
      rewards.push_back(action->Record().Id + ' ' + action->Record().ItemId);
    return rewards;
  }

  Texts ended;
  NoScreens noScreens;
  ScriptedEvents noEvents;
};

TEST(DailyChallengeRecords, ReportBrokenEntriesAndReadTheOthers) {
  Engine::TestWorld world;
  CrashReportsForTests reports;
  Json noStart = EntryOf("b", 0, 1, {});
  noStart["startDateUtc"] = "";
  vo::dailychallenge::DailyChallengeConfigVO config;
  Engine::FromJsonText(config, ConfigOf({EntryOf("a", 0, 1, {"UFO", "ufo", "Bees"}), noStart}));
  EXPECT_EQ(config.DailyChallenges()[0].Themes(), (std::vector{Theme::UFO, Theme::Bees}));
  EXPECT_EQ(config.DailyChallenges()[1].EndDateUtc(), Vexo::minDateTime)
      << "without a valid start, a challenge must never run";
  EXPECT_EQ(reports.Take(), (Texts{"Daily Challenge theme does not exists! | The theme ufo does not exists!",
                                   "Daily Challenge start and/or end date is broken! | \"\" is not a date"}));

  DailyChallengeService::Player written{.TutorialEndUtc = Vexo::ParseDateTime(DateAt(1))}, read;
  Engine::FromJsonText(read, Engine::ToJsonText(written));
  EXPECT_EQ(read.ToString(), written.ToString());
  EXPECT_EQ(reports.Take(), Texts{});
}

// The tutorial begins with the win of level 11, has the levels 1001 and 1002, and lasts 5 hours. EntryOf has
// the hours from now in which a challenge runs.
TEST(DailyChallenge, BeginsWithATutorialInPlaceOfTheFirstDaysChallenge) {
  ChallengeRules game;
  ASSERT_TRUE(game.Begin({EntryOf("today", -1, 2), EntryOf("tomorrow", 2, 26)}));
  auto& service = game.Service();
  EXPECT_TRUE(service.ShowSignPost());
  game.PlayLevel(/*won=*/false, GameplayMode::Standard);
  EXPECT_FALSE(service.PlayerData());
  game.PlayLevel(/*won=*/true, GameplayMode::Standard);
  EXPECT_EQ(game.CurrentId(), "tutorial");
  EXPECT_NEAR(service.TimeLeft(), 5 * hour, 1);
  game.User().ToNextLevel();
  EXPECT_TRUE(service.IsAbleToPlay());
  EXPECT_FALSE(service.ShowSignPost());

  EXPECT_EQ(game.PlayLevel(/*won=*/true), 1001);
  EXPECT_EQ(game.PlayLevel(/*won=*/true), 1002);
  EXPECT_TRUE(game.Record().Completed);
  EXPECT_EQ(service.CurrentLevelId(), 0);
  EXPECT_EQ(service.EndedDailyChallengeThemeId(), Theme::UFO);
  EXPECT_EQ(game.RewardsInQueue(), Texts{"tutorial:UFO DailyChallengeTutorialReward"});
  // Without a screen to show, the callback must run at once.
  int continued = 0;
  service.ShowEndOfChallengeUI([&] { ++continued; });  // no popup opens
  service.ShowEndOfChallengeUI([&] { ++continued; });  // nothing is pending
  EXPECT_EQ(continued, 2);

  // Today's challenge would end in 2 hours. The tutorial stands for it until then.
  Engine::App::SimulateBackground(hour);
  EXPECT_EQ(game.CurrentId(), "tutorial");
  Engine::Clock::Skip(hour);
  game.Step();
  EXPECT_EQ(game.Record().Id, "tomorrow");
  EXPECT_TRUE(service.IsAbleToPlay());
  EXPECT_EQ(service.EndedDailyChallengeThemeId(), Theme::None);
}

// The themes are Bees and Moles. Bees usually has the levels 1006 and 1007, but today only 1021. Moles has
// 1011 and 1012. PlayLevel returns the level's id.
TEST(DailyChallenge, HasOneThemeAfterTheOtherAndEndsWithTheFirstLoss) {
  Json today = EntryOf("today", -1, 2);
  today["themeOverrides"] = Json::parse(R"([{"theme": "Bees", "rewardItemId": "", "levels": [1021]}])");
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({today, EntryOf("tomorrow", 2, 26)}));
  const int lives = game.Lives();
  EXPECT_EQ(game.PlayLevel(/*won=*/true), 1021);
  EXPECT_EQ(game.RewardsInQueue(), Texts{"today:Bees DailyChallengeRewardBees"});
  EXPECT_EQ(game.Service().VisibleDailyChallenge()->Theme, Theme::Bees);
  EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::None);
  EXPECT_EQ(game.PlayLevel(/*won=*/true), 1011);

  game.Kill();
  ASSERT_TRUE(game.Relaunch());
  EXPECT_TRUE(game.Service().IsAbleToPlay());
  ASSERT_TRUE(game.AwaitIsland());
  EXPECT_EQ(game.PlayLevel(/*won=*/false), 1012);
  EXPECT_FALSE(game.Service().IsAbleToPlay());
  EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::Moles);
  EXPECT_EQ(game.RewardsInQueue().size(), 1u);
  EXPECT_EQ(game.Lives(), lives) << "a lost challenge must cost no life";
  EXPECT_EQ(game.User().CurrentLevel, 20) << "a challenge must not change the player's own level";

  Engine::App::SimulateBackground(2 * hour);
  EXPECT_EQ(game.PlayLevel(/*won=*/true), 1006) << "the override must last only one day";
}

// EntryOf has the hours from now in which a challenge runs.
TEST(DailyChallenge, RunsByTheServersClockAndNotByTheDevices) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("first", 1, 2), EntryOf("second", 2, 4),
                                      EntryOf("within", 3, 5), EntryOf("after a gap", 6, 7)}));
  EXPECT_EQ(game.Service().TimeLeftFormated(), "-");
  Engine::Clock::SetDeviceError(std::llround(2.5 * hour * 1000), 0);
  Engine::App::SimulateBackground(1);
  game.Play(0.1);
  EXPECT_EQ(game.CurrentId(), "none");

  // Each step takes an hour, in turn in the background and in the running game.
  bool inBackground = false;
  for (const char* id : {"first", "second", "second", "within", "none", "after a gap", "none"}) {
    (inBackground = !inBackground) ? Engine::App::SimulateBackground(hour) : Engine::Clock::Skip(hour);
    game.Step(), game.Step();
    EXPECT_EQ(game.CurrentId(), id);
    EXPECT_EQ(game.Service().IsAbleToPlay(), game.Service().IsRunning()) << id;
  }
  EXPECT_EQ(game.ended, (Texts{"first", "second", "within", "after a gap"}));
}

// The device's clock is 3 hours ahead, so tomorrow's challenge seems to run.
TEST(DailyChallenge, GoesBackToTodaysChallengeWhenTheServerCorrectsAClockThatWasAhead) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", -1, 2), EntryOf("tomorrow", 2, 26)}));
  Engine::Clock::SetDeviceError(0, std::llround(3 * hour * 1000));
  Engine::App::SimulateBackground(1);
  game.Step();
  EXPECT_EQ(game.CurrentId(), "tomorrow");

  Platform::Faults::Of(Platform::Service::Backend).FailNext(1000);
  game.SetOnline(true);
  EXPECT_TRUE(game.Until([&] { return game.CurrentId() == "today"; }, secondsBetweenExchanges + 1));
  EXPECT_TRUE(game.Service().IsAbleToPlay());
}

// The player has won a level of today's challenge. Then the game starts offline with a clock that is 3 hours
// ahead, so today's challenge seems to be over. Once online, it must go on where it was.
TEST(DailyChallenge, KeepsItsProgressWhenTheClockWasAheadAtAnOfflineStart) {
  for (const bool isOnBackend : {false, true})
    for (const bool isKilled : {false, true})   // before the time server has answered
      for (const double nextStart : {2, 10}) {  // by the wrong clock, the next one has begun or not
        SCOPED_TRACE(testing::Message() << "on backend: " << isOnBackend << ", killed: " << isKilled
                                        << ", next challenge in " << nextStart << " h");
        ChallengeRules game;
        ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", -1, 2), EntryOf("next", nextStart, 20)}));
        game.PlayLevel(/*won=*/true);
        if (isOnBackend) {
          game.SetOnline(true);
          ASSERT_TRUE(game.Until([&] { return game.RecordOnBackend()["LevelIndex"] == 1; }));
        }
        game.Launch();
        game.SetOnline(false);
        // The device was switched on a second ago, so it no longer knows the time of the server.
        const auto sinceBoot = 1000 - Engine::Clock::TrueUtcMilliseconds();
        Engine::Clock::SetDeviceError(std::llround(3 * hour * 1000), sinceBoot);
        ASSERT_TRUE(game.Load());
        game.DoWithoutScreens();
        ASSERT_TRUE(game.AwaitIsland());
        EXPECT_EQ(game.CurrentId(), nextStart == 2 ? "next" : "none");

        if (isKilled) {
          game.Kill();
          game.Launch();
          ASSERT_TRUE(game.Load());
          game.DoWithoutScreens();
          ASSERT_TRUE(game.AwaitIsland());
        }
        game.SetOnline(true);
        ASSERT_TRUE(game.Until([&] { return game.CurrentId() == "today"; }));
        game.Play(1);
        EXPECT_TRUE(game.Service().IsAbleToPlay());
        EXPECT_EQ(game.Record().LevelIndex, 1);
        EXPECT_EQ(game.RecordOnBackend(), Json::parse(Engine::ToJsonText(game.Record())));
      }
}

// The tutorial is lost, and today's challenge follows it. Twice, the game starts offline with a clock that is
// many hours ahead, so tomorrow's challenge seems to run. Once online, today's must go on where it was.
TEST(DailyChallenge, KeepsItsProgressWhenAWrongClockHadEndedItAfterTheTutorial) {
  ChallengeRules game;
  ASSERT_TRUE(game.Begin({EntryOf("today", -1, 12), EntryOf("tomorrow", 12, 60)}));
  game.PlayLevel(/*won=*/true, GameplayMode::Standard);
  game.User().ToNextLevel();
  game.User().SaveUserData();
  game.PlayLevel(/*won=*/false);
  for (const int levelsWon : {0, 1}) {
    game.Launch();
    game.SetOnline(false);
    // The device was switched on a second ago, so it no longer knows the time of the server.
    const auto sinceBoot = 1000 - Engine::Clock::TrueUtcMilliseconds();
    Engine::Clock::SetDeviceError(std::llround((levelsWon + 1) * 14 * hour * 1000), sinceBoot);
    ASSERT_TRUE(game.Load());
    game.DoWithoutScreens();
    ASSERT_TRUE(game.AwaitIsland());
    EXPECT_EQ(game.CurrentId(), "tomorrow");

    game.SetOnline(true);
    ASSERT_TRUE(game.Until([&] { return game.CurrentId() == "today"; }));
    EXPECT_EQ(game.Record().LevelIndex, levelsWon);
    game.PlayLevel(/*won=*/true);
  }
}

// The tutorial is played while the device's clock is a month ahead. The next challenge must not wait for a
// month.
TEST(DailyChallenge, BeginsInTimeAfterATutorialWhoseDateWasAMonthAhead) {
  ChallengeRules game;
  ASSERT_TRUE(game.Begin({EntryOf("today", -1, 2), EntryOf("tomorrow", 2, 26)}));
  constexpr double month = 30 * 24 * hour;
  Engine::Clock::SetDeviceError(0, std::llround(month * 1000));
  game.PlayLevel(/*won=*/true, GameplayMode::Standard);
  game.User().ToNextLevel();
  game.PlayLevel(/*won=*/false);
  EXPECT_TRUE(game.Record().Failed);

  Engine::Clock::SetDeviceError(0, 0);
  Platform::Faults::Of(Platform::Service::Backend).FailNext(1000);
  game.SetOnline(true);
  EXPECT_TRUE(game.Until([&] { return game.Record().TutorialFinishedUtc <= QIV::ServerNow(); },
                         secondsBetweenExchanges + 1));
  Engine::App::SimulateBackground(2 * hour);
  game.Step();
  EXPECT_EQ(game.Record().Id, "tomorrow");
  EXPECT_TRUE(game.Service().IsAbleToPlay());
}

// Challenge "a" runs now, "b" begins in an hour, and "c" in two. Each begins with the theme Bees.
TEST(DailyChallenge, ALevelCountsOnlyForTheChallengeInWhichItBegan) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("a", -1, 1), EntryOf("b", 1, 2), EntryOf("c", 2, 3)}));
  for (const bool won : {true, false}) {
    game.StartLevel();
    const std::string played = game.CurrentId();
    // The next challenge begins during the level.
    Engine::App::SimulateBackground(hour);
    game.Level().OnLevelEnded().CallListeners(won);
    EXPECT_EQ(game.Service().PlayedDailyChallenge()->Id, played);
    EXPECT_NE(game.Record().Id, played);
    EXPECT_TRUE(game.Service().IsAbleToPlay());
    EXPECT_EQ(game.Record().LevelIndex, 0) << "the new challenge must begin with its first level";
    EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::Bees);
  }
  game.Service().SetCurrentThemeIntroductionDone();
  EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::None)
      << "the old theme must not say farewell after the introduction of the new one";
}

TEST(DailyChallenge, LeavingALevelOrTheGameCountsAsALossFromTheFirstShotOn) {
  for (const bool closesTheGame : {false, true}) {
    ChallengeRules game;
    ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", -1, 1)}));
    for (const int turn : {0, 1}) {
      game.StartLevel();
      game.Level().CurrentTurn().Set(turn);
      if (closesTheGame)
        ASSERT_TRUE(game.Relaunch());
      else
        QIV::UI::UIHelper::ConfirmedQuitGameplay(*QIV::ServiceLocator::GetGameService());
      ASSERT_TRUE(game.AwaitIsland());
      EXPECT_EQ(game.Record().Failed, turn > 0) << "closes the game: " << closesTheGame;
    }
  }
}

// The challenge "old" has two themes of two levels. The player has won the first one, Bees, when the
// challenge ends during the second one, Moles.
TEST(DailyChallenge, AStartShowsTheEndOfAChallengeThatEndedMeanwhile) {
  for (const bool anotherRuns : {false, true}) {
    ChallengeRules game;
    ASSERT_TRUE(game.BeginPastTutorial({EntryOf("old", -1, 1), EntryOf("new", 3, 4)}));
    game.PlayLevel(/*won=*/true);
    game.PlayLevel(/*won=*/true);
    game.Quit();
    game.Wait((anotherRuns ? 3 : 2) * hour);
    ASSERT_TRUE(game.Relaunch());
    EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::Moles);
    // Progress in a new challenge will replace the old record, so only without one is this marked as failed.
    EXPECT_EQ(game.Record().Failed, !anotherRuns);
    ASSERT_TRUE(game.AwaitIsland());
    EXPECT_EQ(game.Record().Id, anotherRuns ? "new" : "old");
  }
}

// This device has won the first of the two levels of the theme Bees, and goes on with level 1007. The second
// theme has the levels 1011 and 1012. The backend's records come one after another.
TEST(DailyChallenge, TakesProgressFromTheBackendOnlyIfItIsFurther) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", -1, 1)}));
  game.PlayLevel(/*won=*/true);
  const struct {
    const char* recordOnBackend;
    int nextLevel;  // 0: the challenge is over
  } steps[] = {{"{not JSON", 1007},
               {"null", 1007},
               {R"({"Id": "yesterday", "ThemeIndex": 1})", 1007},
               {R"({"Id": "today", "LevelIndex": 0})", 1007},
               {R"({"Id": "today", "LevelIndex": 0, "IntroductionDoneIndex": 0})", 1007},
               {R"({"Id": "today", "ThemeIndex": 1})", 1011},
               {R"({"Id": "today", "LevelIndex": 1})", 1011},
               {R"({"Id": "today", "ThemeIndex": 1, "LevelIndex": 1})", 1012},
               {R"({"Id": "today", "ThemeIndex": 1, "Failed": true})", 0}};
  for (const auto& [record, nextLevel] : steps) {
    game.Service().DeserializeRemotePlayerData(record);
    game.Service().SetIsIntroDialogDone(true);
    const auto level = QIV::LevelPlay::Current().GetCurrentLevelData(GameplayMode::DailyChallenge);
    EXPECT_EQ(level ? level->LevelId() : 0, nextLevel) << record;
  }
}

TEST(DailyChallenge, ANewChallengeBeginsWithTheProgressFromAnotherDevice) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", 1, 3)}));
  game.SetOnline(true);
  ASSERT_TRUE(game.EmptyQueue());
  game.StartLevel(GameplayMode::Standard);  // no other pull comes in a level
  game.SaveOnBackend(R"({"Id":"today","LevelIndex":1})");
  // The first three requests to the backend fail. Until one succeeds, this device doesn't know the progress,
  // and must not save its own over it.
  Platform::Faults::Of(Platform::Service::Backend).FailNext(3);
  Engine::App::SimulateBackground(hour + 1);
  ASSERT_TRUE(game.Until([&] { return game.CurrentId() == "today"; }));
  EXPECT_EQ(game.RecordOnBackend()["LevelIndex"], 1);
  EXPECT_EQ(game.Record().LevelIndex, 1);
}

TEST(DailyChallenge, AWinWhileOfflineTakesNothingFromAnotherDevice) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", -1, 3)}));
  game.SetOnline(true);
  ASSERT_TRUE(game.EmptyQueue());
  // Another device has finished the first theme.
  game.SaveOnBackend(R"({"Id":"today","ThemeIndex":1})");
  game.SetOnline(false);
  game.PlayLevel(/*won=*/true);
  game.SetOnline(true);
  EXPECT_EQ(game.RecordOnBackend()["ThemeIndex"], 1);
  EXPECT_EQ(game.Record().ThemeIndex, 1);
}

// This device has won a level, so its LevelIndex is 1. The backend's records come one after another.
TEST(DailyChallenge, SendsItsProgressAgainWhenTheBackendIsBehind) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", -1, 1)}));
  game.PlayLevel(/*won=*/true);
  const struct {
    const char* recordOnBackend;
    bool sendsItsOwn;
  } steps[] = {{"", true},
               {R"({"Id": "today", "LevelIndex": 0})", true},
               {R"({"Id": "yesterday", "ThemeIndex": 1})", true},
               {R"({"Id": "today", "LevelIndex": 1})", false},
               {nullptr, false},  // the challenge ends
               {R"({"Id": "today", "LevelIndex": 0, "Failed": true})", true},
               {R"({"Id": "today", "LevelIndex": 2})", false},
               {R"({"Id": "tomorrow"})", false}};
  for (const auto& [record, sendsItsOwn] : steps) {
    SCOPED_TRACE(record ? record : "the challenge ends");
    game.SetOnline(true);
    ASSERT_TRUE(game.EmptyQueue());
    game.SetOnline(false);
    if (record)
      game.Service().DeserializeRemotePlayerData(record);
    else
      Engine::App::SimulateBackground(2 * hour);
    EXPECT_EQ(game.Queue().IsInQueue<action::PlayFabSaveDailyChallengePlayerAction>(), sendsItsOwn);
    EXPECT_EQ(game.Record().LevelIndex, 1);
  }
}

// The player has not reached the daily challenges, and changes to an account on level 20.
TEST(DailyChallenge, BeginsForAnAccountThatHasReachedItsLevel) {
  ChallengeRules game;
  ASSERT_TRUE(game.Begin({EntryOf("today", -1, 1)}));
  ASSERT_FALSE(game.Service().PlayerData());
  ChallengeRules::CombinedInfo info;
  Vexo::SetValue(info.UserData, QIV::Backend::UserData::titleKeyUserData, {R"({"currentLevel": 20})"});
  info.UserInventory = {{.ItemId = "Pet7",
                         .ItemClass = std::string(QIV::Backend::BackendSettings::PlayFabPurchasablePet),
                         .ItemInstanceId = "p7"}};
  game.User().ForgetAccount();
  game.User().ImportPlayFabUserData(info, /*forcePlayfabDataCopy=*/true, /*processUserData=*/true);
  game.User().OnInventoryResult(info);
  EXPECT_TRUE(game.Service().IsAbleToPlay());
  EXPECT_EQ(static_cast<int>(game.Record().AffectedPetId), 7);
}

TEST(DailyChallenge, ANewAccountBeginsWithoutTheProgressOfTheLast) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", -1, 1)}));
  game.PlayLevel(/*won=*/false);
  QIV::LiveEvents::Instance().Clear();  // as in a change of account
  EXPECT_FALSE(game.Service().PlayerData());
  EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::None);
  EXPECT_TRUE(game.Service().IsAbleToStart());
  ASSERT_TRUE(game.Relaunch());
  EXPECT_FALSE(game.Service().PlayerData());
}

TEST(DailyChallenge, SurvivesABrokenConfigurationADamagedFileAndAFullDisk) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", -1, 1)}));
  CrashReportsForTests reports;
  game.Service().DeserializeRemoteConfig("[1, 2");
  EXPECT_TRUE(reports.Take().at(0).starts_with("DailyChallenge config JSON exception"));
  EXPECT_TRUE(game.Service().IsAbleToPlay());

  Engine::Simulation::FillDisk(true);
  game.PlayLevel(/*won=*/true);
  Engine::Simulation::FillDisk(false);
  // Damages the file and its older copy.
  for (int copies = 0; copies < 2; ++copies)
    lib::util::FileHelper::WriteSaltedBase64JsonFile(
        "[1, 2", DailyChallengeService::FILE_ENCRYPTION_KEY.fallback,
        game.Folder() + '/' + DailyChallengeService::CONFIG_FILE);
  ASSERT_TRUE(game.Relaunch());
  EXPECT_FALSE(game.Service().IsFeatureEnabled());
  EXPECT_EQ(game.Record().Id, "today");
  EXPECT_EQ(game.Record().LevelIndex, 1) << "the win must have been saved once the disk had room";
}

}  // namespace
}  // namespace com::kvib::qiv::service
