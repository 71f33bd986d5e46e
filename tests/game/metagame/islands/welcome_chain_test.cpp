/*
 * Checks which popup or tutorial opens when the player arrives on the island, and that nothing
 * else opens with it. A test describes the situation with flags of Due, MakeDue turns them into
 * the state of the user, the backend and the scripted events, and RunWelcomeChain then fires the
 * signal that the game sends on arrival. What is on top of the screen afterwards, or which
 * tutorial step has begun, is compared with the expected result. The scripted events replace the
 * current ones only after the game has reached the island.
 */
#include <gtest/gtest.h>

#include "game/core/build_info.h"
#include "game/core/time/time_provider_service.h"
#include "game/metagame/islands/scripted_events.h"
#include "game/metagame/screens/screens_game.h"
#include "game/player/economy/reward_service.h"
#include "game/services/social/facebook_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/confirm_ui.h"
#include "game/util/script_localization.h"
#include "platform/faults.h"

namespace {

namespace Terms = Loc::ScriptLocalization;
using QIV::RewardService;
using QIV::FTUE::FTUEStep;
using Steps = QIV::FTUE::TutorialSteps;

/// What could open a popup when the player arrives on the island, and what can prevent it.
enum Due {
  // Each value is a bit of its own, so flags are combined with | and tested with &. Introduction |
  // EndedChallenge, for example, is 2 + 4 = 6.
  OldChallenge = 1,  // its threats leave, which needs no popup
  Introduction = 2,
  EndedChallenge = 4,
  OfferWithoutButton = 8,
  Invitation = 16,
  LevelTooLow = 32,
  OptIn = 64,
  OldVersion = 128,
  NoLives = 256,
  Offer = 512,
  PendingReward = 1024,
  Offline = 2048,
  HalfLoaded = 4096,
  Photographing = 8192,
  CollectionEvent = 16384,
  CollectedItems = 32768,
  NewPet = 65536,  // it will be presented as soon as the camera rests
  NoFreeGems = 131072,
};

constexpr int currentVersion = QIV::BuildInfo::VersionRawNumber;

// It becomes the last part of the reward's id, and must come back as the theme in which the reward
// is shown.
constexpr const char* themeOfPendingReward = "UFO";

/// Adds a challenge's reward through the backend, where it waits to be claimed.
void AddPendingReward(ScreensGame& game) {
  const std::string id = std::string("tutorial:") + themeOfPendingReward;
  RewardService::Instance().AddReward(
      {.Id = id,
       .ItemId = "DailyChallengeTutorialReward",
       .Source = QIV::RewardSource::DailyChallenge,
       .DateRequested = std::chrono::sys_days(std::chrono::year(2027) / 1 / 1)});
  // The reward arrives only with the backend's answer. Without this wait, the chain could run
  // before there is anything to claim.
  ASSERT_TRUE(game.Until([&] { return RewardService::Instance().ContainsReward(id); }, 5));
}

// Sets each condition, also those whose flag is missing, so that nothing is left over from the
// previous case when several share a game.
void MakeDue(ScreensGame& game, ScriptedEvents& events, int due) {
  auto& user = game.User();
  // Logs in first, whatever the flags say, because a reward can only be added through the backend.
  // The connection is cut further down if Offline is set.
  game.SetOnline(true);
  ASSERT_TRUE(game.Until([&] { return game.Backend().IsOnlineAndLoggedIn(); }));
  // A reward that an earlier case could not claim is still pending and is used again, so there are
  // never two from here.
  if (due & PendingReward && !RewardService::Instance().HasPendingRewards()) AddPendingReward(game);
  game.SetOnline(!(due & Offline));
  user.isCompletelyLoaded = !(due & HalfLoaded);
  game.Screen().ToggleCinematicMode(due & Photographing);
  events.collectionEvent = due & CollectionEvent;
  events.collectedItems = due & CollectedItems ? 3 : 0;
  events.oldChallenge = due & OldChallenge;
  events.endedChallenge = due & EndedChallenge;
  events.endsShown = 0;
  events.introduction.reset();
  events.tooLow.reset();
  if (due & Introduction) events.introduction = {.localizationPrefix = "DailyChallengesBees"};
  if (due & LevelTooLow) events.tooLow = {.localizationPrefix = "CollectionEvent", .availableFromLevel = 30};
  QIV::FacebookService::Instance().ShowNeedToConnectToFacebookWarning = due & Invitation;
  user.softNotificationOptIn =
      due & OptIn ? QIV::SoftNotificationOptIn::notYetAsked : QIV::SoftNotificationOptIn::softOptOut;
  // Version 0 stands for news that were not seen. With the current version there is nothing new to
  // show.
  user.WhatsNewVersionDisplayed = due & OldVersion ? 0 : currentVersion;
  QIV::LivesService::Instance().SetLives(due & NoLives ? 0 : 5);
  // The time of the last free gems decides whether there are new ones: "now" means that today's
  // are taken, and the default time lies far in the past.
  user.LastDailyDiamondsGrantedTimestamp = due & NoFreeGems ? QIV::ServerNow() : Vexo::DateTime();

  QIV::PromotionBundleData offer;
  offer.itemIdInCatalogue = "StarterPack";
  // OfferWithoutButton creates the same offer without a kind. If both flags are set, Offer
  // decides.
  offer.promotionKind = due & Offer ? QIV::Promotion::StarterPack : QIV::Promotion::None;
  offer.startTimeUTC = "2000-01-01T00:00:00Z";
  offer.endTimeUTC = "2060-01-01T00:00:00Z";
  offer.AfterRead();
  // Assigns one copy of the offer or none, which also removes the offer of the previous case.
  user.PromotionData.currentRunningPromotions.assign(due & (Offer | OfferWithoutButton) ? 1 : 0, offer);
  user.OnPromotionsUpdate.CallListeners();
  // The callback does nothing. It is enough that something waits for the camera to rest.
  if (due & NewPet) game.Metagame().ShowWhenAtRest([] {});
}

/// Starts without an offer, which would open by itself only once.
testing::AssertionResult ArriveWithoutOffer(ScreensGame& game) {
  // Sets the level between the start and the arrival, because the chain runs by itself on arrival
  // and would use up the offer.
  if (auto started = game.Start(); !started) return started;
  game.User().CurrentLevel = 0;  // too early for an offer
  return game.AwaitIsland();
}

/// Opens the first popup that is due, as the game does when the player arrives on the island.
void RunWelcomeChain(ScreensGame& game) { game.Metagame().OnMetagameReadyForInteraction().CallListeners(); }

/// Returns the headline of a dialog, or the class of any other screen.
std::string Shown(ScreensGame& game) {
  // Many different dialogs share the class ConfirmUI, so only their headline tells them apart.
  return game.Top() == "ConfirmUI" ? game.TextOf("Headline/Ribbon/Label") : std::string(game.Top());
}

// All cases run in one game and their order matters. "No second offer so soon" needs the offer of
// the row before it, and "no second question about notifications" needs the question asked in the
// row before it.
TEST(WelcomeChain, ShowsOnlyTheFirstPopupThatIsDue) {
  ScreensGame game;
  ScriptedEvents events;
  ASSERT_TRUE(ArriveWithoutOffer(game));
  QIV::Metagame::IIslandEvents::SetCurrent(&events);
  // Opens the question about notifications once, only to read its headline for the cases below.
  game.Screens().GetUIContainer<QIV::ConfirmUI>().ShowRegisterNotificationDialog({});
  const std::string optIn = Shown(game), noPopup = "MetagameUI", endOfChallenge = "the end of a challenge";
  game.Screens().CloseAllPopups();

  constexpr int beginner = 8;  // news are for level 11 and higher, invitations for level 7 and higher
  const struct {
    const char* name;
    int level, due;     // flags of Due: what could be shown, in order of priority, and what prevents it
    std::string shown;  // the headline of a dialog, or the class of another screen
  } cases[] = {
      {"nothing is due", 12, 0, noPopup},
      {"old threats leave first, without a popup", 12, OldChallenge | Introduction | EndedChallenge | OptIn,
       noPopup},
      {"a new challenge", 12, Introduction | EndedChallenge | OptIn, "ImageToaster"},
      {"a reward waits while offline", 12, PendingReward | Offline | NoLives, "OutOfLivesUI"},
      {"a reward", 12, PendingReward | EndedChallenge | OldVersion | OptIn, "RewardUIContainer"},
      {"a challenge's end", 12, EndedChallenge | OldVersion | OptIn, endOfChallenge},
      {"news", 11, OldVersion | Invitation | NoLives, "WhatsNewUIContainer"},
      {"a beginner gets no news, and nothing else instead", beginner, OldVersion | OptIn, noPopup},
      {"an offer without a button is skipped", 12, OfferWithoutButton | NoLives, "OutOfLivesUI"},
      {"an offer waits while offline", 12, Offer | Offline | NoLives, "OutOfLivesUI"},
      {"an offer waits until a new pet was presented", 12, NewPet | Offer | OptIn, noPopup},
      {"an offer", 12, Offer | Invitation | NoLives, "PromotionUI"},
      {"no second offer so soon", 12, Offer | NoLives, "OutOfLivesUI"},
      {"an invitation", 7, Invitation | LevelTooLow | NoLives, Terms::Error::HeaderAttention()},
      {"an invitation below the event's level", 7, LevelTooLow | NoLives,
       Terms::Misc::TooLowLevelPopupHeader()},
      {"no lives", 7, NoLives | OptIn, "OutOfLivesUI"},
      {"no lives while taking a picture", 7, NoLives | Photographing, noPopup},
      {"too early for all three", 6, Invitation | LevelTooLow | OptIn, noPopup},
      {"no lives in a record that is half loaded", 7, NoLives | HalfLoaded | OptIn, optIn},
      {"no second question about notifications", 7, OptIn, noPopup},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    game.User().CurrentLevel = c.level;
    MakeDue(game, events, c.due);

    RunWelcomeChain(game);
    const bool opensPopup = c.shown != noPopup && c.shown != endOfChallenge;
    // Skipped where no popup is expected, since a second run may rightly go further. The
    // beginner's news, for example, count as seen after the first run, and the next run could ask
    // about notifications.
    if (opensPopup) RunWelcomeChain(game);  // must not open a second one
    // Claiming a reward waits for the backend below a spinner, and its popup opens only after
    // that.
    ASSERT_TRUE(game.Until([] { return !Vexo::LoadingScreen::IsSpinnerActive(); }, 5));

    // No real popup opens for the end of a challenge: the test's events only count it.
    const bool showsEndOfChallenge = events.endsShown > 0;
    EXPECT_EQ(showsEndOfChallenge ? endOfChallenge : Shown(game), c.shown);
    EXPECT_LE(game.Screens().PopupCount(), 1);
    EXPECT_LE(events.endsShown, 1);
    if (c.level == beginner) {
      EXPECT_EQ(game.User().WhatsNewVersionDisplayed, currentVersion) << "the news must count as seen";
    }
    if (c.shown == Terms::Misc::TooLowLevelPopupHeader()) {
      EXPECT_FALSE(events.tooLow) << "the warning must not come back after the next level";
    }
    game.Screens().CloseAllPopups();
    // Gives the closing popups a moment, so that the next case starts with the bare island.
    game.Play(0.1);
  }
  // Checked once for all cases, so an error that a case has logged without a visible effect is
  // found as well.
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

// Three popups are due: a reward from a challenge, the news of this version, and an offer of lives.
TEST(WelcomeChain, ShowsTheNextPopupWhenThePreviousOneCloses) {
  ScreensGame game;
  ScriptedEvents events;
  ASSERT_TRUE(ArriveWithoutOffer(game));
  game.User().CurrentLevel = 11;  // the first level with news
  // Being out of lives is what brings up the last of the three popups, OutOfLivesUI.
  MakeDue(game, events, PendingReward | OldVersion | NoLives);
  QIV::Metagame::IIslandEvents::SetCurrent(&events);
  ASSERT_TRUE(game.EmptyQueue());

  RunWelcomeChain(game);
  // The chain is started only once. Each further popup must be opened by the closing of the one
  // before it, in this order.
  for (const char* screen : {"RewardUIContainer", "WhatsNewUIContainer", "OutOfLivesUI"}) {
    ASSERT_TRUE(game.Shows(screen));
    Vexo::UIContainer& popup = *game.Screens().GetTopUIContainer();
    // Waits until the popup has finished opening, so that the back key meets it in its normal
    // state.
    ASSERT_TRUE(game.Until([&] { return popup.CurrentState() == Vexo::UIContainer::State::Open; }));
    popup.BackButtonPressed();
  }

  EXPECT_FALSE(RewardService::Instance().HasPendingRewards());
  EXPECT_EQ(events.rewardTheme, themeOfPendingReward) << "the reward must be shown in its challenge's theme";
  // Compares both balances with each other rather than with a number, so the amount of the reward
  // may change.
  EXPECT_EQ(game.CoinsOnBackend(), game.User().Coins.Value()) << "the backend must have paid the reward, too";
}

// A failed claim must end the chain instead of passing on to the news, and the reward must stay
// pending for the next arrival.
TEST(WelcomeChain, IfARewardCannotBeClaimedShowsNothingAndClaimsItAgainNextTime) {
  ScreensGame game;
  ScriptedEvents events;
  ASSERT_TRUE(ArriveWithoutOffer(game));
  game.User().CurrentLevel = 11;  // the first level with news
  MakeDue(game, events, PendingReward | OldVersion | NoLives);
  QIV::Metagame::IIslandEvents::SetCurrent(&events);
  ASSERT_TRUE(game.EmptyQueue());

  // Set directly before the chain runs and after the queue was emptied, so that the one failure
  // hits the claim and no older request.
  Platform::Faults::Of(Platform::Service::Backend).FailNext(1);
  RunWelcomeChain(game);
  ASSERT_TRUE(game.Until([] { return !Vexo::LoadingScreen::IsSpinnerActive(); }, 5));
  EXPECT_EQ(game.Top(), "MetagameUI") << "neither news nor another popup may open";

  ASSERT_TRUE(game.EmptyQueue());
  RunWelcomeChain(game);
  EXPECT_TRUE(game.Shows("RewardUIContainer"));
}

// Each case starts the game anew, puts four tutorial steps into a known state and checks which of
// them the chain begins. Where none may begin, NoLives makes a popup due instead, which shows that
// the chain went on.
TEST(WelcomeChain, BeginsOnlyTheFirstIntroductionThatIsDue) {
  constexpr FTUEStep event = FTUEStep::ContextualCollectionEventIntroduction,
                     shop = FTUEStep::ContextualCollectionEventShopReward1,
                     bar = FTUEStep::Contextual_ProgressBarFTUE, tutorialEnd = FTUEStep::FTUEEndFTUE;
  using StepList = std::vector<FTUEStep>;
  const struct {
    const char* name;
    int level, due;               // the player's level, and flags of Due
    // The steps in "complete" are set before the chain runs. "begun" lists only steps that were
    // not complete before.
    StepList complete, begun;     // before and after the player arrives
    const char* shown = nullptr;  // null: whatever the step's script shows
    // What must have begun once the basic tutorial ends, without a second run of the chain. Empty
    // if that is not tested.
    StepList begunAfterTutorial{};
  } cases[] = {
      {"the event", 6, CollectionEvent | CollectedItems | NoLives, {tutorialEnd}, {event}},
      {"the event waits for the first lessons", 6, CollectionEvent | NoLives, {}, {}, "MetagameUI", {event}},
      {"the event's shop", 6, CollectionEvent | CollectedItems | NoLives, {tutorialEnd, event}, {shop}},
      {"the event's shop, not before the first item",
       6,
       CollectionEvent | NoLives,
       {tutorialEnd, event},
       {},
       "OutOfLivesUI"},
      {"the event's shop, not when its present is taken",
       6,
       CollectionEvent | CollectedItems | NoFreeGems | NoLives,
       {tutorialEnd, event},
       {},
       "OutOfLivesUI"},
      {"the progress bar",
       6,
       CollectionEvent | CollectedItems,
       {tutorialEnd, event, shop},
       {bar},
       "MetagameBarToaster"},
      {"the progress bar, only once", 6, 0, {tutorialEnd, bar}, {}, "MetagameUI"},
      {"the progress bar, on no other level", 7, 0, {tutorialEnd}, {}, "MetagameUI"},
  };
  ScreensGame game;
  ScriptedEvents events;
  ASSERT_TRUE(game.Start());
  // Saved before tutorials are switched on, so that the restarts below load a player who has no
  // first lessons left. Each case then sets the level that it needs.
  game.User().ToNextLevel(40);  // past all lessons of the first levels
  game.User().SaveUserData();
  ASSERT_TRUE(game.EmptyQueue());
  game.withTutorials = true;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ASSERT_TRUE(game.Start());
    ASSERT_TRUE(game.AwaitIsland());
    QIV::Metagame::IIslandEvents::SetCurrent(&events);
    game.User().CurrentLevel = c.level;
    MakeDue(game, events, c.due);
    // Resets what must be open and completes what must be done, as the steps of earlier cases may
    // have been saved.
    for (const FTUEStep step : {tutorialEnd, event, shop, bar}) {
      if (std::ranges::count(c.complete, step) == 0)
        Steps::Reset(step);
      else if (!Steps::IsComplete(step))
        Steps::SetAsCompleted(step);
    }
    game.Screens().CloseAllPopups();
    // Leaves out the steps that the case itself has completed, as these would look like steps
    // begun by the chain.
    const auto begun = [&] {
      StepList steps;
      for (const FTUEStep step : {event, shop, bar})
        if (std::ranges::count(c.complete, step) == 0 &&
            (Steps::IsInProgress(step) || Steps::IsComplete(step)))
          steps.push_back(step);
      return steps;
    };
    // Makes sure that the preparation has not begun a step itself, which would be credited to the
    // chain.
    ASSERT_EQ(begun(), StepList());

    RunWelcomeChain(game);
    EXPECT_EQ(begun(), c.begun);
    if (c.shown) {
      EXPECT_EQ(game.Top(), c.shown);
    }
    if (!c.begunAfterTutorial.empty()) {
      // Completing the last step of the tutorial must be enough to begin the event that was
      // waiting for it.
      Steps::SetAsCompleted(tutorialEnd);
      EXPECT_EQ(begun(), c.begunAfterTutorial);
    }
    game.Kill();
  }
}

TEST(WelcomeChain, TravelsToTheThreatenedIslandAfterTheIntroduction) {
  ScreensGame game;
  ScriptedEvents events;
  ASSERT_TRUE(game.Arrive());
  game.Upgrades().UnlockIsland(1);
  QIV::Metagame::IIslandEvents::SetCurrent(&events);
  events.introduction = {.localizationPrefix = "DailyChallengesBees", .affectedIslandIndex = 1};
  RunWelcomeChain(game);
  // Gives the introduction time to open, so that the tap on the sky reaches it.
  game.Play(0.6);
  game.TapSky();  // closes the introduction
  ASSERT_TRUE(game.Until([&] { return game.User().CurrentIsland == 1; }, 5));
  EXPECT_TRUE(events.introduction->isIntroDialogDone);
}

}  // namespace
