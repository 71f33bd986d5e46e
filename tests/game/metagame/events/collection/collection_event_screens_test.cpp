/*
 * Plays whole visits to a collection event through a simulated game and checks what the player
 * sees, hears and gains. As a rule a test launches the game with an event, arrives on the island,
 * adds items with Collect, opens the event's main screen and waits for its counter before it taps
 * on. Objects are found by a path of names, so the texts, sprites and reward states compared here
 * come from the live scene. Time moves by Play and Until, or in jumps of days by
 * SimulateBackground, which is how an event ends in the middle of a test. Helpers with fatal
 * assertions return early when they fail, so callers that depend on their result wrap them in
 * ASSERT_NO_FATAL_FAILURE.
 */
#include <gtest/gtest.h>

#include <set>

#include "engine/app/app.h"
#include "engine/audio/audio.h"
#include "engine/text/terms.h"
#include "game/events/collection/collection_event_view_manager.h"
#include "game/metagame/events/collection/collection_event_main_ui.h"
#include "game/metagame/events/collection/event_screens_game.h"
#include "game/metagame/islands/i_island_events.h"
#include "game/tutorial/steps.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "platform/faults.h"
#include "platform/store/embedded_store.h"

namespace {

using QIV::Metagame::CollectionEventRewardEntry;

/// Returns the states of the four rewards, cheapest first.
std::string RewardStates() {
  std::string states;
  // The entries stand in the scene with the dearest first, so each state goes in front of those
  // before it. With only the cheapest reward unlocked, the last step puts " claimable" before "
  // locked locked locked". Claim is looked at before Tick, so an entry that showed both would
  // count as claimable.
  for (const auto& entry : ScreensGame::Find("MainUI/Rewards")->Children())
    states.insert(0, entry->Find("Claim")->Active()  ? " claimable"
                     : entry->Find("Tick")->Active() ? " claimed"
                                                     : " locked");
  // Cuts off the leading space. An empty string has none, and substr(1) would throw on it.
  return states.empty() ? states : states.substr(1);
}
std::string CountShown() { return ScreensGame::TextOf("MainUI/Counter/Count"); }
// A missing object gives a text that matches no sprite path, so the comparison fails with a
// readable message instead of a crash on a null pointer. An object that is found must have an
// image with a sprite.
std::string SpriteAt(std::string_view name) {
  const Engine::SceneObject* found = ScreensGame::Find(name);
  return found ? found->Get<Engine::Image>()->Sprite()->Path() : "(not shown)";
}

/// Returns the last event that has started or stopped music.
std::string_view LastMusic() {
  // Later matches overwrite earlier ones, so the whole list is walked. The result stays empty if
  // no music event has fired. It is a view, so it must be used before the list of fired events
  // changes.
  std::string_view last;
  for (const std::string_view name : Engine::Audio::Fired())
    if (name.ends_with("BackgroundMusic")) last = name;
  return last;
}

/// Expects that no label of the top screen shows nothing, or a term's key, in place of the term's text.
void ExpectTranslatedTextsOnTopScreen() {
  // A label without a key passes, since its text does not come from a term. One with a key fails
  // if its text is empty or is still the key itself. Screens behind the top one are not searched,
  // so the call belongs at the moment when the screen in question is in front.
  std::vector<Engine::Text*> labels;
  ScreensGame::Screens().GetTopUIContainer()->Object().FindAllInSubtree(labels);
  for (const Engine::Text* label : labels)
    EXPECT_TRUE(label->Key().empty() || (!label->Value().empty() && label->Value() != label->Key()))
        << label->LogName() << ": " << label->Key();
}

TEST(CollectionEventScreens, ShowThePicturesOfEachThemeAndCloseByTheirButtons) {
  const std::pair<std::string, std::string> themes[] = {{"Default", "lanterns"},    {"Donut", "donut"},
                                                        {"Halloween", "halloween"}, {"Cloud", "cloud"},
                                                        {"Picnic", "picnic"},       {"Beach", "beach"}};
  // The folder is given apart from the theme because the two names differ for the default theme,
  // whose pictures lie under "lanterns".
  for (const auto& [theme, folder] : themes) {
    SCOPED_TRACE(theme);
    EventScreensGame game;
    game.LaunchWithEvent(theme);
    ASSERT_TRUE(game.ArriveInEvent());
    EXPECT_EQ(SpriteAt("CollectionEvent/Find"), "events/" + folder + "/find");
    const struct {
      std::string opener, screen, closer;
    } steps[] = {{"CollectionEvent/Button", "WelcomeView", "Close"},
                 {"MainUI/Information", "InformationView", "Close"},
                 {"MainUI/Rankings", "ParticipantsView", "Close"}};
    // The order matters: the first opener is the button on the island, and closing the welcome
    // leads to the main screen, where the other two openers are.
    for (const auto& step : steps) {
      ASSERT_TRUE(game.Tap(step.opener));
      ASSERT_TRUE(game.Shows("CollectionEvent" + step.screen));
      EXPECT_EQ(SpriteAt(step.screen + "/Ribbon"), "events/" + folder + "/ribbon");
      ExpectTranslatedTextsOnTopScreen();
      ASSERT_TRUE(game.Tap(step.screen + '/' + step.closer));
      ASSERT_TRUE(game.Shows("CollectionEventMainUI"));
      // Taps are off while the counter runs, so the next opener could not be tapped before it has
      // finished.
      ASSERT_TRUE(game.CounterFinishes());
    }
    ExpectTranslatedTextsOnTopScreen();
    ASSERT_TRUE(game.Tap("MainUI/Play"));
    EXPECT_EQ(SpriteAt("PreGameUI/Event/Paper"), "events/" + folder + "/panel");
    // No level has been won in this game, so the introduction comes before the level.
    ASSERT_TRUE(game.Tap("PreGameUI/Play"));
    ASSERT_TRUE(game.Shows("CollectionEventFTUEView"));
    ExpectTranslatedTextsOnTopScreen();
    // The screens lie on top of each other and are closed from the front to the back:
    // introduction, level panel, main screen.
    for (const char* close : {"FTUEView/Close", "PreGameUI/Close", "MainUI/Close"})
      ASSERT_TRUE(game.Tap(close));
    ASSERT_TRUE(game.ReturnsToIslandScreen());

    // An ordinary level looks as usual again.
    ASSERT_TRUE(game.Tap("MetagameUI/Play"));
    EXPECT_EQ(SpriteAt("PreGameUI/Paper"), "ui/panel");
    EXPECT_EQ(game.Find("PreGameUI/Hint")->Get<Engine::Text>()->GetColour(), Engine::Colour::Hex(0x8a4a80))
        << "the hint must have its own colour again";
    EXPECT_EQ(game.Errors(), std::vector<std::string>());
  }
}

TEST(CollectionEventScreens, CountUpOnlyNewItemsAndThenTakeTapsAgain) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  game.Collect(40);
  ASSERT_TRUE(game.OpenMain());
  std::set<int> counts;
  // The condition is also the probe: each time it is evaluated it notes the count on show, and it
  // ends the wait once taps are accepted again. The set drops repeats, so a count may stay for
  // several frames.
  ASSERT_TRUE(game.Until([&] {
    counts.insert(std::stoi(CountShown()));
    return Engine::UIEvents::Enabled();
  }));
  // At most 15 items fly into the bar, and each adds 2. The last one adds the rest.
  EXPECT_EQ(counts, (std::set{0, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22, 24, 26, 28, 40}));
  EXPECT_EQ(std::ranges::count(Engine::Audio::Fired(), "DooberingCoins"), 15)
      << "the coin sound must play once for each item that arrives";

  ASSERT_TRUE(game.Tap("MainUI/Close"));
  game.Collect(10);
  ASSERT_TRUE(game.OpenMain());
  // The first 40 items have been counted before, so the bar starts there and runs only through the
  // 10 new ones, up to 50.
  EXPECT_EQ(CountShown(), "40");
  ASSERT_TRUE(game.CounterFinishes());
  EXPECT_EQ(CountShown(), "50");
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, UnlockARewardAsSoonAsTheCounterReachesItsCost) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  constexpr int collected = 40;
  // The amount must lie between the costs of the first two rewards, or the single "claimable"
  // expected below would be wrong. If the costs change, this stops the build instead of letting
  // the test fail in a confusing way.
  static_assert(game.itemsForFirstReward < collected && collected < game.itemsForSecondReward);
  game.Collect(collected);
  ASSERT_TRUE(game.OpenMain());
  // All 40 items are already collected here, yet the rewards follow the count on show, which has
  // just begun to rise.
  EXPECT_EQ(RewardStates(), "locked locked locked locked");
  ASSERT_TRUE(game.Until([&] { return RewardStates() == "claimable locked locked locked"; }));
  // Read right after the wait ends, before any more time is played, so it is the count at which
  // the reward unlocked.
  const int countAtUnlock = std::stoi(CountShown());
  EXPECT_GE(countAtUnlock, game.itemsForFirstReward);
  // After 14 items the bar shows 28. A lower count, 26 at most, means that no more than 13 of the
  // 15 have arrived.
  constexpr int countBeforeLastItem = 14 * 2;  // 15 items fly in; each adds 2, and the last one the rest
  EXPECT_LT(countAtUnlock, countBeforeLastItem) << "the reward must not wait for the last items";
  ASSERT_TRUE(game.CounterFinishes());
  // Checked after the counter has finished, because the items that arrive after the unlocking must
  // not play the sound again.
  EXPECT_EQ(std::ranges::count(Engine::Audio::Fired(), "PetGiftAppear"), 1)
      << "the reward's sound must play once";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

// While the counter runs, a "Doober" flies to it for each new item.
TEST(CollectionEventScreens, ShowTheWholeCountAtOnceIfTheyWereClosedWhileTheCounterRan) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  game.Collect(game.itemsForSecondReward);
  ASSERT_TRUE(game.OpenMain());
  // Long enough for items to be in flight, but not for the counter to end. The check for a Doober
  // proves it; without it the test could pass without having interrupted anything.
  game.Play(1);
  ASSERT_TRUE(game.Find("MainUI/Doober"));
  game.Screens().CloseAllPopups();

  ASSERT_TRUE(game.OpenMain());
  // There is no wait between opening and these checks, so a counter that started again would show
  // up here as a Doober or as a lower count.
  EXPECT_FALSE(game.Find("MainUI/Doober"));
  EXPECT_EQ(CountShown(), std::to_string(game.itemsForSecondReward));
  EXPECT_EQ(RewardStates(), "claimable claimable locked locked");
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, LetThePlayerClaimARewardAfterAnAttemptOffline) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  game.Collect(game.itemsForFirstReward);
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.CounterFinishes());
  game.SetOnline(false);
  ASSERT_TRUE(game.Tap("MainUI/Claim"));
  ASSERT_TRUE(game.Tap("OfflineNoticeUI/Confirm"));
  game.SetOnline(true);
  // The connection does not return at once. A claim before the login is complete could end in the
  // offline notice again.
  ASSERT_TRUE(game.Until([&] { return game.Backend().IsOnlineAndLoggedIn(); }));
  ASSERT_TRUE(game.Tap("MainUI/Claim"));
  ASSERT_TRUE(game.Tap("CollectionEventRewardUI/Claim"));
  EXPECT_TRUE(game.Until([] { return RewardStates() == "claimed locked locked locked"; }, 1));
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, GiveEachRewardOnceInEachEventEvenIfTheNextOneHasTheSameTheme) {
  EventScreensGame game;
  game.LaunchWithEvent("Donut");  // again in each week
  ASSERT_TRUE(game.ArriveInEvent());
  // Both passes go through the same steps in one running game, so anything remembered from the
  // first week, such as a claimed reward or a highlight, would fail the second.
  for (int week = 0; week < 2; ++week) {
    SCOPED_TRACE(week);
    EXPECT_FALSE(game.Find("CollectionEvent/Highlight"));
    game.Collect(game.itemsForFirstReward);
    ASSERT_TRUE(game.Until([&] { return game.Find("CollectionEvent/Highlight"); }, 1.1))
        << "the button on the island must show that a reward can be claimed";
    ASSERT_TRUE(game.OpenMain());
    ASSERT_TRUE(game.CounterFinishes());
    ASSERT_EQ(RewardStates(), "claimable locked locked locked");

    const int coins = game.User().Coins;
    ASSERT_TRUE(game.Tap("MainUI/Claim"));
    ASSERT_TRUE(game.Tap("CollectionEventRewardUI/Claim"));
    ASSERT_TRUE(game.Until([] { return RewardStates() == "claimed locked locked locked"; }, 1))
        << "the reward must be given in this week, too, and then not again";
    EXPECT_EQ(game.User().Coins, coins + game.Event().GetRewards()[0].Reward.amount);

    // The event ends while its screen is open. The next one begins four days later.
    const std::string id = game.Event().Id();
    // The event starts on a Monday and ends after Tuesday, so three days lead to Thursday. Four
    // more make a full week, and it is Monday again.
    Engine::App::SimulateBackground(3 * game.day);
    ASSERT_TRUE(game.Until([&] { return !game.Event().IsAllowedToPlay(); }));
    EXPECT_EQ(CountShown(), std::to_string(game.itemsForFirstReward)) << "the open screen must not change";
    // The screen still shows the old event, but its Play button must now lead to the island
    // instead of a level.
    ASSERT_TRUE(game.Tap("MainUI/Play"));
    ASSERT_TRUE(game.ReturnsToIslandScreen());
    ASSERT_TRUE(game.Until([&] { return !game.Find("CollectionEvent/Button"); }, 1.1));
    Engine::App::SimulateBackground(4 * game.day);
    ASSERT_TRUE(game.Until([&] { return game.Event().IsAllowedToPlay() && game.Event().Id() != id; }, 300));
    // Whatever has opened by itself at the start of the new event is closed, and the island gets a
    // moment to update its button, because the next pass first expects no highlight.
    game.Screens().CloseAllPopups();
    game.Play(1.1);
  }
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, GiveARewardOnceEvenIfThePlayerClaimsItAgainBeforeTheLateAnswer) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  game.Collect(game.itemsForFirstReward);
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.CounterFinishes());
  // Both are read before the first claim, so that the sum at the end shows a reward given twice.
  const int coins = game.User().Coins, coinsOfReward = game.Event().GetRewards()[0].Reward.amount;

  Platform::Faults::Of(Platform::Service::Backend).SetDelay(22);  // seconds; the spinner gives up before
  ASSERT_TRUE(game.Tap("MainUI/Claim"));
  ASSERT_TRUE(game.Until([] { return !Vexo::LoadingScreen::IsSpinnerActive(); }));
  ASSERT_TRUE(game.Tap("MainUI/Claim"));  // the second try, which only opens a notice
  // The delay is lifted only after the second tap, so both tries are made while the backend is
  // slow.
  Platform::Faults::Clear();

  // The answer to the first try has opened the reward in front of the notice.
  ASSERT_TRUE(game.Tap("CollectionEventRewardUI/Claim"));
  ASSERT_TRUE(game.Shows("ConfirmUI")) << "a notice must ask the player to wait";
  ASSERT_TRUE(game.Tap("Dialog/Confirm"));
  // Plays on for longer than the delay of 22, so that a second answer, if the second tap had sent
  // a request, would have had time to open the reward again.
  game.Play(30, 0.1);
  EXPECT_EQ(game.Top(), "CollectionEventMainUI") << "the reward must not come again";
  EXPECT_EQ(RewardStates(), "claimed locked locked locked");
  EXPECT_EQ(game.User().Coins, coins + coinsOfReward);
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

// The introduction explains the items of the event. It comes before each level until one is won.
TEST(CollectionEventScreens, AWonLevelShowsItsItemsAndEndsTheIntroductions) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.EnterEventLevel());
  // Entering the level does not set the flag, although the introduction has been seen by then.
  // Winning does, as the check after the win shows.
  EXPECT_FALSE(game.Event().HasCollectionEventFTUEUIShown());
  ASSERT_TRUE(game.WinLevel());
  EXPECT_TRUE(game.Event().HasCollectionEventFTUEUIShown());
  EXPECT_EQ(game.TextOf("PostGameUI/Items/Count"), std::to_string(game.itemsPerLevel));
  EXPECT_FALSE(game.Find("PostGameUI/Standard")) << "the rewards of a standard level must be hidden";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

/// Wins a level from the island on, and plays until the event's main screen has counted the new items.
void WinEventLevel(EventScreensGame& game) {
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.EnterEventLevel());
  ASSERT_TRUE(game.WinLevel());
  ASSERT_TRUE(game.Tap("PostGameUI/Continue"));
  ASSERT_TRUE(game.CounterFinishes());
  ASSERT_FALSE(game.Metagame().Activated()) << "the island must wait until the screen closes";
}

TEST(CollectionEventScreens, LeadFromAWonLevelToTheIslandByEveryExit) {
  // Lambdas without captures convert to plain function pointers, so the ways out fit in one table.
  // They return nothing, and a fatal assertion inside one would leave only the lambda, which is
  // why the close button uses EXPECT_TRUE.
  const struct {
    const char* name;
    void (*leave)(EventScreensGame&);
  } exits[] = {{"close button", [](auto& game) { EXPECT_TRUE(game.Tap("MainUI/Close")); }},
               {"back key", [](auto& game) { game.PressBack(); }},
               {"all popups closed", [](auto& game) { game.Screens().CloseAllPopups(); }}};
  for (const auto& exit : exits) {
    SCOPED_TRACE(exit.name);
    EventScreensGame game;
    game.LaunchWithEvent();
    ASSERT_TRUE(game.ArriveInEvent());
    ASSERT_NO_FATAL_FAILURE(WinEventLevel(game));
    // Checked before leaving: the music of the island already plays on the event's main screen,
    // although the island itself is not yet active.
    EXPECT_EQ(LastMusic(), "MetagameBackgroundMusic");
    exit.leave(game);
    EXPECT_TRUE(game.ReturnsToIslandScreen());
    EXPECT_EQ(game.Errors(), std::vector<std::string>());
  }
}

TEST(CollectionEventScreens, LeadFromAWonLevelToTheNextOneWithoutTheIsland) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_NO_FATAL_FAILURE(WinEventLevel(game));
  ASSERT_TRUE(game.EnterEventLevel());
  // The event's levels begin at 2001, and one has been won, so the next is 2002.
  EXPECT_EQ(game.Level().Level()->LevelId(), 2002) << "the event's second level must begin";
  game.Play(3);
  EXPECT_FALSE(game.Metagame().Activated());
}

TEST(CollectionEventScreens, LeadFromTheLevelThatEarnsThePetToTheIslandWithThePet) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  // The win adds itemsPerLevel to this, which makes exactly itemsForPet.
  game.Collect(game.itemsForPet - game.itemsPerLevel);  // so one more level earns the pet
  ASSERT_NO_FATAL_FAILURE(WinEventLevel(game));

  // The pet is the dearest reward, and the entries stand with the dearest first. Cheaper rewards
  // are claimable by now too, so the click goes straight to this entry instead of to a button
  // found by name.
  const Engine::SceneObject& petReward = *game.Find("MainUI/Rewards")->Children().front();
  petReward.Get<CollectionEventRewardEntry>()->ClaimButtonClicked();
  ASSERT_TRUE(game.Tap("PetStatsUI/Continue"));
  EXPECT_TRUE(game.User().InventoryContainsPet(game.Event().GetEventPetId()));
  EXPECT_EQ(std::ranges::count(Engine::Audio::Fired(), "BuyPet"), 1);
  EXPECT_TRUE(game.Until([&] { return game.Island().Pets().size() == 1; }, 10));
  EXPECT_TRUE(game.ReturnsToIslandScreen());
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, TheQuestionBeforeALevelIsQuitDoesNotSpeakOfALostLife) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.EnterEventLevel());
  ASSERT_TRUE(game.ShootFirstBubble());
  ASSERT_TRUE(game.Until([&] { return game.CanTap("TopBar/Settings"); }));
  game.PressBack();
  ASSERT_TRUE(game.Shows("ConfirmUI2Buttons"));
  // Compared with the term and not with a literal text, so a new wording does not break the test.
  EXPECT_EQ(game.TextOf("ConfirmUI2Buttons/Panel/Body"), Engine::Terms::Get("Gameplay/QuitTextEvent"));
}

TEST(CollectionEventScreens, LeadFromALostLevelToARetryOrBackToTheMainScreen) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  constexpr int firstLevelOfEvent = 2001;
  // The level is marked as hard before any panel opens, so that the panel for the retry can show
  // it.
  game.User().HardLevelIds.LevelIds.push_back(firstLevelOfEvent);
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.EnterEventLevel());
  // Reports the loss straight to the listeners, so that no level has to be played out.
  game.Level().OnLevelEnded().CallListeners(/*won=*/false);
  ASSERT_TRUE(game.Shows("ConfirmLevelFailUI"));
  EXPECT_FALSE(game.Find("ConfirmLevelFailUI/Heart"))
      << "the screen must not show a lost life: events cost none";
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  EXPECT_TRUE(game.Find("PreGameUI/Event/HardPaper")) << "the screen must show that the level is hard";
  ASSERT_TRUE(game.Tap("FTUEView/Play"));  // the introduction comes again until a level is won
  ASSERT_TRUE(game.EnterLevel());

  // The second loss takes the other way out: closing the panel leads to the event's main screen,
  // and from there to the island.
  game.Level().OnLevelEnded().CallListeners(/*won=*/false);
  ASSERT_TRUE(game.Tap("PreGameUI/Close"));
  ASSERT_TRUE(game.Tap("MainUI/Close"));
  EXPECT_TRUE(game.ReturnsToIslandScreen());
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

/// Ends the event while the game is in the background.
testing::AssertionResult EndEvent(EventScreensGame& game) {
  // Three days are enough from any point of a test that begins on the event's Monday, as the event
  // ends after Tuesday. The wait lets the game notice the new time before the caller goes on.
  Engine::App::SimulateBackground(3 * game.day);
  return game.Until([&] { return !game.Event().IsAllowedToPlay(); });
}

/// Expects a notice that the event has ended. It must lead to the island, and not come again there.
void ExpectOneNoticeOfTheEnd(EventScreensGame& game) {
  ASSERT_TRUE(game.Shows("ConfirmUI"));
  EXPECT_EQ(game.TextOf("Dialog/Body"), Engine::Terms::Get("CollectionEvent/EventOverText"));
  game.Play(1);
  game.PressBack();
  EXPECT_TRUE(game.ReturnsToIslandScreen());
  // Time for a second notice to appear, if one were still waiting on the island.
  game.Play(3);
  EXPECT_EQ(game.Top(), "MetagameUI");
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, StartNoLevelOnceTheEventHasEnded) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.CounterFinishes());
  ASSERT_TRUE(game.Tap("MainUI/Play"));
  // The panel must be open and ready before the event ends, since the case under test is a tap on
  // a button that was offered while the event still ran.
  ASSERT_TRUE(game.Until([&] { return game.CanTap("PreGameUI/Play"); }));
  ASSERT_TRUE(EndEvent(game));
  ASSERT_TRUE(game.Tap("PreGameUI/Play"));
  ASSERT_TRUE(game.Tap("MainUI/Close")) << "instead of a level, the event's main screen must be there";
  EXPECT_TRUE(game.ReturnsToIslandScreen());
}

TEST(CollectionEventScreens, SayAfterALevelThatTheEventHasEndedDuringIt) {
  for (const bool won : {true, false}) {
    SCOPED_TRACE(won ? "the level was won" : "the level was lost");
    EventScreensGame game;
    game.LaunchWithEvent();
    ASSERT_TRUE(game.ArriveInEvent());
    ASSERT_TRUE(game.OpenMain());
    ASSERT_TRUE(game.EnterEventLevel());
    ASSERT_TRUE(EndEvent(game));
    game.Level().OnLevelEnded().CallListeners(won);
    if (won) {
      // After a win the results come first, and the notice follows when they are left. After a
      // loss nothing needs to be tapped.
      ASSERT_TRUE(game.Tap("PostGameUI/Continue"));
    }
    ExpectOneNoticeOfTheEnd(game);
  }
}

TEST(CollectionEventScreens, StartNoRetryOnceTheEventHasEnded) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.EnterEventLevel());
  game.Level().OnLevelEnded().CallListeners(/*won=*/false);
  // The retry must already be on offer when the event ends, so that the tap itself has to find
  // out.
  ASSERT_TRUE(game.Until([&] { return game.CanTap("PreGameUI/Retry"); }));
  ASSERT_TRUE(EndEvent(game));
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  ExpectOneNoticeOfTheEnd(game);
}

TEST(CollectionEventScreens, SellNoMoreBubblesOnceTheEventHasEnded) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.EnterEventLevel());
  const int gems = game.User().Gems;
  game.OpenContinueOffer();
  ASSERT_TRUE(game.Until([&] { return game.CanTap("PurchaseConfirmUI/Continue"); }));
  ASSERT_TRUE(EndEvent(game));
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
  // The backend's balance is compared, since it shows whether a purchase really went through,
  // whatever the device displays.
  EXPECT_EQ(game.GemsOnBackend(), gems);
  ExpectOneNoticeOfTheEnd(game);
}

TEST(CollectionEventScreens, LetAPlayerKeepTheGemsThatWereBoughtForMoreBubblesIfTheEventHasEnded) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.EnterEventLevel());
  const int gems = game.User().Gems;
  game.User().Gems.Set(0);  // only on the device, so that the offer leads to the shop
  game.OpenContinueOffer();
  ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
  ASSERT_TRUE(game.Until([&] { return game.CanTap("Gems1/Buy"); }));
  ASSERT_TRUE(EndEvent(game));

  constexpr int boughtGems = 40;
  // Must be set before the tap on Buy, as it decides how the next purchase ends.
  Platform::EmbeddedStore::SetNextOutcome(Platform::EmbeddedStore::Outcome::Paid);
  ASSERT_TRUE(game.Tap("Gems1/Buy"));
  ASSERT_TRUE(game.Tap("PurchaseStatusUI/Ok"));
  // The backend never saw the gems set to 0 on the device, so its balance is the old one plus the
  // 40 bought.
  EXPECT_EQ(game.GemsOnBackend(), gems + boughtGems) << "none of them must be spent on the offer";
  ExpectOneNoticeOfTheEnd(game);
}

TEST(CollectionEventScreens, StopTheWelcomesCountdownWhenTheEventHasEnded) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.Tap("CollectionEvent/Button"));
  ASSERT_TRUE(game.Shows("CollectionEventWelcomeView"));
  // The test began on a Monday at 10:00, and the event ends after Tuesday. So 1d 14h were left a moment ago.
  EXPECT_EQ(game.TextOf("WelcomeView/Timer/Left"), "1d 13h");
  // Only 38 hours were left, so three days put the clock well past the end while the welcome stays
  // open.
  Engine::App::SimulateBackground(3 * game.day);
  game.Play(1.5);
  EXPECT_EQ(game.TextOf("WelcomeView/Timer/Left"), "-");
  ASSERT_TRUE(game.Tap("WelcomeView/Play"));
  EXPECT_TRUE(game.ReturnsToIslandScreen());
}

TEST(CollectionEventScreens, ShowNoLeaderBeforeSomebodyHasCollectedAnItem) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.OpenMain());
  EXPECT_TRUE(game.Find("MainUI/Nobody")) << "a text must say that nobody leads yet";
  EXPECT_FALSE(game.Find("MainUI/Crown"));
}

// The player invites two characters of the embedded social network, who then join the group.
TEST(CollectionEventScreens, RankTheInvitedGroupByItsItems) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.InviteCharacters());
  const auto group = game.Event().GetParticipants();
  const auto& rows = game.Find("ParticipantsView/Rows")->Children();
  ASSERT_EQ(rows.size(), 5u) << "there must be a row for the player and for each of up to 4 friends";
  const char* medals[] = {"Gold", "Silver", "Bronze"};
  for (std::size_t i = 0; i < rows.size(); ++i) {
    // All five rows exist in the scene, and those beyond the group are switched off. They have
    // nothing more to check.
    ASSERT_EQ(rows[i]->Active(), i < group.size());
    if (i >= group.size()) continue;
    EXPECT_EQ(rows[i]->Find("Amount")->Get<Engine::Text>()->Value(), std::to_string(group[i].collectedItems));
    EXPECT_NE(rows[i]->Find("Name")->Get<Engine::Text>()->Value(), "");
    // Row 0 may show only Gold, row 1 only Silver and row 2 only Bronze, while rows 3 and 4 show
    // none. A member without items gets no medal, whatever the place.
    for (std::size_t medal = 0; medal < 3; ++medal)
      EXPECT_EQ(rows[i]->Find(medals[medal])->Active(), medal == i && group[i].collectedItems > 0);
  }
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

// To invite friends, a player must be connected to the social network. Until then, the button says "Connect".
// The first login links the player's account, which closes all screens. Later logins leave the event's screen
// open, so that its button must change at once.
TEST(CollectionEventScreens, OfferToInviteFriendsAsSoonAsAPlayerHasConnectedAgain) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.OpenMain());
  EXPECT_EQ(game.TextOf("MainUI/Invite/Label"), "Connect");
  ASSERT_TRUE(game.Tap("MainUI/Invite"));
  ASSERT_TRUE(game.LogInToSocialNetwork());
  ASSERT_TRUE(game.ReturnsToIslandScreen());

  for (const bool fromRanking : {false, true}) {
    SCOPED_TRACE(fromRanking ? "connected from the ranking" : "connected from the main screen");
    game.User().LogoutFromFacebook();
    game.Play(1);
    game.Kill();  // the next start learns from the backend that the account is linked

    game.LaunchWithEvent();
    ASSERT_TRUE(game.ArriveInEvent());
    ASSERT_TRUE(game.OpenMain());
    EXPECT_EQ(game.TextOf("MainUI/Invite/Label"), "Connect");
    if (fromRanking) {
      ASSERT_TRUE(game.Tap("MainUI/Rankings"));
    }
    ASSERT_TRUE(game.Tap(fromRanking ? "ParticipantsView/Invite" : "MainUI/Invite"));
    ASSERT_TRUE(game.LogInToSocialNetwork());
    game.Play(2);
    // This holds for both passes: after a login from the ranking, the main screen is in front
    // again.
    EXPECT_EQ(game.Top(), "CollectionEventMainUI");
    EXPECT_EQ(game.TextOf("MainUI/Invite/Label"), "Invite friends");
  }
  ASSERT_TRUE(game.Tap("MainUI/Rankings"));
  EXPECT_EQ(game.TextOf("ParticipantsView/Invite/Label"), "Invite friends");
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, WarnOfAnInvitationThatNeedsAHigherLevelOnlyWhileAnEventRuns) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  game.User().CurrentLevel = 9;
  for (const bool eventRuns : {true, false}) {
    // Set anew in each pass, so that the running event is the only difference between the two.
    QIV::CollectionEventViewManager::Instance().ShowLevelNotReachedWarningPopup = true;
    EXPECT_EQ(QIV::Metagame::IIslandEvents::Current().LevelNotReachedWarning().has_value(), eventRuns);
    // After the first pass this carries the clock past the event's end, so the second expects no
    // warning.
    Engine::App::SimulateBackground(3 * game.day);
  }
}

/// Arrives on the island with tutorials, as a player who has finished all others and then reaches the level
/// of collection events. The event's own tutorial is still to come.
void ReachEventLevelWithTutorials(EventScreensGame& game) {
  ASSERT_TRUE(game.Start());
  game.User().ToNextLevel(40);  // past the lessons of the first levels
  game.User().SaveUserData();
  ASSERT_TRUE(game.EmptyQueue());
  game.withTutorials = true;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.Load());
  game.User().CurrentLevel = 9;                                                // one too low for events
  game.User().softNotificationOptIn = QIV::SoftNotificationOptIn::softOptOut;  // so that no question comes
  ASSERT_TRUE(game.AwaitIsland());
  ASSERT_TRUE(game.ReturnsToIslandScreen());
  QIV::FTUE::TutorialSteps::SetAsCompleted(QIV::FTUE::FTUEStep::FTUEEndFTUE);
  game.User().CurrentLevel = 11;
  ASSERT_TRUE(game.Until([&] { return game.CanTap("CollectionEvent/Button"); }, 5));
}

TEST(CollectionEventScreens, AreNotIntroducedToAPlayerWhoHasAlreadyOpenedThem) {
  using Steps = QIV::FTUE::TutorialSteps;
  constexpr auto introduction = QIV::FTUE::FTUEStep::ContextualCollectionEventIntroduction;
  for (const bool openedByTutorial : {true, false}) {
    SCOPED_TRACE(openedByTutorial ? "opened by the introduction" : "opened by the player");
    EventScreensGame game;
    ASSERT_NO_FATAL_FAILURE(ReachEventLevelWithTutorials(game));
    ASSERT_FALSE(Steps::IsComplete(introduction));
    // Tells the listeners that the island is ready, the moment at which a tutorial may begin. It
    // is used once to start the introduction and again at the end to show that it does not return.
    const auto startTutorials = [&] { game.Metagame().OnMetagameReadyForInteraction().CallListeners(); };

    if (openedByTutorial) {
      startTutorials();
      ASSERT_TRUE(game.Tap("Toaster/CoverButton"));
      ASSERT_TRUE(game.Tap("WelcomeView/Play"));
    } else {
      // The introduction has not been started here, so opening the event by hand must be enough to
      // make it unnecessary.
      ASSERT_TRUE(game.OpenMain());
    }
    ASSERT_TRUE(game.CounterFinishes());
    ASSERT_TRUE(game.Tap("MainUI/Close"));
    ASSERT_TRUE(game.Shows("MetagameUI"));

    startTutorials();
    game.Play(2);
    EXPECT_FALSE(Steps::IsInProgress(introduction));
    EXPECT_NE(game.Top(), "ImageToaster");
    EXPECT_EQ(game.Errors(), std::vector<std::string>());
  }
}

TEST(CollectionEventScreens, TheOffersButtonShowsTheThemesItemUntilAllRewardsAreUnlocked) {
  EventScreensGame game;
  game.LaunchWithEvent("Donut");
  ASSERT_TRUE(game.ArriveInEvent());
  QIV::PromotionBundleData offer;
  offer.itemIdInCatalogue = "EventOffer";
  offer.promotionKind = QIV::Promotion::EventOffer;
  // The span is wide enough for the offer to run at whatever date the simulated clock shows.
  offer.startTimeUTC = "2000-01-01T00:00:00Z";
  offer.endTimeUTC = "2060-01-01T00:00:00Z";
  // Called once all fields are filled in, as it works on the data that was read.
  offer.AfterRead();
  game.User().PromotionData.currentRunningPromotions = {offer};
  // The list was replaced directly, so the listeners have to be told before the island can show
  // the offer.
  game.User().OnPromotionsUpdate.CallListeners();
  constexpr const char* itemToCollect = "events/donut/find";
  EXPECT_EQ(SpriteAt("EventOffer/Icon"), itemToCollect);

  // One item short of the pet, the dearest reward, so exactly that reward is still locked and the
  // offer is still of use. The next item unlocks it. Nothing is claimed in between, so it is the
  // unlocking that takes the button away.
  game.Collect(game.itemsForPet - 1);
  game.Play(2);
  EXPECT_TRUE(game.CanTap("MetagameUI/EventOffer"));
  game.Collect(1);
  game.Play(2);
  EXPECT_FALSE(game.CanTap("MetagameUI/EventOffer")) << "more items would unlock nothing";
}

}  // namespace
