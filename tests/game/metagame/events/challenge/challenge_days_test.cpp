// The daily challenge from end to end: the backend's own calendar, all screens, and the threats on the
// island.
#include <filesystem>

#include "engine/app/app.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/level_flow/ui_helper.h"
#include "game/metagame/screens/screens_game.h"
#include "game/util/script_localization.h"
#include "platform/notifications/embedded_notifications.h"

namespace {

using QIV::DailyChallengeService;
using testing::AssertionResult;

// The steps return an AssertionResult, so a test can chain them with && and a failure still says
// which screen was on top. withChallenges is set in the constructor because it must hold before
// the game starts.
struct ChallengeDays : ScreensGame {
  ChallengeDays() { withChallenges = true; }
  static DailyChallengeService& Challenge() { return DailyChallengeService::Instance(); }
  // value() throws if there is no record yet, so this may be called only once a challenge has
  // begun.
  static const DailyChallengeService::Progress& Record() { return Challenge().PlayerData().value(); }

  /// Arrives on the island, with a pet and with the tutorial challenge introduced.
  AssertionResult BeginChallenges() {
    if (auto arrived = Arrive(); !arrived) return arrived;
    BuyPet();
    // With the highest possible number, no version's news counts as unseen, and that screen stays
    // out of the way.
    User().WhatsNewVersionDisplayed = std::numeric_limits<int>::max();
    User().ToNextLevel(Challenge().AvailableFromLevel() - 1);
    User().SaveUserData();
    Challenge().StartDailyChallenge(/*forceStart=*/false);
    return ReturnToIsland();
  }
  /// Taps the way out of every screen until the island is at rest and shows nothing more.
  AssertionResult ReturnToIsland() {
    constexpr int framesOfRest = 90;
    int rested = 0;
    return TapsOnUntil([&] {
      // Counts checks in a row, and a single busy one starts the count again, because another
      // screen may follow shortly after one has closed. While there is no metagame service, the
      // island doesn't count as at rest.
      rested = QIV::ServiceLocator::GetMetagameService() && Metagame().IsAtRest() ? rested + 1 : 0;
      return rested > framesOfRest;
    });
  }
  AssertionResult TapsOnUntil(const std::function<bool()>& holds) {
    int frames = 0;
    return Until([&] {
             // The condition is tested before any tap. So a caller can wait for a screen that has
             // one of these buttons, and the screen is still open when this returns.
             if (holds()) return true;
             // Taps only at every 20th check, which gives a screen time to react before the next
             // tap.
             if (++frames % 20 != 0) return false;
             // The order is a priority: the first button that can be tapped gets the tap, and the
             // others wait for a later turn. The comma after Tap() discards its result, so the
             // loop goes on.
             for (const char* button :
                  {"StartScreen/Play", "DontLeave/Leave", "Claim", "Close", "Confirm", "Anywhere"})
               if (const auto target = Engine::TapTargets::Find(button))
                 return Engine::TapTargets::Tap(target->pixel), false;
             if (Top() == "ImageToaster") TapSky();
             return false;
           })
           << "top screen: " << Top();
  }
  AssertionResult OpenOverview() {
    // The overview may already be open, as after a won level, and then the island's button must
    // not be tapped. If the island isn't active yet, this only waits.
    if (!CanTap("Overview/Continue") && Metagame().Activated())
      if (auto tapped = Tap("MetagameUI/Challenge"); !tapped) return tapped;
    return Until([] { return CanTap("Overview/Continue"); });
  }
  AssertionResult EnterChallengeLevel() {
    if (auto opened = OpenOverview(); !opened) return opened;
    if (auto tapped = Tap("Overview/Continue"); !tapped) return tapped;
    return EnterLevel();
  }
  // Returns straight after the last win, while its celebration still runs. The next round's
  // OpenOverview() waits for the earlier ones, but after the last the caller must wait.
  AssertionResult WinLevels(int count) {
    for (int i = 0; i < count; ++i) {
      if (auto entered = EnterChallengeLevel(); !entered) return entered;
      Level().InstantWin();
    }
    return testing::AssertionSuccess();
  }
  AssertionResult AskToQuit() {
    Level().CurrentTurn().Set(1);
    QIV::UI::UIHelper::QuitGameplay(*QIV::ServiceLocator::GetGameService());
    return Until([] { return CanTap("DontLeave/Leave"); });
  }
  static void SkipToNextChallenge(bool inBackground) {
    // The two extra seconds make sure that the old challenge is over and the time isn't just at
    // the border.
    const double seconds = Challenge().TimeLeft() + 2;
    inBackground ? Engine::App::SimulateBackground(seconds) : Engine::Clock::Skip(seconds);
  }
  static int GemsOfTheme() {
    const auto& rewards = Challenge().DailyChallenge()->Rewards;
    const auto gems = std::ranges::find(rewards, QIV::ItemType::Diamonds, &QIV::Reward::itemType);
    // Without gems among the rewards this is -1, which makes the expected sum one too small. A
    // test that relies on the reward then fails instead of passing by chance.
    return gems == rewards.end() ? -1 : gems->amount;
  }
};

/// Where time jumps: `reach` leads there from the island, and `leaveLevel` out of a level that still runs.
struct PlaceOfJump {
  const char* name;
  // These are plain function pointers, so the lambdas in the table can't capture anything.
  AssertionResult (*reach)(ChallengeDays&);
  void (*leaveLevel)(ChallengeDays&) = nullptr;
  // The reward is then added to the gems that the player must own in the end.
  bool winsTheTheme = false;
};

AssertionResult InLevel(ChallengeDays& game) { return game.EnterChallengeLevel(); }
AssertionResult AfterALoss(ChallengeDays& game, std::string_view screen) {
  if (auto entered = InLevel(game); !entered) return entered;
  game.Level().InstantLose();
  return game.TapsOnUntil([&] { return game.Top() == screen; });
}
// Skips to the next challenge itself, so the jump that the test makes afterwards leads one
// challenge further. The two steps let the game notice the new time before the first tap.
AssertionResult InNextIntroduction(ChallengeDays& game, const std::function<bool()>& there) {
  game.SkipToNextChallenge(/*inBackground=*/false);
  game.Step(), game.Step();
  return game.TapsOnUntil(there);
}

const PlaceOfJump placesOfJumps[] = {
    {"OnTheIsland", [](auto&) { return testing::AssertionSuccess(); }},
    {"Introduction",
     [](auto& game) { return InNextIntroduction(game, [&] { return game.Top() == "ImageToaster"; }); }},
    {"CameraFlight",
     [](auto& game) {
       return InNextIntroduction(
           game, [&] { return game.Cameras().AnimationState() == ChallengeDays::State::OnTarget; });
     }},
    {"Welcome",
     [](auto& game) { return InNextIntroduction(game, [&] { return game.CanTap("Welcome/Continue"); }); }},
    {"OverviewOnTheIsland", [](auto& game) { return game.OpenOverview(); }},
    {"PreGame",
     [](auto& game) {
       EXPECT_TRUE(game.OpenOverview() && game.Tap("Overview/Continue"));
       return game.Shows("PreGameUI");
     }},
    {"LoadingTheLevel",
     [](auto& game) {
       EXPECT_TRUE(game.OpenOverview() && game.Tap("Overview/Continue"));
       // Returns right after the tap, without waiting for the level, so that the jump falls into
       // the loading.
       return game.Tap("PreGameUI/Play");
     }},
    {"LevelThatIsWon", InLevel, [](auto& game) { game.Level().InstantWin(); }},
    {"LevelThatIsLost", InLevel, [](auto& game) { game.Level().InstantLose(); }},
    {"LevelThatIsQuit", InLevel, [](auto& game) { EXPECT_TRUE(game.AskToQuit()); }},
    {"DontLeave", [](auto& game) { return InLevel(game) ? game.AskToQuit() : testing::AssertionFailure(); }},
    {"ContinueOffer",
     [](auto& game) {
       EXPECT_TRUE(InLevel(game));
       game.OpenContinueOffer();
       return game.Until([&] { return game.CanTap("DesperateBuy/Buy"); });
     }},
    {"OverviewBetweenLevels",
     [](auto& game) { return game.WinLevels(1) ? game.OpenOverview() : testing::AssertionFailure(); }},
    {"FailedBanner", [](auto& game) { return AfterALoss(game, "ConfirmLevelFailUI"); }},
    {"LastWords", [](auto& game) { return AfterALoss(game, "ImageToaster"); }},
    {"EndOfChallenge",
     [](auto& game) { return AfterALoss(game, "DailyChallengeEndOfChallengeUIContainer"); }},
    {.name = "CelebrationOfTheLastLevel",
     .reach = [](auto& game) { return game.WinLevels(5); },
     .winsTheTheme = true},
    {.name = "Reward",
     .reach =
         [](auto& game) {
           // A theme has five levels here, so the fifth win earns the reward.
           EXPECT_TRUE(game.WinLevels(5));
           return game.Until([&] { return game.CanTap("Claim"); });
         },
     .winsTheTheme = true},
};

// GoogleTest finds this by its name and argument types, and prints the place's name instead of the
// bytes of the struct.
void PrintTo(const PlaceOfJump& place, std::ostream* out) { *out << place.name; }

class ChallengeTimeJump : public testing::TestWithParam<PlaceOfJump> {};
// The place's name becomes part of the test's name, so it may contain only letters and digits and
// must be unique.
INSTANTIATE_TEST_SUITE_P(In, ChallengeTimeJump, testing::ValuesIn(placesOfJumps),
                         [](const auto& place) { return place.param.name; });

TEST_P(ChallengeTimeJump, IntoTheNextChallengeLeadsBackToTheIslandFromAnyScreen) {
  const PlaceOfJump& place = GetParam();
  ChallengeDays game;
  ASSERT_TRUE(game.BeginChallenges());
  // Both rounds use the same game, so the second begins in the challenge to which the first one
  // jumped.
  for (const bool inBackground : {false, true}) {
    SCOPED_TRACE(inBackground ? "in the background" : "in the foreground");
    // Counted before the place is reached, because the theme's reward may be credited on the way
    // there.
    const int gems = game.User().Gems.Value() + (place.winsTheTheme ? game.GemsOfTheme() : 0);
    ASSERT_TRUE(place.reach(game));
    // Read only now, because reaching some places already skips to another challenge.
    const std::string ended = game.Record().Id;
    game.SkipToNextChallenge(inBackground);
    game.Play(0.1);
    // The level is left only after the jump, so its result arrives when the challenge that it
    // belonged to is over.
    if (place.leaveLevel) place.leaveLevel(game);
    ASSERT_TRUE(game.ReturnToIsland());

    EXPECT_NE(game.Record().Id, ended);
    EXPECT_TRUE(game.Challenge().IsAbleToPlay());
    EXPECT_FALSE(game.Challenge().IsIntroductionDue())
        << "the way back to the island must have led through the new challenge's introduction";
    EXPECT_EQ(game.Record().LevelIndex, 0);
    // The gems must agree on the backend and in the game. A reward that was lost or given twice
    // would show in one of them.
    EXPECT_EQ(game.GemsOnBackend(), gems);
    EXPECT_EQ(game.User().Gems.Value(), gems);
  }
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

TEST(ChallengeDays, WonLevelsAndADefeatAreKnownAfterARestartAndOnASecondDevice) {
  ChallengeDays game;
  ASSERT_TRUE(game.BeginChallenges());
  // Some challenges have only one theme. This test wins the first theme, and needs levels after that.
  while (game.Challenge().DailyChallenge()->TotalThemes < 2) {
    game.SkipToNextChallenge(/*inBackground=*/true);
    ASSERT_TRUE(game.ReturnToIsland());
  }
  // Everything must have reached the backend before the folder is copied. The copy then acts as a
  // second device of the same player, which knows nothing of the wins that follow.
  ASSERT_TRUE(game.EmptyQueue());
  game.Quit();
  std::filesystem::copy(game.Folder(), game.Folder("tablet"), std::filesystem::copy_options::recursive);

  ASSERT_TRUE(game.Start() && game.ReturnToIsland());
  const int gems = game.User().Gems.Value() + game.GemsOfTheme();
  constexpr int levelsOfFirstTheme = 5, levelsAfterThat = 2;
  ASSERT_TRUE(game.WinLevels(levelsOfFirstTheme) && game.ReturnToIsland());
  ASSERT_TRUE(game.WinLevels(levelsAfterThat) && game.EmptyQueue());
  const std::string reached = game.Record().ToString();
  const auto theme = game.Challenge().CurrentThemeId();
  // The index runs on across themes: 5 levels of the first and 2 of the next make 7.
  EXPECT_EQ(game.Challenge().CurrentLevelIndex(), levelsOfFirstTheme + levelsAfterThat);

  for (const char* device : {"player", "tablet"}) {
    SCOPED_TRACE(device);
    // The game gets no chance to save on its way out, so only what it has stored or sent before
    // can come back. The tablet is last in the list because the player goes on with it below.
    game.Kill();
    ASSERT_TRUE(game.Start(device) && game.ReturnToIsland());
    EXPECT_EQ(game.Record().ToString(), reached);
    EXPECT_EQ(game.Challenge().CurrentThemeId(), theme);
    EXPECT_EQ(game.User().Gems.Value(), gems);
  }
  // The player gives up a level on the tablet, which ends the challenge. The first device must hear of it.
  ASSERT_TRUE(game.EnterChallengeLevel() && game.AskToQuit() && game.ReturnToIsland() && game.EmptyQueue());
  ASSERT_TRUE(game.Start("player") && game.ReturnToIsland());
  EXPECT_TRUE(game.Record().Failed);
  EXPECT_FALSE(game.CanTap("MetagameUI/Challenge"));
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

TEST(ChallengeDays, ProgressThatAWrongDeviceClockHidesIsBackOnceTheGameIsOnline) {
  ChallengeDays game;
  ASSERT_TRUE(game.BeginChallenges());
  game.SkipToNextChallenge(/*inBackground=*/true);
  ASSERT_TRUE(game.ReturnToIsland() && game.WinLevels(1) && game.ReturnToIsland() && game.EmptyQueue());
  const std::string wonOneLevel = game.Record().ToString();

  // The connection is cut and the clock is changed between launching and loading, so that the game
  // never sees the correct time while it loads.
  game.Launch();
  game.SetOnline(false);
  // The device's clock is a day and a half ahead, and the game can't ask for the correct time.
  // It was switched on a second ago, so that its uptime can't tell the correct time either.
  const auto clockError = std::llround(1.5 * game.day * 1000);  // in milliseconds, as all here
  // Added to the true time, this error leaves 1000 milliseconds, which is an uptime of one second.
  const auto uptimeError = 1000 - Engine::Clock::TrueUtcMilliseconds();
  Engine::Clock::SetDeviceError(clockError, uptimeError);
  ASSERT_TRUE(game.Load() && game.ReturnToIsland());
  ASSERT_NE(game.Record().ToString(), wonOneLevel) << "offline, the game must believe the device's clock";
  // The calendar arrives before the correct time, so the game still believes the wrong clock for a moment.
  game.SetOnline(true);
  EXPECT_TRUE(game.Until([&] { return game.Record().ToString() == wonOneLevel; }, 100))
      << game.Record().ToString();
}

/// Sets the time zone until it is destroyed.
class TimeZoneForTest {
 public:
  // `before` is initialised before this body runs, so it holds the zone from before the change. It
  // is a copy, because setenv() may invalidate what getenv() returned.
  explicit TimeZoneForTest(const char* zone) { setenv("TZ", zone, 1); }
  ~TimeZoneForTest() { before.empty() ? unsetenv("TZ") : setenv("TZ", before.c_str(), 1); }

 private:
  const std::string before = getenv("TZ") ? getenv("TZ") : "";
};

// The first challenge begins when the player reaches its level. The next ones follow the backend's calendar.
TEST(ChallengeDays, AWrongDeviceClockOrAnotherTimeZoneChangesNeitherTheChallengeNorItsEnd) {
  const TimeZoneForTest atHome("UTC");
  ChallengeDays game;
  ASSERT_TRUE(game.BeginChallenges());
  game.SkipToNextChallenge(/*inBackground=*/true);
  ASSERT_TRUE(game.ReturnToIsland());
  const std::string challenge = game.Record().ToString();
  const int secondsLeft = game.Challenge().TimeLeft();

  // It is destroyed before `atHome`, so the zone goes back to UTC first and then to what it was
  // before the test.
  const TimeZoneForTest abroad("EAST-3");  // 3 hours ahead of UTC
  for (const int daysAhead : {3, -3, 0}) {
    SCOPED_TRACE("the clock is ahead by days: " + std::to_string(daysAhead));
    Engine::Clock::SetDeviceError(daysAhead * 86'400'000ll, 0);
    // The short stay in the background gives the game an occasion to look at the changed clock.
    Engine::App::SimulateBackground(1);
    ASSERT_TRUE(game.ReturnToIsland());
    EXPECT_EQ(game.Record().ToString(), challenge);
    // The tolerance of 30 seconds covers the time that passes on the way back to the island.
    EXPECT_NEAR(game.Challenge().TimeLeft(), secondsLeft, 30);
  }
}

TEST(ChallengeDays, NotificationsAreScheduledInLocalTimeForTheLastHourAndForTheNextChallenge) {
  constexpr std::int64_t hour = 3'600'000;  // all times are in milliseconds
  // 3 hours ahead of UTC, and 4 hours from 2 March on, 14:00: an hour after the game schedules them.
  const TimeZoneForTest zone("EAST-3SUMMER,M3.1.2/14,M10.1.0");
  ChallengeDays game;
  ASSERT_TRUE(game.BeginChallenges());
  // Unlike the first challenge, all later ones end exactly when the next one begins.
  game.SkipToNextChallenge(/*inBackground=*/true);
  ASSERT_TRUE(game.ReturnToIsland());
  const std::int64_t endInUtc = game.Challenge().DailyChallenge()->EndDateUtc.time_since_epoch().count();
  // The end lies after the change to summer time, so 4 hours apply, though it is still 3 when the
  // notifications are scheduled. With the offset of that moment, they would come an hour too
  // early.
  const std::int64_t localEnd = endInUtc + 4 * hour;

  Engine::App::SetPaused(true);  // schedules the notifications
  const auto& scheduled = Platform::EmbeddedNotifications::Current()->Scheduled();
  const auto isAt = [](std::int64_t time) {
    // Allows for a difference of less than two seconds, as the times are in milliseconds.
    return [time](const Platform::Notification& n) { return std::abs(n.localTime - time) < 2000; };
  };
  // Finds the notification by its translated text, which depends on the current challenge's
  // prefix.
  const auto lastHour = std::ranges::find(
      scheduled, Loc::ScriptLocalization::Get(game.Challenge().LocalizationPrefix() + "/notif_1_hour_left"),
      &Platform::Notification::text);
  ASSERT_NE(lastHour, scheduled.end());
  EXPECT_TRUE(isAt(localEnd - hour)(*lastHour)) << lastHour->localTime - localEnd;
  // Looks only at the time here, so a notification with any text at the end of the challenge will
  // do.
  EXPECT_TRUE(std::ranges::any_of(scheduled, isAt(localEnd)))
      << "a notification must announce the next challenge";
}

}  // namespace
