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
constexpr double timeServerInterval = 150;  // seconds between two questions to the time server
std::int64_t ToMilliseconds(double seconds) { return std::llround(seconds * 1000); }

/// Returns the date so many hours after the first start of a test's game.
std::string DateAt(double hours) {
  return Vexo::ToIso8601(Vexo::DateTime(
      std::chrono::milliseconds(Engine::Simulation::defaultDate + ToMilliseconds(hours * hour))));
}

/// Counted from the first start of a test's game.
struct Schedule {
  double startsInHours, endsInHours;
};

Json EntryOf(const std::string& id, Schedule schedule, const Texts& themes = {"Bees", "Moles"}) {
  return {{"id", id},
          {"startDateUtc", DateAt(schedule.startsInHours)},
          {"endDateUtc", DateAt(schedule.endsInHours)},
          {"themes", themes}};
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
  static const DailyChallengeService::Progress& Record() { return Service().PlayerData().value(); }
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
  /// Launches the game offline on a device that has just been switched on, and whose clock is ahead. The game
  /// has to trust this clock until the time server answers.
  testing::AssertionResult RelaunchWithClockAhead(double seconds) {
    Launch();
    SetOnline(false);
    constexpr std::int64_t uptime = 1000;
    Engine::Clock::SetDeviceError(ToMilliseconds(seconds), uptime - Engine::Clock::TrueUtcMilliseconds());
    if (auto loaded = Load(); !loaded) return loaded;
    DoWithoutScreens();
    return AwaitIsland();
  }
  /// The game calculates the server's time from the device's uptime. Makes the result wrong by so many
  /// seconds, until the time server answers.
  static void SetCalculatedTimeAhead(double seconds) {
    Engine::Clock::SetDeviceError(/*utcMilliseconds=*/0, /*bootMilliseconds=*/ToMilliseconds(seconds));
  }
  /// Goes online, but only the time server answers, and not the backend.
  static void ReachOnlyTheTimeServer() {
    Platform::Faults::Of(Platform::Service::Backend).FailNext(1000);
    SetOnline(true);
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
  /// Offline, gives the game a record as if it came from the backend. Returns whether the game then wants to
  /// send its own.
  bool SendsItsRecordAfterReceiving(const std::string& recordOnBackend) {
    SetOnline(true);
    EXPECT_TRUE(EmptyQueue());
    SetOnline(false);
    Service().DeserializeRemotePlayerData(recordOnBackend);
    return IsSendingItsRecord();
  }
  static bool IsSendingItsRecord() {
    return Queue().IsInQueue<action::PlayFabSaveDailyChallengePlayerAction>();
  }
  void DoWithoutScreens() {
    QIV::IEventScreens::Set(&noScreens);
    QIV::Metagame::IIslandEvents::SetCurrent(&noEvents);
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
  /// Wins level 11, which gives the player the tutorial, and goes on to level 12.
  static void ReachTutorial() {
    PlayLevel(/*won=*/true, GameplayMode::Standard);
    User().ToNextLevel();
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
  const Schedule schedule{.startsInHours = 0, .endsInHours = 1};
  const Json unknownTheme = EntryOf("a", schedule, {"UFO", "ufo", "Bees"});
  Json noStart = EntryOf("b", schedule);
  noStart["startDateUtc"] = "";
  vo::dailychallenge::DailyChallengeConfigVO config;
  Engine::FromJsonText(config, ConfigOf({unknownTheme, noStart}));
  EXPECT_EQ(config.DailyChallenges()[0].Themes(), (std::vector{Theme::UFO, Theme::Bees}));
  EXPECT_EQ(config.DailyChallenges()[1].EndDateUtc(), Vexo::minDateTime)
      << "without a valid start, a challenge must never run";
  EXPECT_EQ(reports.Take(), (Texts{"Daily Challenge theme does not exists! | The theme ufo does not exists!",
                                   "Daily Challenge start and/or end date is broken! | \"\" is not a date"}));
}

TEST(DailyChallengeRecords, APlayersRecordIsReadAsItWasWritten) {
  Engine::TestWorld world;
  CrashReportsForTests reports;
  const DailyChallengeService::Progress written{.TutorialEndUtc = Vexo::ParseDateTime(DateAt(1))};
  DailyChallengeService::Progress read;
  Engine::FromJsonText(read, Engine::ToJsonText(written));
  EXPECT_EQ(read.ToString(), written.ToString());
  EXPECT_EQ(reports.Take(), Texts{});
}

// From level 12 on, players get challenges. In level 11, a sign post announces them. The first challenge is a
// tutorial of five hours.
TEST(DailyChallenge, BeginsWithATutorialAfterTheWinOfLevel11) {
  ChallengeRules game;
  ASSERT_TRUE(game.Begin({EntryOf("today", {.startsInHours = -1, .endsInHours = 2})}));
  auto& service = game.Service();
  EXPECT_TRUE(service.ShowSignPost());
  game.PlayLevel(/*won=*/false, GameplayMode::Standard);
  EXPECT_FALSE(service.PlayerData()) << "a lost level must not begin the tutorial";

  game.PlayLevel(/*won=*/true, GameplayMode::Standard);
  EXPECT_EQ(game.CurrentId(), "tutorial");
  EXPECT_NEAR(service.TimeLeft(), 5 * hour, 1);
  game.User().ToNextLevel();
  EXPECT_TRUE(service.IsAbleToPlay());
  EXPECT_FALSE(service.ShowSignPost());
}

// The tutorial has the theme UFO, with the levels 1001 and 1002. PlayLevel returns the level's id.
TEST(DailyChallenge, TheTutorialEndsAfterItsLastLevelWithAReward) {
  ChallengeRules game;
  ASSERT_TRUE(game.Begin({EntryOf("today", {.startsInHours = -1, .endsInHours = 2})}));
  auto& service = game.Service();
  game.ReachTutorial();
  EXPECT_EQ(game.PlayLevel(/*won=*/true), 1001);
  EXPECT_EQ(game.PlayLevel(/*won=*/true), 1002);
  EXPECT_TRUE(game.Record().Completed);
  EXPECT_EQ(service.CurrentLevelId(), 0) << "no level may be left";
  EXPECT_EQ(game.RewardsInQueue(), Texts{"tutorial:UFO DailyChallengeTutorialReward"});

  EXPECT_EQ(service.EndedDailyChallengeThemeId(), Theme::UFO)
      << "the player must still be told about the end";
  int continued = 0;
  service.ShowEndOfChallengeUI([&] { ++continued; });
  EXPECT_EQ(continued, 1) << "as no popup can open in this test, the game must go on at once";
  EXPECT_EQ(service.EndedDailyChallengeThemeId(), Theme::None);
  service.ShowEndOfChallengeUI([&] { ++continued; });
  EXPECT_EQ(continued, 2) << "the game must also go on if there is nothing to tell";
}

TEST(DailyChallenge, TheTutorialTakesThePlaceOfTheFirstDaysChallenge) {
  ChallengeRules game;
  ASSERT_TRUE(game.Begin({EntryOf("today", {.startsInHours = -1, .endsInHours = 2}),
                          EntryOf("tomorrow", {.startsInHours = 2, .endsInHours = 26})}));
  game.ReachTutorial();
  for (int level = 0; level < 2; ++level) game.PlayLevel(/*won=*/true);
  EXPECT_TRUE(game.Record().Completed);
  game.Service().ShowEndOfChallengeUI({});  // tells the player that the tutorial is over

  Engine::App::SimulateBackground(hour);
  EXPECT_EQ(game.CurrentId(), "tutorial")
      << "today's challenge must not follow, though an hour of it is left";
  Engine::Clock::Skip(hour);
  game.Step();
  EXPECT_EQ(game.Record().Id, "tomorrow");
  EXPECT_TRUE(game.Service().IsAbleToPlay());
  EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::None)
      << "the player must not be told a second time that the tutorial is over";
}

// A challenge has the levels of its first theme, here Bees (1006 and 1007), and then those of the second one,
// Moles (1011 and 1012). But today, Bees has only the level 1021. PlayLevel returns the level's id.
TEST(DailyChallenge, HasOneThemeAfterTheOtherAndEndsWithTheFirstLoss) {
  Json today = EntryOf("today", {.startsInHours = -1, .endsInHours = 2}, /*themes=*/{"Bees", "Moles"});
  today["themeOverrides"] = Json::parse(R"([{"theme": "Bees", "rewardItemId": "", "levels": [1021]}])");
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({today, EntryOf("tomorrow", {.startsInHours = 2, .endsInHours = 26})}));
  const int lives = game.Lives(), ownLevel = game.User().CurrentLevel;
  EXPECT_EQ(game.PlayLevel(/*won=*/true), 1021);
  EXPECT_EQ(game.RewardsInQueue(), Texts{"today:Bees DailyChallengeRewardBees"});
  EXPECT_EQ(game.Service().VisibleDailyChallenge()->Theme, Theme::Bees)
      << "the island must show the finished theme until its bees have left";
  EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::None) << "the challenge goes on";
  EXPECT_EQ(game.PlayLevel(/*won=*/true), 1011);

  game.Kill();
  ASSERT_TRUE(game.Relaunch());
  EXPECT_TRUE(game.Service().IsAbleToPlay()) << "a kill on the island must not end the challenge";
  ASSERT_TRUE(game.AwaitIsland());

  EXPECT_EQ(game.PlayLevel(/*won=*/false), 1012);
  EXPECT_FALSE(game.Service().IsAbleToPlay());
  EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::Moles);
  EXPECT_EQ(game.RewardsInQueue().size(), 1u) << "there must be no reward for the lost theme";
  EXPECT_EQ(game.Lives(), lives) << "a lost challenge must cost no life";
  EXPECT_EQ(game.User().CurrentLevel, ownLevel) << "a challenge must not change the player's own level";

  Engine::App::SimulateBackground(2 * hour);  // until tomorrow's challenge
  EXPECT_EQ(game.PlayLevel(/*won=*/true), 1006) << "the override must last only one day";
}

TEST(DailyChallenge, RunsByTheServersClockAndNotByTheDevices) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("first", {.startsInHours = 1, .endsInHours = 2}),
                                      EntryOf("second", {.startsInHours = 2, .endsInHours = 4}),
                                      EntryOf("overlapping", {.startsInHours = 3, .endsInHours = 5}),
                                      EntryOf("last", {.startsInHours = 6, .endsInHours = 7})}));
  EXPECT_EQ(game.Service().TimeLeftFormated(), "-");

  // By the device's clock, "second" has begun.
  Engine::Clock::SetDeviceError(/*utcMilliseconds=*/ToMilliseconds(2.5 * hour), /*bootMilliseconds=*/0);
  Engine::App::SimulateBackground(1);
  game.Play(0.1);
  EXPECT_EQ(game.CurrentId(), "none");

  const struct {
    int hours;  // since the start
    const char* challenge;
  } expected[] = {
      {1, "first"},       {2, "second"}, {3, "second"},  // until its end, though another one has begun
      {4, "overlapping"}, {5, "none"},   {6, "last"},   {7, "none"},
  };
  for (const auto& [hours, challenge] : expected) {
    SCOPED_TRACE(hours);
    // Every second hour passes in the background, and the others in the running game.
    hours % 2 ? Engine::App::SimulateBackground(hour) : Engine::Clock::Skip(hour);
    game.Step(), game.Step();
    EXPECT_EQ(game.CurrentId(), challenge);
    EXPECT_EQ(game.Service().IsAbleToPlay(), game.Service().IsRunning());
  }
  EXPECT_EQ(game.ended, (Texts{"first", "second", "overlapping", "last"}));
}

// The time that the game has calculated is 3 hours ahead at first, so tomorrow's challenge seems to run.
TEST(DailyChallenge, GoesBackToTodaysChallengeWhenTheTimeServerCorrectsTheCalculatedTime) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = -1, .endsInHours = 2}),
                                      EntryOf("tomorrow", {.startsInHours = 2, .endsInHours = 26})}));
  game.SetCalculatedTimeAhead(3 * hour);
  Engine::App::SimulateBackground(1);
  game.Step();
  EXPECT_EQ(game.CurrentId(), "tomorrow");

  game.ReachOnlyTheTimeServer();
  EXPECT_TRUE(game.Until([&] { return game.CurrentId() == "today"; }, timeServerInterval + 1));
  EXPECT_TRUE(game.Service().IsAbleToPlay());
}

// The player has won a level of today's challenge. Then the game starts offline with a clock that is 3 hours
// ahead, so today's challenge seems to be over. Once online, it must go on where it was.
TEST(DailyChallenge, KeepsItsProgressWhenTheClockWasAheadAtAnOfflineStart) {
  for (const bool isOnBackend : {false, true})  // whether the backend has the progress, too
    for (const bool isKilled : {false, true})   // before the time server has answered
      for (const bool nextSeemsToRun : {true, false}) {
        SCOPED_TRACE(testing::Message() << "on backend: " << isOnBackend << ", killed: " << isKilled
                                        << ", next seems to run: " << nextSeemsToRun);
        ChallengeRules game;
        ASSERT_TRUE(game.BeginPastTutorial(
            {EntryOf("today", {.startsInHours = -1, .endsInHours = 2}),
             EntryOf("next", {.startsInHours = nextSeemsToRun ? 2. : 10., .endsInHours = 20})}));
        game.PlayLevel(/*won=*/true);
        if (isOnBackend) {
          game.SetOnline(true);
          ASSERT_TRUE(game.Until([&] { return game.RecordOnBackend()["LevelIndex"] == 1; }));
        }
        ASSERT_TRUE(game.RelaunchWithClockAhead(3 * hour));
        EXPECT_EQ(game.CurrentId(), nextSeemsToRun ? "next" : "none");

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

// After the tutorial, the player plays today's challenge, which runs until hour 12. Twice, the game starts
// offline, and the device's clock is so far ahead that tomorrow's challenge seems to run. Once online, the
// game gets the right time, and today's challenge must go on where it was.
TEST(DailyChallenge, KeepsItsProgressWhenAWrongClockHadEndedItAfterTheTutorial) {
  ChallengeRules game;
  ASSERT_TRUE(game.Begin({EntryOf("today", {.startsInHours = -1, .endsInHours = 12}),
                          EntryOf("tomorrow", {.startsInHours = 12, .endsInHours = 60})}));
  game.ReachTutorial();
  game.User().SaveUserData();
  game.PlayLevel(/*won=*/false);  // ends the tutorial

  const struct {
    int levelsWon;      // of today's challenge, before this start
    double hoursAhead;  // within tomorrow's challenge, which runs from hour 12 to 60
  } starts[] = {{.levelsWon = 0, .hoursAhead = 14}, {.levelsWon = 1, .hoursAhead = 28}};
  for (const auto& [levelsWon, hoursAhead] : starts) {
    ASSERT_TRUE(game.RelaunchWithClockAhead(hoursAhead * hour));
    EXPECT_EQ(game.CurrentId(), "tomorrow");

    game.SetOnline(true);
    ASSERT_TRUE(game.Until([&] { return game.CurrentId() == "today"; }));
    EXPECT_EQ(game.Record().LevelIndex, levelsWon) << "the levels that were won today must still count";
    game.PlayLevel(/*won=*/true);
  }
}

// The game's time is a month ahead when the player loses a level of the tutorial, which ends it. Then the
// time server corrects the game's time. Now the player must not wait a month for the next challenge.
TEST(DailyChallenge, BeginsInTimeAfterATutorialWhoseDateWasAMonthAhead) {
  ChallengeRules game;
  ASSERT_TRUE(game.Begin({EntryOf("today", {.startsInHours = -1, .endsInHours = 2}),
                          EntryOf("tomorrow", {.startsInHours = 2, .endsInHours = 26})}));
  game.SetCalculatedTimeAhead(30 * 24 * hour);
  game.ReachTutorial();
  game.PlayLevel(/*won=*/false);
  EXPECT_TRUE(game.Record().Failed) << "the tutorial must be over";

  game.SetCalculatedTimeAhead(0);
  game.ReachOnlyTheTimeServer();
  EXPECT_TRUE(game.Until([&] { return game.Record().TutorialFinishedUtc <= QIV::ServerNow(); },
                         timeServerInterval + 1))
      << "the date of the tutorial's end must be corrected";
  Engine::App::SimulateBackground(2 * hour);
  game.Step();
  EXPECT_EQ(game.Record().Id, "tomorrow");
  EXPECT_TRUE(game.Service().IsAbleToPlay());
}

TEST(DailyChallenge, ATutorialThatBeganWithTheDateAMonthAheadEndsInTime) {
  ChallengeRules game;
  ASSERT_TRUE(game.Begin({EntryOf("today", {.startsInHours = -1, .endsInHours = 2})}));
  game.SetCalculatedTimeAhead(30 * 24 * hour);
  game.ReachTutorial();
  const int length = game.Service().TimeLeft();

  game.SetCalculatedTimeAhead(0);
  game.ReachOnlyTheTimeServer();
  EXPECT_TRUE(game.Until([&] { return game.Service().TimeLeft() <= length; }, timeServerInterval + 1))
      << game.Service().TimeLeftFormated();
}

TEST(DailyChallenge, ALevelCountsOnlyForTheChallengeInWhichItBegan) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("first", {.startsInHours = -1, .endsInHours = 1}),
                                      EntryOf("second", {.startsInHours = 1, .endsInHours = 2}),
                                      EntryOf("third", {.startsInHours = 2, .endsInHours = 3})}));
  for (const bool won : {true, false}) {
    game.StartLevel();
    const std::string played = game.CurrentId();
    Engine::App::SimulateBackground(hour);  // the next challenge begins during the level
    game.Level().OnLevelEnded().CallListeners(won);
    EXPECT_EQ(game.Service().PlayedDailyChallenge()->Id, played);
    EXPECT_NE(game.Record().Id, played);
    EXPECT_TRUE(game.Service().IsAbleToPlay()) << "a loss must not end the new challenge";
    EXPECT_EQ(game.Record().LevelIndex, 0) << "a win must not count for the new challenge";
  }
}

TEST(DailyChallenge, TheLastThemeSaysFarewellOnlyBeforeTheIntroductionOfTheNextChallenge) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("old", {.startsInHours = -1, .endsInHours = 1}, {"Moles"}),
                                      EntryOf("new", {.startsInHours = 1, .endsInHours = 2}, {"Bees"})}));
  game.StartLevel();
  Engine::App::SimulateBackground(hour);
  game.Level().OnLevelEnded().CallListeners(/*won=*/true);
  EXPECT_EQ(game.CurrentId(), "new");
  EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::Moles) << "the farewell must still be due";

  game.Service().SetCurrentThemeIntroductionDone();
  EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::None) << "now it is too late for a farewell";
}

TEST(DailyChallenge, LeavingALevelOrTheGameCountsAsALossFromTheFirstShotOn) {
  for (const bool closesTheGame : {false, true}) {
    ChallengeRules game;
    ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = -1, .endsInHours = 1})}));
    for (const int turn : {0, 1}) {
      game.StartLevel();
      game.Level().CurrentTurn().Set(turn);
      if (closesTheGame)
        ASSERT_TRUE(game.Relaunch());
      else
        QIV::UI::UIHelper::ConfirmedQuitGameplay(*QIV::ServiceLocator::GetGameService());
      ASSERT_TRUE(game.AwaitIsland());
      EXPECT_EQ(game.Record().Failed, turn > 0) << "closes the game: " << closesTheGame;
      EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), turn > 0 ? Theme::Bees : Theme::None)
          << "the player must be told about the end. Closes the game: " << closesTheGame;
    }
  }
}

// The challenge "old" has two themes of two levels. The player has won the first one, Bees, when the
// challenge ends during the second one, Moles. The next start marks it as failed, unless the challenge "new"
// has begun: that replaces it when the player is back on the island.
TEST(DailyChallenge, AStartShowsTheEndOfAChallengeThatEndedMeanwhile) {
  for (const bool newOneRuns : {false, true}) {
    SCOPED_TRACE(newOneRuns);
    ChallengeRules game;
    ASSERT_TRUE(game.BeginPastTutorial({EntryOf("old", {.startsInHours = -1, .endsInHours = 1}),
                                        EntryOf("new", {.startsInHours = 3, .endsInHours = 4})}));
    game.PlayLevel(/*won=*/true);
    game.PlayLevel(/*won=*/true);
    game.Quit();
    game.Wait((newOneRuns ? 3 : 2) * hour);

    ASSERT_TRUE(game.Relaunch());
    EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::Moles);
    EXPECT_EQ(game.Record().Id, "old");
    EXPECT_EQ(game.Record().Failed, !newOneRuns)
        << "the record needs this mark only if no new challenge is about to replace it";
    ASSERT_TRUE(game.AwaitIsland());
    EXPECT_EQ(game.Record().Id, newOneRuns ? "new" : "old");
  }
}

// The first theme has the levels 1006 and 1007, and the second one 1011 and 1012. On this device, the player
// has won 1006. The backend's records come one after another. They count themes and levels from 0, which
// is also the default.
TEST(DailyChallenge, TakesProgressFromTheBackendOnlyIfItIsFurther) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = -1, .endsInHours = 1})}));
  game.PlayLevel(/*won=*/true);
  const struct {
    const char *name, *recordOnBackend;
    int nextLevel;  // 0: the challenge is over
  } steps[] = {
      {"damaged", "{not JSON", 1007},
      {"none", "null", 1007},
      {"of an older challenge", R"({"Id": "yesterday", "ThemeIndex": 1})", 1007},
      {"no level won", R"({"Id": "today", "LevelIndex": 0})", 1007},
      {"only the introduction seen", R"({"Id": "today", "LevelIndex": 0, "IntroductionDoneIndex": 0})", 1007},
      {"first theme won", R"({"Id": "today", "ThemeIndex": 1})", 1011},
      {"behind again", R"({"Id": "today", "LevelIndex": 1})", 1011},
      {"a level of the second theme won", R"({"Id": "today", "ThemeIndex": 1, "LevelIndex": 1})", 1012},
      {"lost", R"({"Id": "today", "ThemeIndex": 1, "Failed": true})", 0},
  };
  for (const auto& step : steps) {
    SCOPED_TRACE(step.name);
    game.Service().DeserializeRemotePlayerData(step.recordOnBackend);
    game.Service().SetIsIntroDialogDone(true);
    const auto level = QIV::LevelPlay::Current().GetCurrentLevelData(GameplayMode::DailyChallenge);
    EXPECT_EQ(level ? level->LevelId() : 0, step.nextLevel);
  }
}

// Another device of the player has won a level of today's challenge, which begins in an hour on this one. It
// must ask the backend for the player's data then.
TEST(DailyChallenge, ANewChallengeBeginsWithTheProgressFromAnotherDevice) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = 1, .endsInHours = 3})}));
  game.SetOnline(true);
  ASSERT_TRUE(game.EmptyQueue());
  game.StartLevel(GameplayMode::Standard);  // in a level, the game asks for the data for no other reason
  game.SaveOnBackend(R"({"Id":"today","LevelIndex":1})");
  // The first three requests to the backend fail. Until one succeeds, this device doesn't know the progress,
  // and must not save its own over it.
  Platform::Faults::Of(Platform::Service::Backend).FailNext(3);
  Engine::App::SimulateBackground(hour + 1);
  ASSERT_TRUE(game.Until([&] { return game.CurrentId() == "today"; }));
  EXPECT_EQ(game.RecordOnBackend()["LevelIndex"], 1);
  EXPECT_EQ(game.Record().LevelIndex, 1);
}

// The player has lost a level on this device, but won it on another one.
TEST(DailyChallenge, AnnouncesNoEndIfItGoesOnAfterAWinOnAnotherDevice) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = -1, .endsInHours = 1})}));
  game.PlayLevel(/*won=*/false);
  game.Service().DeserializeRemotePlayerData(R"({"Id": "today", "LevelIndex": 1})");
  EXPECT_TRUE(game.Service().IsAbleToPlay());
  EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::None);
}

TEST(DailyChallenge, AWinWhileOfflineTakesNothingFromAnotherDevice) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = -1, .endsInHours = 3})}));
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

TEST(DailyChallenge, SendsItsProgressAgainWhenTheBackendIsBehind) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = -1, .endsInHours = 1})}));
  game.PlayLevel(/*won=*/true);
  ASSERT_EQ(game.Record().LevelIndex, 1);
  EXPECT_TRUE(game.SendsItsRecordAfterReceiving(""));
  EXPECT_TRUE(game.SendsItsRecordAfterReceiving(R"({"Id": "today", "LevelIndex": 0})"));
  EXPECT_TRUE(game.SendsItsRecordAfterReceiving(R"({"Id": "yesterday", "ThemeIndex": 1})"));
  EXPECT_FALSE(game.SendsItsRecordAfterReceiving(R"({"Id": "today", "LevelIndex": 1})"));
  EXPECT_EQ(game.Record().LevelIndex, 1);
}

// After the end of a challenge, the backend must still get the player's progress, which is a win of the first
// level (LevelIndex 1). But this device no longer needs the progress of others.
TEST(DailyChallenge, SendsItsProgressAgainAfterItsEndButTakesNone) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = -1, .endsInHours = 1})}));
  game.PlayLevel(/*won=*/true);
  game.SetOnline(true);
  ASSERT_TRUE(game.EmptyQueue());
  game.SetOnline(false);
  Engine::App::SimulateBackground(2 * hour);
  ASSERT_EQ(game.CurrentId(), "none");
  EXPECT_FALSE(game.IsSendingItsRecord()) << "the end alone must not send anything";

  EXPECT_TRUE(game.SendsItsRecordAfterReceiving(R"({"Id": "today", "LevelIndex": 0, "Failed": true})"))
      << "the backend's record is behind";
  EXPECT_FALSE(game.SendsItsRecordAfterReceiving(R"({"Id": "today", "LevelIndex": 2})"))
      << "the backend's record is further";
  EXPECT_FALSE(game.SendsItsRecordAfterReceiving(R"({"Id": "tomorrow"})"))
      << "the backend's record is of a later challenge";
  EXPECT_EQ(game.Record().LevelIndex, 1) << "this device must have kept its own record";
}

// The player has not reached the daily challenges, and changes to an account on level 20 with a single pet.
// Each challenge threatens one of the player's pets, which its record calls AffectedPetId.
TEST(DailyChallenge, BeginsForAnAccountThatHasReachedItsLevel) {
  ChallengeRules game;
  ASSERT_TRUE(game.Begin({EntryOf("today", {.startsInHours = -1, .endsInHours = 1})}));
  ASSERT_FALSE(game.Service().PlayerData());
  ChallengeRules::CombinedInfo info;
  Vexo::SetValue(info.UserData, QIV::Backend::UserData::titleKeyUserData, {R"({"currentLevel": 20})"});
  info.UserInventory = {{.ItemId = "Pet7",
                         .ItemClass = std::string(QIV::Backend::BackendSettings::PlayFabPurchasablePet),
                         .ItemInstanceId = "p7"}};
  game.User().ForgetOldAccount();
  game.User().ImportPlayFabUserData(info, /*forcePlayfabDataCopy=*/true, /*processUserData=*/true);
  game.User().OnInventoryResult(info);
  EXPECT_TRUE(game.Service().IsAbleToPlay());
  EXPECT_EQ(static_cast<int>(game.Record().AffectedPetId), 7);
}

TEST(DailyChallenge, ANewAccountBeginsWithoutTheProgressOfTheLast) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = -1, .endsInHours = 1})}));
  game.PlayLevel(/*won=*/false);
  QIV::LiveEvents::Instance().Clear();  // as in a change of account
  EXPECT_FALSE(game.Service().PlayerData());
  EXPECT_EQ(game.Service().EndedDailyChallengeThemeId(), Theme::None);
  EXPECT_TRUE(game.Service().IsAbleToStart());
  ASSERT_TRUE(game.Relaunch());
  EXPECT_FALSE(game.Service().PlayerData());
}

TEST(DailyChallenge, GoesOnIfANewConfigurationIsBroken) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = -1, .endsInHours = 1})}));
  CrashReportsForTests reports;
  game.Service().DeserializeRemoteConfig("[1, 2");
  EXPECT_TRUE(reports.Take().at(0).starts_with("DailyChallenge config JSON exception"));
  EXPECT_TRUE(game.Service().IsAbleToPlay());
}

TEST(DailyChallenge, SavesAWinAsSoonAsAFullDiskHasRoom) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = -1, .endsInHours = 1})}));
  Engine::Simulation::FillDisk(true);
  game.PlayLevel(/*won=*/true);
  Engine::Simulation::FillDisk(false);
  ASSERT_TRUE(game.Relaunch());
  EXPECT_EQ(game.Record().LevelIndex, 1);
}

TEST(DailyChallenge, KeepsThePlayersRecordIfTheFileWithTheConfigurationIsDamaged) {
  ChallengeRules game;
  ASSERT_TRUE(game.BeginPastTutorial({EntryOf("today", {.startsInHours = -1, .endsInHours = 1})}));
  game.PlayLevel(/*won=*/true);
  for (int writes = 0; writes < 2; ++writes)  // the second write also replaces the file's older copy
    lib::util::FileHelper::WriteSaltedBase64JsonFile(
        "[1, 2", DailyChallengeService::FILE_ENCRYPTION_KEY.fallback,
        game.Folder() + '/' + DailyChallengeService::CONFIG_FILE);
  ASSERT_TRUE(game.Relaunch());
  EXPECT_FALSE(game.Service().IsFeatureEnabled());
  EXPECT_EQ(game.Record().Id, "today");
  EXPECT_EQ(game.Record().LevelIndex, 1);
}

}  // namespace
}  // namespace com::kvib::qiv::service
