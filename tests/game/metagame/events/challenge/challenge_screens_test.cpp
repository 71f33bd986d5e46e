// The screens of the daily challenge, and that each leads back to the island.
#include "challenge_screens_game.h"
#include "engine/system/settings.h"
#include "engine/text/terms.h"
#include "game/events/i_event_screens.h"
#include "game/metagame/events/challenge/daily_challenge_level_ui.h"
#include "game/metagame/events/challenge/daily_challenge_metagame_icon_view.h"
#include "game/metagame/events/challenge/daily_challenge_welcome_ui.h"
#include "game/services/analytics/data_cortex_send_event_service.h"
#include "game/tutorial/toasters.h"
#include "game/ui/confirm_ui.h"
#include "platform/store/embedded_store.h"

namespace QIV::DailyChallenge {
namespace {

using Game = ChallengeScreensGame;
using OverviewState = DailyChallengeFeatureUIState;

// Counts the active objects named "Swing" under the chest whose canvas group is not fully faded
// out. A lock that has opened may thus stay in the tree: with alpha 0 it no longer counts. The
// path belongs to the newest popup, so the overview must be on top when this is called, or Part
// throws.
int LocksOnChest() {
  int locks = 0;
  Game::Part("Body/Window/Chest").Visit(/*inactiveToo=*/false, [&](const Engine::SceneObject& object) {
    const auto* group = object.Get<Engine::CanvasGroup>();
    // The comparison yields 0 or 1, which is added to the sum. The name is tested first, so only a
    // "Swing" needs a canvas group, and other objects may lack one.
    locks += object.Name() == "Swing" && group->Alpha() > 0;
    return true;
  });
  return locks;
}

/// Returns the state of each visible waypoint.
std::string StatesOfWaypoints() {
  // A space follows each state, the last one included, so expected strings must end with a space
  // too: three levels with the first one won give "Complete Active Waiting ".
  std::string states;
  // Waypoints that the theme does not use are inactive and left out, so the number of words equals
  // the number of levels shown. Each active child needs an animator, as its state is read without
  // a check.
  for (const auto& waypoint : Game::Part("Levels").Children())
    if (waypoint->Active()) states += std::string(waypoint->Get<Engine::Animator>()->State().name) + ' ';
  return states;
}

/// Returns the number of the pet in the newest popup.
int ShownPet() { return static_cast<int>(Game::Part("Window/Pet").Get<UI::PetUIDisplay>()->CurrentPetId()); }

// Reads the message from the cached container and not from the newest popup. Tests can therefore
// ask for it even after they have tapped the toaster away. For the same reason, a message alone
// does not prove that a toaster is open.
std::string ToasterMessage() {
  return Game::Screens().GetCachedUIContainer<Vexo::FTUE::ImageToaster>().Message();
}

/// Returns how often analytics has heard that the sign post is visible.
int CountReportsOfVisibleSignPost() {
  // Looks at the events that are queued at this moment, whichever step of the test queued them.
  // Callers should compare two counts rather than rely on an absolute number.
  const auto& events = DataCortexSendEventService::Instance().QueuedEvents();
  return static_cast<int>(
      std::ranges::count_if(events, [](const auto& event) { return event.order == "visible"; }));
}

TEST(ChallengeOverview, ItsStateTellsWhatHasChangedSinceThePlayerLastLooked) {
  // The common starting point of all cases: the player last saw challenge "a" with level index 2
  // in theme 1. Each case changes only what its name says, or adds a flag that must not win over
  // it.
  const Game::Overview::Snapshot lastSeen{DailyChallengeVO{.Id = "a"},
                                          DailyChallengePlayerVO{.LevelIndex = 2, .ThemeIndex = 1}};
  // Several changes can come together, and the cases fix which one wins. An ended challenge counts
  // more than a loss: "b" has Failed set and still gives IsOver. A loss counts more than a new
  // theme index: theme 2 with Failed gives Failed. Completed gives Finished if the theme index has
  // grown from 1 to 2, but Completed if it is still 1, as no theme follows the last.
  const struct {
    const char* name;
    const char* runningId;  // null: no challenge runs any more
    DailyChallengePlayerVO now;
    OverviewState state;
  } cases[] = {
      {"the challenge has ended", nullptr, {.LevelIndex = 3, .ThemeIndex = 1}, OverviewState::IsOver},
      {"another challenge has begun",
       "b",
       {.LevelIndex = 3, .ThemeIndex = 1, .Failed = true},
       OverviewState::IsOver},
      {"a level is lost", "a", {.ThemeIndex = 2, .Failed = true}, OverviewState::Failed},
      {"a theme is won", "a", {.LevelIndex = 3, .ThemeIndex = 2, .Completed = true}, OverviewState::Finished},
      {"the last theme is won",
       "a",
       {.LevelIndex = 3, .ThemeIndex = 1, .Completed = true},
       OverviewState::Completed},
      {"a level is won", "a", {.LevelIndex = 3, .ThemeIndex = 1}, OverviewState::StepFinished},
      {"nothing has changed", "a", {.LevelIndex = 2, .ThemeIndex = 1}, OverviewState::Default},
  };
  for (const auto& c : cases) {
    // The challenge starts out empty, which stands for "none is running", and gets an id only if
    // the case names one. A null runningId must not reach the id.
    Game::Overview::Snapshot current{std::nullopt, c.now};
    if (c.runningId) current.challenge = DailyChallengeVO{.Id = c.runningId};
    // EXPECT rather than ASSERT, so that one failing case does not hide the ones after it. The
    // name of the case tells them apart in the output.
    EXPECT_EQ(Game::Overview::DetermineState(lastSeen, current), c.state) << c.name;
  }
}

// The chest has a lock for each level that is still to win. The waypoints show the levels in their order.
TEST(ChallengeOverview, OpensALockOfTheChestForEachWonLevel) {
  Game game;
  ASSERT_TRUE(game.Begin({.levels = {1006, 1007, 1008}, .levelIndex = 1}));  // the first level is won
  ASSERT_TRUE(game.Tap("MetagameUI/Challenge"));
  game.Play(1);
  // Three levels less the one already won leave two locks.
  EXPECT_EQ(LocksOnChest(), 2);
  EXPECT_EQ(StatesOfWaypoints(), "Complete Active Waiting ");

  // The overview is already open here, so this only taps its button. In tests that start from the
  // island, the same call first taps the challenge's icon.
  ASSERT_TRUE(game.EnterChallengeLevel());
  ASSERT_TRUE(game.EndLevel(/*won=*/true));
  // EndLevel returns as soon as the overview exists. This short wait gets it on the screen but
  // stays ahead of the opening lock, so the next check still finds 2 locks.
  game.Play(0.4);
  EXPECT_EQ(LocksOnChest(), 2) << "the chest must first show the locks that the player last saw";
  EXPECT_NE(Game::TextOf("Countdown/Plate/Timer"), "-") << "the countdown must go on";
  // The button can be tapped again only when the lock has finished opening, so this wait also
  // marks the moment from which the new state may be checked.
  ASSERT_TRUE(game.Until([] { return Game::CanTap("Overview/Continue"); }, 3));
  EXPECT_EQ(LocksOnChest(), 1);
  // "Completing" is the level won just now, while "Complete" was already won when the overview was
  // last seen. The third level moves up from "Waiting" to "Active".
  EXPECT_EQ(StatesOfWaypoints(), "Complete Completing Active ");
  // Compares with an empty list instead of asking whether there are errors, so that a failure
  // prints the messages themselves.
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

// Both ways out of the overview are tried in the middle of the animation. If the back key closed
// the overview after all, its button would not come back, and the wait at the end would run out.
TEST(ChallengeOverview, IgnoresTheBackKeyAndTheButtonWhileALockOpens) {
  Game game;
  ASSERT_TRUE(game.Begin({.levels = {1006, 1007, 1008}}));
  ASSERT_TRUE(game.EnterChallengeLevel());
  ASSERT_TRUE(game.EndLevel(/*won=*/true));
  game.Play(0.4);  // the chest is about to open a lock for the won level
  game.Screens().BackButtonPressed();
  EXPECT_FALSE(game.CanTap("Overview/Continue"));
  ASSERT_TRUE(game.Until([] { return Game::CanTap("Overview/Continue"); }, 3))
      << "the back key must not have closed the overview";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeOverview, HandsOutTheRewardOfAThemeAfterItsLastLevel) {
  constexpr const char* reward = "DailyChallengeTutorialReward";
  // The coins that the reward must add. The test compares the balance just before the claim with
  // the one on the island, so the amount the player starts with does not matter.
  constexpr int coinsOfReward = 300;
  Game game;
  // The backend grants other rewards only on the days of its own calendar, but the tutorial's on every day.
  ASSERT_TRUE(game.Begin({.id = "tutorial",
                          .themes = {"UFO", "Moles"},
                          .reward = reward,
                          .levels = {1006, 1007, 1008},
                          .levelIndex = 2,
                          .online = true}));
  // Level index 2 is the last of three, so this win completes the theme "UFO". As "Moles" follows
  // it, the expected state is Finished and not Completed.
  ASSERT_TRUE(game.EnterChallengeLevel());
  ASSERT_TRUE(game.EndLevel(/*won=*/true));
  EXPECT_EQ(Game::Open<Game::Overview>()->CurrentState(), OverviewState::Finished);
  EXPECT_EQ(Game::TextOf("Ribbon/Label"), Engine::Terms::Get("DailyChallengesUFO/feature_header"))
      << "the overview must still show the won theme, not the next one";
  EXPECT_EQ(Game::TextOf("Countdown/Plate/Timer"), "-") << "a won theme must have no countdown";

  // Read only after the level has ended, so that coins gained by playing it cannot be mistaken for
  // the reward.
  const int coins = game.User().Coins.Value();
  ASSERT_TRUE(game.Tap("Reward/Claim"));
  ASSERT_TRUE(game.ReturnsToIsland());
  EXPECT_EQ(game.User().Coins.Value(), coins + coinsOfReward);
  EXPECT_FALSE(Game::Overview::LastDailyChallenge());
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeOverview, StaysOpenUntilTheLoadingScreenCoversIt) {
  using Vexo::LoadingScreen;
  Game game;
  ASSERT_TRUE(game.Begin({}));
  ASSERT_TRUE(game.EnterChallengeLevel());
  ASSERT_TRUE(game.EndLevel(/*won=*/true));
  ASSERT_TRUE(game.Tap("Overview/Continue"));
  ASSERT_TRUE(game.Tap("PreGameUI/Play"));
  // Makes sure that the loop below runs at least once. If the loading screen had not begun to
  // show, or already covered everything, the loop would check nothing and the test would still
  // pass.
  ASSERT_EQ(LoadingScreen::State(), LoadingScreen::States::Show);
  // Advances one step at a time and checks at each one, as a popup that closes too early might be
  // missing for only a moment before the loading screen covers the island.
  for (; LoadingScreen::State() == LoadingScreen::States::Show; game.Step())
    EXPECT_EQ(game.Screens().PopupCount(), 2) << "the overview and the pre-game screen must stay open";
  ASSERT_TRUE(game.EnterLevel());
  EXPECT_EQ(game.Screens().PopupCount(), 0);
  // Winning 1006 at index 0 moves the player to index 1 of the default levels {1006, 1007}.
  EXPECT_EQ(game.Level().Level()->LevelId(), 1007) << "the challenge's second level must begin";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeOverview, LeadsThroughAllScreensToTheIslandAfterTheLastWinEvenOffline) {
  Game game;
  ASSERT_TRUE(game.Begin({.themes = {"Bees", "Moles"},
                          .levels = {1006, 1007},
                          .levelIndex = 1,  // the last level of the last theme
                          .themeIndex = 1,
                          .nextStartsAt = std::nullopt,  // no other challenge follows
                          .online = false}));
  ASSERT_TRUE(game.EnterChallengeLevel());
  ASSERT_TRUE(game.EndLevel(/*won=*/true));
  // The first of three screens that follow the last win: this notice, the toaster, and the screen
  // which says that no more challenges come. Each must open after the one before it is closed, or
  // the player would be stuck.
  ASSERT_TRUE(game.Until([] { return Game::Open<ConfirmUI>() != nullptr; }, 5))
      << "a notice must say that the reward comes later";
  // The back key is used here and on the last screen instead of their buttons, because it must
  // lead on in the same way.
  game.PressBack();
  // The speaker must still use the words of "Moles", the theme at index 1 that was just won.
  EXPECT_EQ(ToasterMessage(), Engine::Terms::Get("DailyChallengesMoles/challenge_completed_dialogue"));
  ASSERT_TRUE(game.Tap("Toaster/Close"));
  ASSERT_TRUE(game.Until([] { return Game::CanTap("NoMoreChallenges/Continue"); }, 3));
  game.PressBack();
  EXPECT_TRUE(game.ReturnsToIsland());
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeOverview, ClosesWhenItsChallengeEndsInTheBackground) {
  Game game;
  // The next challenge starts in the same hour in which today's ends, so after the three hours in
  // the background another one is already running. The overview must not simply go on with that
  // one.
  ASSERT_TRUE(game.Begin({.nextStartsAt = 2}));
  ASSERT_TRUE(game.Tap("MetagameUI/Challenge"));
  ASSERT_TRUE(game.Tap("Overview/Continue"));
  // The pre-game screen now lies above the overview. Both belong to the ended challenge, so both
  // must close.
  ASSERT_TRUE(game.Until([] { return Game::CanTap("PreGameUI/Play"); }, 3));
  Engine::App::SimulateBackground(3 * Game::hour);  // the challenge ends after 2
  ASSERT_TRUE(game.Until([] { return !Game::Open<Game::Overview>(); }, 3));
  EXPECT_FALSE(Game::Open<Gameplay::UI::PreGameUI>());
  ASSERT_TRUE(Game::Open<ChallengeEndContent>()) << "a popup must say that the challenge is over";
  // The popup is about the challenge that has ended, so it must show the pet that Begin stored
  // with the player's data, even though the next challenge is already running.
  EXPECT_EQ(ShownPet(), Game::threatenedPet) << "the next challenge threatens another pet";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

// The overview goes on only when chest and rewards have reported the end of their animations. The
// objects placed here have none for a loss, and must report nevertheless, or the overview would
// wait forever.
TEST(ChallengeOverview, ReportsTheEndOfAnimationsThatItDoesNotHave) {
  Engine::TestWorld world({{"Entry.tree", "Entry +DailyChallengeRewardEntry\n"}});
  struct Counter : Engine::Tracked {
    void Count() { ++calls; }
    int calls = 0;
  } endsReported;
  auto& object = world.Place(
      "Both +DailyChallengeFeatureUIChestController\n"
      "  +DailyChallengesRewardsController rewardRoot=. rewardEntryTemplate=Entry\n");
  auto& chest = *object.Get<DailyChallengeFeatureUIChestController>();
  auto& rewards = *object.Get<DailyChallengesRewardsController>();
  // Both events feed the same counter, so one report from each makes 2. The listeners are
  // registered before Setup, as a part without an animation has no reason to wait with its report.
  chest.OnAnimationComplete.RegisterListener(Engine::Listen<&Counter::Count>(&endsReported));
  rewards.OnFailedAnimationCompleted.RegisterListener(Engine::Listen<&Counter::Count>(&endsReported));
  chest.Setup({}, {}, OverviewState::Failed);
  rewards.Setup({}, OverviewState::Failed);
  // Leaves room for a report that comes a moment after Setup, and for a repeated one, which would
  // raise the count above 2.
  world.Play(0.1);
  EXPECT_EQ(endsReported.calls, 2)
      << "chest and rewards must each report once, as the overview waits for them";
}

// "DesperateBuy" is the offer of more bubbles. If the player declines it, "DontLeave" asks once more.
TEST(ChallengeContinueOffer, ReturnsIfTheBackKeyClosesTheQuestionWhetherToLeave) {
  Game game;
  ASSERT_TRUE(game.Begin({}));
  ASSERT_TRUE(game.EnterChallengeLevel());
  game.OpenContinueOffer();
  ASSERT_TRUE(game.Until([] { return Game::CanTap("DesperateBuy/Buy"); }, 5));
  // The first press declines the offer, which brings up the question. The second one closes the
  // question without an answer, which must count as staying.
  game.PressBack();
  EXPECT_TRUE(game.Until([] { return Game::CanTap("DontLeave/Leave"); }, 2));
  game.PressBack();
  // Needs no further wait, since PressBack itself plays for half a second after the key.
  EXPECT_TRUE(game.CanTap("DesperateBuy/Buy"));
  EXPECT_TRUE(game.Challenges().IsAbleToPlay()) << "the challenge must not be lost yet";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

// "DesperateBuy" is the offer of more bubbles. If the player declines it, "DontLeave" asks once more.
TEST(ChallengeContinueOffer, IfItIsDeclinedTheOverviewShowsTheLossAndThenTheChallengeEnds) {
  Game game;
  ASSERT_TRUE(game.Begin({.themes = {"Bees"}, .levels = {1006, 1007}, .levelIndex = 1}));
  ASSERT_TRUE(game.EnterChallengeLevel());
  game.OpenContinueOffer();
  // Declining takes two steps: closing the offer, then confirming in the question. Only after the
  // second one does the level count as lost.
  ASSERT_TRUE(game.Tap("DesperateBuy/Close"));
  ASSERT_TRUE(game.Tap("DontLeave/Leave"));
  ASSERT_TRUE(game.Until([] { return Game::Open<Game::Overview>() != nullptr; }));
  // The overview exists but has only just opened. Its waypoints need a moment to reach the state
  // that is checked next.
  game.Play(0.5);
  EXPECT_EQ(StatesOfWaypoints(), "Complete Failing ") << "the first level was won, and the second is lost";
  EXPECT_FALSE(Game::Open<Game::Overview>()->Object().Find("Countdown")->Active())
      << "the countdown must be hidden after a loss";
  ASSERT_TRUE(game.Tap("Toaster/Close"));
  // The toaster has already been tapped away here, but its container still holds the message.
  EXPECT_EQ(ToasterMessage(), Engine::Terms::Get("DailyChallengesBees/challenge_failed_dialogue"));
  ASSERT_TRUE(game.Tap("EndOfChallenge/Continue"));
  EXPECT_TRUE(game.ReturnsToIsland());
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeContinueOffer, SellsBubblesAtTheShownPriceAndContinuesTheLevel) {
  Game game;
  ASSERT_TRUE(game.Begin({.online = true}));
  ASSERT_TRUE(game.EnterChallengeLevel());
  game.OpenContinueOffer();
  ASSERT_TRUE(game.Until([] { return Game::CanTap("DesperateBuy/Buy"); }, 5));
  // Both numbers are taken from the screen and then compared with the backend. If the popup showed
  // 50 gems and a price of 9, the backend must hold 41 afterwards. A price that differs from the
  // shown one would fail the test, as would an outdated gem counter.
  const int gems = std::stoi(Game::TextOf("Counters/Gems/Count"));
  const int price = std::stoi(Game::TextOf("Card/Buy/Price/Amount"));
  ASSERT_TRUE(game.Tap("DesperateBuy/Buy"));
  // Succeeds only if the purchase leads back into the level. The popup count below then shows that
  // the offer has closed.
  ASSERT_TRUE(game.EnterLevel());
  EXPECT_EQ(game.GemsOnBackend(), gems - price);
  EXPECT_EQ(game.Screens().PopupCount(), 0);
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeContinueOffer, SellsNothingOnceTheChallengeHasEnded) {
  Game game;
  ASSERT_TRUE(game.Begin({.online = true}));
  ASSERT_TRUE(game.EnterChallengeLevel());
  // Asked of the backend, before the offer opens, since a purchase would change the balance there.
  const int gems = game.GemsOnBackend();
  game.OpenContinueOffer();
  ASSERT_TRUE(game.Until([] { return Game::CanTap("DesperateBuy/Buy"); }, 5));
  Engine::App::SimulateBackground(3 * Game::hour);  // the challenge ends after 2
  // The offer is still on the screen after the return from the background. Its button must find
  // out that the challenge is over and lead to the end screen instead of selling.
  ASSERT_TRUE(game.Tap("DesperateBuy/Buy"));
  ASSERT_TRUE(game.Tap("EndOfChallenge/Continue"));
  EXPECT_TRUE(game.ReturnsToIsland());
  EXPECT_EQ(game.GemsOnBackend(), gems);
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeContinueOffer, APlayerWhoBuysGemsForItKeepsThemIfTheChallengeHasEndedMeanwhile) {
  Game game;
  ASSERT_TRUE(game.Begin({.online = true}));
  ASSERT_TRUE(game.EnterChallengeLevel());
  const int gems = game.GemsOnBackend();
  game.User().Gems.Set(0);  // only on the device, so that the offer leads to the shop
  game.OpenContinueOffer();
  ASSERT_TRUE(game.Tap("DesperateBuy/Buy"));
  ASSERT_TRUE(game.Until([] { return Game::CanTap("Gems1/Buy"); }, 5));
  // The time runs out while the shop lies above the offer, so the purchase of gems completes for
  // an offer that is no longer valid.
  Engine::App::SimulateBackground(3 * Game::hour);  // the challenge ends after 2

  constexpr int boughtGems = 40;
  // Must be set before the button is tapped, because it decides how the store answers the next
  // purchase.
  Platform::EmbeddedStore::SetNextOutcome(Platform::EmbeddedStore::Outcome::Paid);
  ASSERT_TRUE(game.Tap("Gems1/Buy"));
  ASSERT_TRUE(game.Tap("PurchaseStatusUI/Ok"));
  ASSERT_TRUE(game.Tap("EndOfChallenge/Continue"));
  EXPECT_TRUE(game.ReturnsToIsland());
  // The balance on the backend was never set to 0, so the bought gems come on top of it. If the
  // offer had been paid from them, the sum would be lower by its price.
  EXPECT_EQ(game.GemsOnBackend(), gems + boughtGems) << "none of them must be spent on the offer";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeContinueOffer, SellsNothingForALevelThatAnotherDeviceHasWon) {
  Game game;
  ASSERT_TRUE(game.Begin({.online = true}));
  ASSERT_TRUE(game.EnterChallengeLevel());
  const int gems = game.GemsOnBackend();
  game.OpenContinueOffer();
  ASSERT_TRUE(game.Until([] { return Game::CanTap("DesperateBuy/Buy"); }, 5));
  // The other device has won the first level, and has seen all introductions.
  game.Challenges().DeserializeRemotePlayerData(
      R"({"Id": "today", "LevelIndex": 1, "IntroductionDoneIndex": 9})");
  // The offer was opened for level index 0, but the player's data now says 1. The tap must notice
  // this and lead to the overview instead of selling.
  ASSERT_TRUE(game.Tap("DesperateBuy/Buy"));
  ASSERT_TRUE(game.Until([] { return Game::CanTap("Overview/Continue"); }));
  EXPECT_EQ(StatesOfWaypoints(), "Completing Active ")
      << "the overview must show the first level as just won, and the second as the next";
  EXPECT_EQ(game.GemsOnBackend(), gems);
  EXPECT_TRUE(game.Challenges().IsAbleToPlay()) << "the lost level must not count";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeContinueOffer, IsNotShownIfTheChallengeHasEndedDuringItsLevel) {
  Game game;
  ASSERT_TRUE(game.Begin({}));
  ASSERT_TRUE(game.EnterChallengeLevel());
  Engine::App::SimulateBackground(3 * Game::hour);  // the challenge ends after 2
  // Gives the game time to notice that the challenge has ended. The next line makes sure of it,
  // since otherwise the offer would rightly open.
  game.Play(1);
  ASSERT_FALSE(game.Challenges().IsRunning());
  game.OpenContinueOffer();
  ASSERT_TRUE(game.Tap("EndOfChallenge/Continue"));
  EXPECT_TRUE(game.ReturnsToIsland());
  // The screens of the ended challenge refuse to open.
  EXPECT_FALSE(game.Screens().GetUIContainer<DailyChallengeWelcomeUIContainer>().ShowWelcome());
  EXPECT_FALSE(game.Screens().GetUIContainer<DailyChallengeFeatureUIContainer>().Show(std::nullopt));
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

// Players can play challenges from level 14. From level 10, a sign post announces them. CurrentLevel counts
// from 0.
TEST(ChallengeIcon, IsASignPostFromLevel10WhichIsReportedToAnalytics) {
  Game game;
  // Index 8 is level 9, one below the first level with a sign post.
  ASSERT_TRUE(game.Begin({.playerLevel = 9 - 1}));
  game.Play(1);
  EXPECT_FALSE(game.CanTap("MetagameUI/Challenge"));

  // Earlier steps may already have queued such reports, so only the difference counts.
  const int reports = CountReportsOfVisibleSignPost();
  // Forgets that analytics has heard of the sign post today.
  Engine::Settings::SetText(Metagame::DailyChallengeMetagameIconView::PLAYER_PREFS_SIGN_POST_TRACKING_DATE,
                            "no date");
  game.User().CurrentLevel = 10 - 1;
  // The icon gets two seconds to notice the new level. It is visible for many frames in that time,
  // yet exactly one more report may be queued.
  game.Play(2);
  EXPECT_EQ(CountReportsOfVisibleSignPost(), reports + 1);
  ASSERT_TRUE(game.Tap("MetagameUI/Challenge"));
  EXPECT_NE(Game::TextOf("Words").find("14"), std::string::npos)
      << "the text must name the level from which challenges can be played";
  EXPECT_TRUE(game.Tap("Teaser/Continue"));
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeIcon, OpensTheWelcomeOnceWhenTheTutorialHasIntroducedChallengesAtLevel14) {
  Game game;
  ASSERT_TRUE(game.Begin({.playerLevel = 14 - 1}));  // counts from 0
  // Calls the icon's handler directly, as if the tutorial had just finished this step, so the test
  // need not play the tutorial.
  Game::Open<Metagame::DailyChallengeMetagameIconView>()->OnFTUEStepCompleted(
      FTUE::FTUEStep::ContextualDailyChallengeIntroduction);
  ASSERT_TRUE(game.Tap("MetagameUI/Challenge"));
  game.Play(1);
  EXPECT_TRUE(Game::TextOf("Words").find("Sprout") != std::string::npos)
      << "the welcome must name the threatened pet";
  EXPECT_TRUE(Game::Part("Body/Window/Pet").Get<UI::PetUIDisplay>()->Model());
  game.PressBack();
  ASSERT_TRUE(game.Tap("Overview/Close")) << "the overview must follow";

  ASSERT_TRUE(game.Tap("MetagameUI/Challenge"));
  EXPECT_TRUE(game.Tap("Overview/Close")) << "the welcome must come only once";
  game.Play(1);
  // Popups and introductions may pause the input. When the last one has closed, the pause must be
  // lifted, or the island would no longer react.
  EXPECT_FALSE(ServiceLocator::GetInputService()->IsPaused());
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeWelcome, CountsDownEvenWhileTheGameIsInTheBackground) {
  Game game;
  ASSERT_TRUE(game.Begin({.nextStartsAt = 2}));  // hours from now, when today's ends
  ASSERT_TRUE(game.Screens().GetUIContainer<DailyChallengeWelcomeUIContainer>().ShowWelcome());
  // What the timer must begin with in each round. Shortly after the start a little less than two
  // hours are left, so "1h 59m". An hour in the background later it is "59m", and after another
  // hour the next challenge has begun, which shows as "-".
  for (const char* left : {"1h 59m", "59m", "-"}) {
    game.Play(1.5);
    EXPECT_TRUE(Game::TextOf("Countdown/Plate/Timer").starts_with(left)) << left;
    Engine::App::SimulateBackground(Game::hour);
  }
  ASSERT_TRUE(game.Tap("Welcome/Continue"));
  game.Play(1);
  EXPECT_EQ(game.Open<Game::Overview>(), nullptr)
      << "the overview must wait until the island has introduced the next challenge";
}

TEST(ChallengeOverview, ClosesIfAnotherDeviceHasReachedTheNextTheme) {
  Game game;
  ASSERT_TRUE(game.Begin({}));
  ASSERT_TRUE(game.Tap("MetagameUI/Challenge"));
  ASSERT_TRUE(game.Until([] { return Game::CanTap("Overview/Continue"); }));
  // The challenge began with the theme 0.
  game.Challenges().DeserializeRemotePlayerData(R"({"Id": "today", "ThemeIndex": 1})");
  // The open overview still belongs to theme 0, while the player's data has moved on to theme 1.
  // The button must therefore close the overview and not open a level.
  ASSERT_TRUE(game.Tap("Overview/Continue"));
  game.Play(1);
  EXPECT_EQ(game.Open<Game::Overview>(), nullptr)
      << "the overview must wait until the island has introduced the new theme";
}

// A new challenge is introduced in two parts. A toaster announces it, even between two levels. The rest
// follows when the player is back on the island, and stays due until then.
TEST(ChallengeIntroduction, IsAnnouncedOnlyOnceBetweenLevels) {
  Game game;
  ASSERT_TRUE(game.Begin({}));
  ASSERT_TRUE(game.EnterLevel());
  // Another id replaces "today", to which the player's data still belongs, so the new challenge
  // has not been introduced yet.
  Game::Configure({.id = "begun during the level"});
  ASSERT_TRUE(game.Challenges().IsIntroductionDue());

  // The game calls ShowChallengeIntroduction on the way from one level to the next.
  ASSERT_TRUE(IEventScreens::Get().ShowChallengeIntroduction({}));
  ASSERT_TRUE(game.Tap("Toaster/Close"));
  const auto isAnnounced = [&] { return game.Challenges().IsIntroDialogDone(); };
  // The announcement does not count as done at the very moment of the tap, so this waits for it.
  // Asking for a second toaster earlier would test nothing.
  ASSERT_TRUE(game.Until(isAnnounced, 3));
  EXPECT_FALSE(IEventScreens::Get().ShowChallengeIntroduction({})) << "no second toaster may come";
  EXPECT_TRUE(game.Challenges().IsIntroductionDue()) << "the island must still show the introduction";
}

TEST(ChallengeIntroduction, IsNotSkippedIfTheLastOneIsStillOpenWhenTheChallengeBegins) {
  Game game;
  ASSERT_TRUE(game.Begin({}));
  ASSERT_TRUE(game.Until([] { return Game::Metagame().IsAtRest(); }));
  // Checks first that a toaster can be closed, because the cached container keeps its last
  // message. The message then tells whose introduction it is.
  const auto introduces = [](const std::string& theme) {
    return Game::CanTap("Toaster/Close") &&
           ToasterMessage() == Engine::Terms::Get("DailyChallenges" + theme + "/activation_dialogue");
  };
  Game::Configure({.id = "second", .themes = {"Bees"}});
  // The challenge from Begin has been replaced, so its end is shown first. The introduction of
  // "second" waits behind that popup.
  ASSERT_TRUE(game.Tap("EndOfChallenge/Continue"));
  ASSERT_TRUE(game.Until([&] { return introduces("Bees"); }, 5));
  game.Play(1);
  EXPECT_FALSE(game.Open<Metagame::DailyChallengeMetagameIconView>()->Object().Child("Challenge")->Active())
      << "the challenge's button must wait until the speaker has finished";
  // "third" begins while the toaster of "second" is still open. When that one closes, its end must
  // not mark the newer introduction as done as well.
  Game::Configure({.id = "third", .themes = {"Moles"}});
  ASSERT_TRUE(game.Tap("Toaster/Close"));
  EXPECT_TRUE(game.Until([&] { return introduces("Moles"); }, 5));
}

TEST(ChallengeEnd, CountsDownToTheNextChallenge) {
  Game game;
  ASSERT_TRUE(game.Begin({.nextStartsAt = 5}));  // hours from now
  ASSERT_TRUE(game.EnterChallengeLevel());
  ASSERT_TRUE(game.EndLevel(/*won=*/false));  // a loss ends the challenge
  ASSERT_TRUE(game.Tap("Toaster/Close"));
  ASSERT_TRUE(game.Until([] { return Game::CanTap("EndOfChallenge/Continue"); }, 3));
  // Today's challenge would have ended after two hours, so "4h" shows that the timer counts to the
  // start of the next one, which is five hours from Begin.
  EXPECT_TRUE(Game::TextOf("Countdown/Plate/Timer").starts_with("4h"));  // and 59 minutes
  Engine::App::SimulateBackground(5 * Game::hour);
  game.Play(1.5);
  EXPECT_EQ(Game::TextOf("Countdown/Plate/Timer"), "-") << "the countdown must be over";
  game.PressBack();
  EXPECT_TRUE(game.ReturnsToIsland());
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(ChallengeEnd, SaysNowIfTheNextChallengeIsAlreadyRunning) {
  Game game;
  ASSERT_TRUE(game.Begin({}));
  ASSERT_TRUE(game.Until([] { return Game::Metagame().IsAtRest(); }));
  // By default a configured challenge began an hour ago, so the new one is running already and the
  // popup has no time left to count.
  Game::Configure({.id = "another"});  // replaces the running challenge
  ASSERT_TRUE(game.Until([] { return Game::CanTap("EndOfChallenge/Continue"); }, 3));
  game.Play(2);
  EXPECT_EQ(Game::TextOf("Countdown/Plate/Timer"), "Now!") << "the time until the next challenge";
  EXPECT_EQ(ShownPet(), Game::threatenedPet) << "the next challenge threatens another pet";
}

// The same screen opens before standard levels and before those of a challenge. Only the latter show pictures
// of the challenge's theme. In return, they hide the lives, and the arrows of the lessons about boosts.
TEST(ChallengePreGame, LooksDifferentOnlyBeforeLevelsOfTheChallenge) {
  Game game;
  ASSERT_TRUE(game.Begin({.levelIndex = 1}));  // the second of its two levels
  // The container is cached, so this panel is the same object each time the screen opens. That is
  // why pictures of a theme could be left behind, and why one reference serves the whole test.
  auto& panel = *game.Screens().GetCachedUIContainer<Gameplay::UI::PreGameUI>().Object().Child("Panel");
  // Joins the paths of the visible pictures in the order of the visit. Two equal strings thus mean
  // the same pictures in the same order.
  const auto visiblePictures = [&] {
    std::string paths;
    panel.Visit(/*inactiveToo=*/false, [&](const Engine::SceneObject& object) {
      if (auto* image = object.Get<Engine::Image>(); image && image->HasSprite())
        paths += image->Sprite()->Path() + ' ';
      return true;
    });
    return paths;
  };
  const auto countBoostsWithArrow = [&] {
    std::vector<Gameplay::UI::PreGameBoostButton*> boosts;
    std::vector<Vexo::FTUE::UIArrowHolder*> holders;
    panel.FindAllInSubtree(boosts);
    // Includes inactive holders, as an arrow need not be visible at the moment for its lesson to
    // be assigned.
    for (const auto* boost : boosts) boost->Object().FindAllInSubtree(holders, /*inactiveToo=*/true);
    return std::ranges::count_if(holders, [](auto* holder) { return holder->ID() != FTUE::ArrowID::None; });
  };

  ASSERT_TRUE(game.Tap("MetagameUI/Play"));  // a standard level
  // Taken before the challenge's screen has opened for the first time, so it shows the panel
  // untouched by a theme and can serve as the measure at the end.
  const std::string standardPictures = visiblePictures();
  EXPECT_EQ(countBoostsWithArrow(), 3) << "each boost must have the arrow of its lesson";
  game.PressBack();

  ASSERT_TRUE(game.Tap("MetagameUI/Challenge"));
  ASSERT_TRUE(game.Tap("Overview/Continue"));
  EXPECT_EQ(panel.Find("Card/Ribbon/Label")->Get<Engine::Text>()->Value(), "Level 2 of 2");
  EXPECT_EQ(countBoostsWithArrow(), 0);
  EXPECT_NE(visiblePictures().find("bees/leader"), std::string::npos) << "the theme's picture must be shown";
  EXPECT_FALSE(panel.Find("Counters/Lives")->Active());
  // The first press closes the pre-game screen, and the second one the overview below it.
  game.PressBack();
  game.PressBack();

  ASSERT_TRUE(game.Tap("MetagameUI/Play"));
  EXPECT_EQ(visiblePictures(), standardPictures) << "nothing of the theme may be left";
}

TEST(ChallengeThemes, HaveAllTheirContentsAndTerms) {
  Game game;
  game.Launch();
  // Ids are tested from 1 up to KrakenDogbeard without gaps, so each number between them must have
  // a configuration. A theme with a higher id is covered only if this bound moves along.
  for (int id = 1; id <= static_cast<int>(DailyChallengeThemeId::KrakenDogbeard); ++id) {
    const auto theme = ConfigOf(static_cast<DailyChallengeThemeId>(id));
    // Stops the test here, since all further lines use the theme. The number is printed because
    // there is no name yet.
    ASSERT_TRUE(theme) << id;
    SCOPED_TRACE(theme->Name());
    EXPECT_TRUE(theme->FeatureUI() && theme->WelcomeUI() && theme->TeaserUI() && theme->EndOfChallengesUI() &&
                theme->NoMoreChallengesUI() && theme->DontLeaveUI() && theme->DesperateBuyUI() &&
                theme->RewardUI() && theme->ChestTemplate() && theme->MetagameButtonSprite());
    // The terms that each theme must bring along. The key joins the theme's prefix and the term
    // with a slash, as in "DailyChallengesUFO/feature_header".
    for (const char* term : {"feature_header",
                             "feature_timer_text",
                             "feature_reward_header",
                             "feature_button",
                             "welcome_header",
                             "welcome_body",
                             "welcome_button",
                             "end_of_challenge_header",
                             "end_of_challenge_body",
                             "end_of_challenge_next",
                             "end_of_challenge_button",
                             "dont_leave_header",
                             "dont_leave_body",
                             "dont_leave_button",
                             "very_db_header",
                             "very_db_body",
                             "very_db_footer",
                             "very_db_button",
                             "challenge_failed_dialogue",
                             "challenge_completed_dialogue",
                             "activation_dialogue",
                             "notif_challenge_starts",
                             "notif_1_hour_left"}) {
      const std::string key = theme->LocalizationPrefix() + '/' + term;
      EXPECT_NE(Engine::Terms::Get(key), "") << key;
    }
    // Each translation has its own word order, so the position of {0} has to be checked in each
    // language.
    for (const std::string& language : Engine::Terms::Languages()) {
      Engine::Terms::SetLanguage(language, /*code=*/"", /*remember=*/false);
      EXPECT_TRUE(Engine::Terms::Get(theme->LocalizationPrefix() + "/welcome_body").starts_with("{0}"))
          << language << ": must begin with {0}, as this may become \"Your pet\", with a capital letter";
    }
  }
}

TEST(ChallengeOverview, CanBePreviewedInASceneWithoutTheGame) {
  Engine::TestWorld world;
  Engine::OpenContent();
  // Places the overview's container directly in a bare world. No game is launched, so the overview
  // must manage without a running challenge and without the data of a player.
  world.Place("Preview from=events/challenge/OverviewContainer\n");
  world.Play(3);
  ASSERT_TRUE(Game::Open<Game::Overview>());
  EXPECT_EQ(Game::Open<Game::Overview>()->CurrentState(), OverviewState::Default);
  // The handler is called directly, as there is no game here through which the button could be
  // tapped.
  Game::Open<Game::Overview>()->OnCloseButtonClicked();
  world.Play(3);
  EXPECT_FALSE(Game::Open<Game::Overview>());
}

}  // namespace
}  // namespace QIV::DailyChallenge
