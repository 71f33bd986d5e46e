// A collection event that starts and ends while the player is anywhere in the game.
#include "engine/app/app.h"
#include "engine/system/http.h"
#include "game/events/collection/collection_event_view_manager.h"
#include "game/metagame/events/collection/event_screens_game.h"
#include "game/metagame/shop/reward_ui_container.h"

namespace QIV::Metagame {
namespace {

using Engine::App;
using Game = EventScreensGame;

// Both times count from the start of a test and differ by five days: the seven of a week less the
// two for which LaunchWithEvent lets its event run. They place the start of a test ten hours into
// the event, as 48 - 38 = 10 and 168 - 158 = 10. Change them together with the `days` of that
// event.
constexpr double hour = 3600, untilTheEnd = Game::day + 14 * hour,
                 untilTheNextStart = 6 * Game::day + 14 * hour;

/// Presses Back and the buttons that lead out until the island is at rest. Counts the reward popups.
testing::AssertionResult FindsTheIsland(Game& game, int& rewardPopups) {
  double rested = 0;
  return game.Until([&] {
    // Each check at rest adds a sixtieth of a second, and a single check without rest starts again
    // from zero. More than three seconds thus takes about 180 checks in a row, so a popup that
    // comes late is still found.
    rested = Game::Metagame().IsAtRest() ? rested + 1 / 60. : 0;
    // This case comes before the one with Back, so a reward popup is left only through its button.
    // While Claim can't be tapped yet, the loop just waits.
    if (Game::Top() == "RewardUIContainer") {
      // Only a tap that succeeds counts. The second after it gives the popup time to close before
      // the next check looks at the top screen again.
      if (Game::CanTap("Claim")) rewardPopups += static_cast<bool>(game.Tap("Claim")), game.Play(1);
    } else if (Game::CanTap("PostGameUI/Continue")) {
      game.Tap("PostGameUI/Continue");
    } else if (Game::Screens().PopupCount() > 0 && Engine::UIEvents::Enabled() &&
               !Vexo::LoadingScreen::IsActive()) {
      Game::PressBack();
      game.Play(0.5);
    }
    return rested > 3;
  });
}

/// Arrives on the island so many seconds before an event begins, or a little later.
testing::AssertionResult ArriveBeforeAnEvent(Game& game, double seconds) {
  // The time passes before the launch, so loading uses up part of `seconds`. Callers must leave
  // room for that.
  game.Wait(untilTheNextStart - seconds);
  game.LaunchWithEvent();
  if (auto loaded = game.Load(); !loaded) return loaded;
  // The event is configured with fromLevel=11, so the player is put on exactly the first level
  // that qualifies.
  game.User().CurrentLevel = 11;
  game.User().softNotificationOptIn = SoftNotificationOptIn::softOptOut;
  return game.AwaitIsland();
}

TEST(CollectionEventTime, TheIconAppearsWithinASecondOfTheEventsStart) {
  Game game;
  ASSERT_TRUE(ArriveBeforeAnEvent(game, 100));
  EXPECT_FALSE(Game::Find("CollectionEvent/Button"));
  // The limit equals the lead that was asked for on arrival, which is enough because loading has
  // already used some of it.
  ASSERT_TRUE(game.Until([] { return Game::Event().IsCollectionEventAvailable(); }, 100));
  EXPECT_TRUE(game.Until([] { return Game::Find("CollectionEvent/Button"); }, 1.1));
}

/// Counts the calls to the backend by their names.
struct CallCounter : Engine::Tracked {
  // Counting begins with construction, so create the counter only after the calls that should be
  // left out.
  CallCounter() { Engine::HttpRequest::OnStart().Add(Engine::Listen<&CallCounter::Started>(this)); }
  void Started(const Engine::HttpCall& call) {
    if (!call.body || call.address.find("/Client/") == std::string::npos) return;
    // A call that names a function in its body counts under that name, any other under the last
    // part of its address. That part keeps its slash, which is why the tests expect
    // "/GetPlayerCombinedInfo" but "updateCollectionEventMessageCollectedItems".
    ++calls[Engine::Json::parse(*call.body)
                .value("FunctionName", call.address.substr(call.address.rfind('/')))];
  }
  std::map<std::string, int> calls;
};

TEST(CollectionEventTime, AnIdleIslandCallsTheBackendOnceAMinuteAndTwiceDuringAnEvent) {
  constexpr int minutes = 5;
  Game game;
  // The lead is 400 seconds. The 20 seconds of settling and the 300 of counting leave at most 80
  // before the event begins, so the first count stays clear of it.
  ASSERT_TRUE(ArriveBeforeAnEvent(game, minutes * 60 + 100));
  game.Play(20, 0.25);  // until the calls of the start are over

  CallCounter counter;
  game.Play(minutes * 60, 0.25);
  // The whole map is compared, so a call of any other name fails the test as well.
  EXPECT_EQ(counter.calls, (std::map<std::string, int>{{"/GetPlayerCombinedInfo", minutes}}));

  Game::Screens().CloseAllPopups();
  ASSERT_TRUE(game.Until([] { return Game::Event().IsCollectionEventAvailable(); }, 100));
  game.Play(2);
  // Drops what was counted while waiting and in the two seconds after the event became available,
  // so the second count starts from zero.
  counter.calls.clear();
  game.Play(minutes * 60, 0.25);
  EXPECT_EQ(counter.calls,
            (std::map<std::string, int>{{"/GetPlayerCombinedInfo", minutes},
                                        {"updateCollectionEventMessageCollectedItems", minutes}}));
}

TEST(CollectionEventTime, EachWeeksEventIsIntroducedAgain) {
  Game game;
  for (int week = 0; week < 2; ++week) {
    SCOPED_TRACE(week);
    game.LaunchWithEvent();
    ASSERT_TRUE(game.ArriveInEvent());
    // In the second week this fails if the mark that the first week's introduction has set still
    // holds.
    EXPECT_FALSE(game.Event().HasCollectionEventIntroductionShown());
    ASSERT_TRUE(game.OpenMain());
    EXPECT_TRUE(game.Event().HasCollectionEventIntroductionShown());
    game.Quit();
    game.Wait(7 * game.day);
  }
}

TEST(CollectionEventTime, AWinCountsOnceEvenIfTheGameIsKilledDuringItsCelebration) {
  Game game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  const int lives = game.Lives();
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.EnterEventLevel());
  EXPECT_EQ(game.Level().Level()->LevelId(), 2001) << "the event's first level must begin";
  EXPECT_EQ(CollectionEventViewManager::Instance().RemaingPumpkinsInLevel(), Game::itemsPerLevel);
  // The win happens offline, so the items can only be found after the restart if the device itself
  // has kept them.
  game.SetOnline(false);
  // Raises the end of the level directly and plays a single step, so the game is killed before the
  // screens after a win have run their course.
  game.Level().OnLevelEnded().CallListeners(/*won=*/true);
  game.Step();
  App::SetPaused(true);
  game.Kill();

  game.LaunchWithEvent();
  game.SetOnline(true);
  ASSERT_TRUE(game.ArriveInEvent());
  // Five items mean one win. Zero would mean that it was lost, and ten that it was counted again
  // after the restart.
  EXPECT_EQ(game.Event().GetAmountOfTotalCollectedEventItems(), Game::itemsPerLevel);
  EXPECT_EQ(game.Event().CurrentLevelId(), 2002) << "the event's second level must come next";
  EXPECT_EQ(game.Lives(), lives);
  EXPECT_EQ(game.User().CurrentLevel, 11) << "an event's level must not count as a standard level";
}

TEST(CollectionEventTime, APetThatWasEarnedButNotClaimedIsGivenAfterTheEvent) {
  Game game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  // 240 items also pay for the rewards that cost 15, 50 and 120, and none of them is claimed here.
  // These are the three that the popup must hold later, while the pet follows on a screen of its
  // own.
  game.Collect(Game::itemsForPet);
  game.Quit();
  game.Wait(untilTheEnd);
  game.LaunchWithEvent();
  // ArriveInEvent can't be used here, as it waits until the event may be played, and this one is
  // over.
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.Until([] { return !CollectionEventViewManager::Instance().RewardsToShow().empty(); }));
  game.Quit();  // before the island could show the rewards
  game.LaunchWithEvent();
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.AwaitIsland());
  ASSERT_TRUE(game.Shows("RewardUIContainer"));
  // The cast isn't checked. It relies on the assertion before it that this container is the one
  // shown.
  EXPECT_EQ(static_cast<RewardUIContainer&>(*Game::Screens().GetTopUIContainer()).Rewards().size(), 3u)
      << "the unclaimed rewards that cost less than the pet must be given, too";
  ASSERT_TRUE(game.Tap("Claim"));
  ASSERT_TRUE(game.Until([] { return Game::CanTap("PetStatsUI/Continue"); }));
  EXPECT_EQ(Game::Island().Pets().size(), 0u) << "the pet must not be on the island before it has arrived";
  ASSERT_TRUE(game.Tap("PetStatsUI/Continue"));
  EXPECT_TRUE(
      game.Until([] { return Game::Metagame().IslandLoaded() && Game::Island().Pets().size() == 1; }));
  EXPECT_TRUE(game.ReturnsToIslandScreen());
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

TEST(CollectionEventTime, ATapClosesTheScreenOfAnEventWhenTheNextOneHasBegun) {
  Game game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  game.Collect(Game::itemsForFirstReward);
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.CounterFinishes());
  App::SimulateBackground(untilTheNextStart);
  ASSERT_TRUE(game.Until([] { return Game::Event().IsAllowedToPlay(); }, 5));
  ASSERT_TRUE(game.Tap("MainUI/Claim"));  // the reward of the event that has ended
  EXPECT_TRUE(game.Until([] { return !Game::Find("MainUI"); }, 2)) << "top screen: " << Game::Top();
}

/// Where the player is when the game goes to the background.
struct Place {
  const char* name;
  // Runs with the main screen open and its counter finished, so each path starts with a button of
  // that screen.
  std::function<void(Game&)> goThereFromMainScreen;
  // May be left empty; the test checks that before it calls it.
  std::function<void(Game&)> firstActionAfterReturn{};  // before the player looks for the way to the island
};

// A failed ASSERT only leaves the function it stands in. The test therefore wraps these steps in
// ASSERT_NO_FATAL_FAILURE, or it would go on from the wrong place.
void EnterLevel(Game& game) { ASSERT_TRUE(game.EnterEventLevel()); }
void Lose(Game& game) {
  game.Level().OnLevelEnded().CallListeners(/*won=*/false);
  ASSERT_TRUE(game.Until([] { return Game::Top() != "GameplayUI"; }));
}
// The returned function keeps its own copy of the list, as it runs long after this call. With no
// names it only lets a second pass.
std::function<void(Game&)> Tapping(std::vector<const char*> names) {
  return [names](Game& game) {
    for (const char* name : names) ASSERT_TRUE(game.Tap(name));
    game.Play(1);
  };
}

// Some places appear twice with the same way there, such as the main screen, because the first tap
// after the return differs.
const Place places[] = {
    {"Island", Tapping({"MainUI/Close"})},
    {"MainScreen", Tapping({}), Tapping({"MainUI/Play"})},
    {"MainScreenClaiming", Tapping({}), Tapping({"MainUI/Claim"})},
    {"Information", Tapping({"MainUI/Information"})},
    {"Participants", Tapping({"MainUI/Rankings"})},
    {"RewardPopup", Tapping({"MainUI/Claim"})},
    {"PreGame", Tapping({"MainUI/Play"}), Tapping({"PreGameUI/Play"})},
    {"Introduction", Tapping({"MainUI/Play", "PreGameUI/Play"}), Tapping({"FTUEView/Play"})},
    {"LevelWon", EnterLevel, [](Game& game) { ASSERT_TRUE(game.WinLevel()); }},
    {"LevelLost", EnterLevel, Lose},
    {"LevelLeft", EnterLevel, Tapping({"GameplayUI/Settings", "SettingsUI/Leave"})},
    {"Retry", [](Game& game) { EnterLevel(game), Lose(game), Tapping({"Anywhere"})(game); },
     Tapping({"PreGameUI/Retry"})},
    {"PostGame", [](Game& game) { EnterLevel(game), game.WinLevel(); }},
};

/// How long the game is in the background.
struct TimeAway {
  const char* name;
  double seconds;
  bool reachesNextEvent;
};
const TimeAway timesAway[] = {{"", untilTheEnd, false}, {"AndTheNextStarts", untilTheNextStart, true}};

// GoogleTest finds these overloads by the type of the argument and uses them to describe a
// parameter when a test fails.
void PrintTo(const Place& place, std::ostream* out) { *out << place.name; }
void PrintTo(const TimeAway& time, std::ostream* out) {
  *out << (time.reachesNextEvent ? "next event" : "end");
}

class CollectionEventEnds : public testing::TestWithParam<std::tuple<Place, TimeAway>> {};
// Thirteen places and two times away make 26 tests.
INSTANTIATE_TEST_SUITE_P(In, CollectionEventEnds,
                         testing::Combine(testing::ValuesIn(places), testing::ValuesIn(timesAway)),
                         [](const auto& test) {
                           // The two names are joined, as in "LevelLostAndTheNextStarts".
                           // GoogleTest needs each result to be unique and made of letters, digits
                           // and underscores, so a new place must have a name of that kind.
                           return std::string(std::get<Place>(test.param).name) +
                                  std::get<TimeAway>(test.param).name;
                         });

// The player has earned a reward, and is anywhere in the game (`place`) when it goes to the background.
// Meanwhile the event ends, and in half of the cases the next one begins (`timeAway`).
TEST_P(CollectionEventEnds, ThePlayerStillReachesTheIslandAndGetsTheRewardOnce) {
  const auto& [place, timeAway] = GetParam();
  Game game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  // Read before anything is collected, so it is the balance with the first reward, the coins for
  // 15 items, added exactly once.
  const int coinsWithReward = game.User().Coins.Value() + game.Event().GetRewards().at(0).Reward.amount;
  game.Collect(Game::itemsForFirstReward);
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.CounterFinishes());
  ASSERT_NO_FATAL_FAILURE(place.goThereFromMainScreen(game));

  App::SimulateBackground(timeAway.seconds);
  if (place.firstActionAfterReturn) {
    ASSERT_NO_FATAL_FAILURE(place.firstActionAfterReturn(game));
  }
  game.Play(3);
  // An open level has to be played to its end here, since FindsTheIsland presses Back only while a
  // popup is open and would wait in the level in vain.
  const bool isInLevel = Game::Top() == "GameplayUI";
  // EnterLevel waits until the launcher takes shots, also if the level is already open.
  if (isInLevel && game.EnterLevel()) game.WinLevel();

  int rewardPopups = 0;
  ASSERT_TRUE(FindsTheIsland(game, rewardPopups));
  // None would mean that the reward was lost, and two that it was offered again. The balances on
  // the device and on the backend must then agree with the single claim.
  EXPECT_EQ(rewardPopups, 1);
  EXPECT_EQ(game.User().Coins.Value(), coinsWithReward);
  EXPECT_EQ(game.CoinsOnBackend(), coinsWithReward);
  EXPECT_EQ(game.Event().IsAllowedToPlay(), timeAway.reachesNextEvent);
  EXPECT_TRUE(game.CanTap("MetagameUI/Play"));
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

}  // namespace
}  // namespace QIV::Metagame
