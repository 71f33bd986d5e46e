#include <gtest/gtest.h>

#include <set>

#include "engine/app/app.h"
#include "engine/audio/audio.h"
#include "engine/text/terms.h"
#include "game/metagame/events/collection/collection_event_main_ui.h"
#include "game/metagame/events/collection/event_screens_game.h"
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
  for (const auto& entry : ScreensGame::Find("MainUI/Rewards")->Children())
    states.insert(0, entry->Find("Claim")->Active()  ? " claimable"
                     : entry->Find("Tick")->Active() ? " claimed"
                                                     : " locked");
  return states.empty() ? states : states.substr(1);
}
std::string CountShown() { return ScreensGame::TextOf("MainUI/Counter/Count"); }
std::string SpriteAt(std::string_view name) {
  const Engine::SceneObject* found = ScreensGame::Find(name);
  return found ? found->Get<Engine::Image>()->Sprite()->Path() : "(not shown)";
}

/// Returns the last event that has started or stopped music.
std::string_view LastMusic() {
  std::string_view last;
  for (const std::string_view name : Engine::Audio::Fired())
    if (name.ends_with("BackgroundMusic")) last = name;
  return last;
}

/// Expects that each label of the top screen that has a term shows its text.
void ExpectTermsOfTopScreen() {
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
    for (const auto& step : steps) {
      ASSERT_TRUE(game.Tap(step.opener));
      ASSERT_TRUE(game.Shows("CollectionEvent" + step.screen));
      EXPECT_EQ(SpriteAt(step.screen + "/Ribbon"), "events/" + folder + "/ribbon");
      ExpectTermsOfTopScreen();
      ASSERT_TRUE(game.Tap(step.screen + '/' + step.closer));
      ASSERT_TRUE(game.Shows("CollectionEventMainUI"));
      ASSERT_TRUE(game.CounterFinishes());
    }
    ExpectTermsOfTopScreen();
    ASSERT_TRUE(game.Tap("MainUI/Play"));
    EXPECT_EQ(SpriteAt("PreGameUI/Event/Paper"), "events/" + folder + "/panel");
    ASSERT_TRUE(game.Tap("PreGameUI/Play"));
    ASSERT_TRUE(game.Shows("CollectionEventFTUEView"));
    ExpectTermsOfTopScreen();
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
  game.Collect(40);  // enough for the first reward, but not for the second
  ASSERT_TRUE(game.OpenMain());
  EXPECT_EQ(RewardStates(), "locked locked locked locked");
  std::set<int> counts;
  int countAtUnlock = -1;
  ASSERT_TRUE(game.Until([&] {
    counts.insert(std::stoi(CountShown()));
    if (countAtUnlock < 0 && RewardStates() == "claimable locked locked locked")
      countAtUnlock = std::stoi(CountShown());
    return Engine::UIEvents::Enabled();
  }));
  // At most 15 items fly into the bar, and each adds 2. The last one adds the rest.
  EXPECT_EQ(counts, (std::set{0, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22, 24, 26, 28, 40}));
  EXPECT_TRUE(countAtUnlock >= 16 && countAtUnlock < 28) << countAtUnlock;
  EXPECT_EQ(std::ranges::count(Engine::Audio::Fired(), "DooberingCoins"), 15)
      << "the coin sound must play once for each item that arrives";
  EXPECT_EQ(std::ranges::count(Engine::Audio::Fired(), "PetGiftAppear"), 1)
      << "the reward's sound must play once";

  // When the screen is closed early, the next opening shows the whole count at once.
  ASSERT_TRUE(game.Tap("MainUI/Close"));
  game.Collect(10);
  ASSERT_TRUE(game.OpenMain());
  EXPECT_EQ(CountShown(), "40");
  game.Play(1);
  ASSERT_TRUE(game.Find("MainUI/Doober"));
  game.Screens().CloseAllPopups();
  ASSERT_TRUE(game.OpenMain());
  EXPECT_FALSE(game.Find("MainUI/Doober"));
  EXPECT_EQ(CountShown(), "50");
  EXPECT_EQ(RewardStates(), "claimable claimable locked locked");
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, GiveEachRewardOnceAndStartAgainInTheNextEventOfTheSameTheme) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  for (int week = 0; week < 2; ++week) {
    SCOPED_TRACE(week);
    EXPECT_FALSE(game.Find("CollectionEvent/Highlight"));
    game.Collect(game.itemsForFirstReward);
    ASSERT_TRUE(game.Until([&] { return game.Find("CollectionEvent/Highlight"); }, 1.1));
    ASSERT_TRUE(game.OpenMain());
    ASSERT_TRUE(game.CounterFinishes());
    ASSERT_EQ(RewardStates(), "claimable locked locked locked");

    game.SetOnline(false);
    ASSERT_TRUE(game.Tap("MainUI/Claim"));
    ASSERT_TRUE(game.Tap("OfflineNoticeUI/Confirm"));
    game.SetOnline(true);
    ASSERT_TRUE(game.Until([&] { return game.Backend().IsOnlineAndLoggedIn(); }));

    const int coins = game.User().Coins;
    ASSERT_TRUE(game.Tap("MainUI/Claim"));
    ASSERT_TRUE(game.Tap("CollectionEventRewardUI/Claim"));
    ASSERT_TRUE(game.Until([] { return RewardStates() == "claimed locked locked locked"; }, 1));
    EXPECT_EQ(game.User().Coins, coins + game.Event().GetRewards()[0].Reward.amount);

    // The event ends behind the open screen.
    const std::string id = game.Event().Id();
    Engine::App::SimulateBackground(3 * game.day);
    ASSERT_TRUE(game.Until([&] { return !game.Event().IsAllowedToPlay(); }));
    EXPECT_EQ(CountShown(), "15");
    ASSERT_TRUE(game.Tap("MainUI/Play"));
    ASSERT_TRUE(game.ReturnsToIslandScreen());
    ASSERT_TRUE(game.Until([&] { return !game.Find("CollectionEvent/Button"); }, 1.1));
    Engine::App::SimulateBackground(4 * game.day);
    ASSERT_TRUE(game.Until([&] { return game.Event().IsAllowedToPlay() && game.Event().Id() != id; }, 300));
    game.Screens().CloseAllPopups();
    game.Play(1.1);
  }
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, GiveARewardOnceEvenIfItsAnswerIsLate) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  game.Collect(game.itemsForFirstReward);
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.CounterFinishes());
  Platform::Faults::Of(Platform::Service::Backend).SetDelay(22);  // the spinner gives up before
  ASSERT_TRUE(game.Tap("MainUI/Claim"));
  ASSERT_TRUE(game.Until([] { return !Vexo::LoadingScreen::IsSpinnerActive(); }));
  ASSERT_TRUE(game.Tap("MainUI/Claim"));
  Platform::Faults::Clear();
  ASSERT_TRUE(game.Tap("CollectionEventRewardUI/Claim"));
  ASSERT_TRUE(game.Shows("ConfirmUI")) << "a notice must ask the player to wait";
  ASSERT_TRUE(game.Tap("Dialog/Confirm"));
  game.Play(30, 0.1);
  EXPECT_EQ(game.Top(), "CollectionEventMainUI");
  EXPECT_EQ(RewardStates(), "claimed locked locked locked");
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, LeadFromAWonLevelToTheIslandByEveryExit) {
  enum class Exit { CloseButton, BackKey, AllPopupsClosed, NextLevel, Pet };
  for (const Exit chosen :
       {Exit::CloseButton, Exit::BackKey, Exit::AllPopupsClosed, Exit::NextLevel, Exit::Pet}) {
    SCOPED_TRACE(static_cast<int>(chosen));
    EventScreensGame game;
    game.LaunchWithEvent();
    ASSERT_TRUE(game.ArriveInEvent());
    ASSERT_TRUE(game.OpenMain());
    ASSERT_TRUE(game.EnterEventLevel());
    EXPECT_FALSE(game.Event().HasCollectionEventFTUEUIShown());
    ASSERT_TRUE(game.WinLevel());
    EXPECT_EQ(game.TextOf("PostGameUI/Items/Count"), std::to_string(game.itemsPerLevel));
    EXPECT_FALSE(game.Find("PostGameUI/Standard"));
    EXPECT_TRUE(game.Event().HasCollectionEventFTUEUIShown());
    if (chosen == Exit::Pet) game.Collect(game.itemsForPet - game.itemsPerLevel);
    ASSERT_TRUE(game.Tap("PostGameUI/Continue"));
    ASSERT_TRUE(game.CounterFinishes());
    ASSERT_FALSE(game.Metagame().Activated());
    EXPECT_EQ(LastMusic(), "MetagameBackgroundMusic");

    if (chosen == Exit::NextLevel) {
      ASSERT_TRUE(game.EnterEventLevel());
      EXPECT_EQ(game.Level().Level()->LevelId(), 2002) << "the event's second level must begin";
      game.Play(3);
      EXPECT_FALSE(game.Metagame().Activated());
      continue;
    }
    if (chosen == Exit::CloseButton) game.Tap("MainUI/Close");
    if (chosen == Exit::BackKey) game.PressBack();
    if (chosen == Exit::AllPopupsClosed) game.Screens().CloseAllPopups();
    if (chosen == Exit::Pet) {
      game.Find("MainUI/Rewards")
          ->Children()
          .front()
          ->Get<CollectionEventRewardEntry>()
          ->ClaimButtonClicked();
      ASSERT_TRUE(game.Tap("PetStatsUI/Continue"));
      EXPECT_TRUE(game.User().InventoryContainsPet(game.Event().GetEventPetId()));
      EXPECT_EQ(std::ranges::count(Engine::Audio::Fired(), "BuyPet"), 1);
      EXPECT_TRUE(game.Until([&] { return game.Island().Pets().size() == 1; }, 10));
    }
    EXPECT_TRUE(game.ReturnsToIslandScreen());
    EXPECT_EQ(game.Errors(), std::vector<std::string>());
  }
}

TEST(CollectionEventScreens, LeadFromALostLevelToARetryOrBackToTheMainScreen) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  game.User().HardLevelIds.LevelIds.push_back(2001);  // the event's first level
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.EnterEventLevel());
  ASSERT_TRUE(game.ShootFirstBubble());
  ASSERT_TRUE(game.Until([&] { return game.CanTap("TopBar/Settings"); }));
  game.PressBack();
  ASSERT_TRUE(game.Shows("ConfirmUI2Buttons"));
  EXPECT_EQ(game.TextOf("ConfirmUI2Buttons/Panel/Body"), Engine::Terms::Get("Gameplay/QuitTextEvent"))
      << "the question must not speak of a lost life";
  game.PressBack();
  game.Level().OnLevelEnded().CallListeners(/*won=*/false);
  ASSERT_TRUE(game.Shows("ConfirmLevelFailUI"));
  EXPECT_FALSE(game.Find("ConfirmLevelFailUI/Heart"))
      << "the screen must not show a lost life: events cost none";
  ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
  EXPECT_TRUE(game.Find("PreGameUI/Event/HardPaper")) << "the screen must show that the level is hard";
  ASSERT_TRUE(game.Tap("FTUEView/Play"));  // no level has been won yet
  ASSERT_TRUE(game.EnterLevel());
  game.Level().OnLevelEnded().CallListeners(/*won=*/false);
  ASSERT_TRUE(game.Tap("PreGameUI/Close"));
  ASSERT_TRUE(game.Tap("MainUI/Close"));
  EXPECT_TRUE(game.ReturnsToIslandScreen());
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, TellOnceThatTheEventHasEndedAndLeadToTheIsland) {
  enum class End {
    BeforeTheStart,
    InALostLevel,
    InAContinueOffer,
    WhileGemsAreBought,
    BeforeTheRetry,
    InAWonLevel
  };
  for (const End end : {End::BeforeTheStart, End::InALostLevel, End::InAContinueOffer,
                        End::WhileGemsAreBought, End::BeforeTheRetry, End::InAWonLevel}) {
    SCOPED_TRACE(static_cast<int>(end));
    EventScreensGame game;
    game.LaunchWithEvent();
    ASSERT_TRUE(game.ArriveInEvent());
    const auto endEvent = [&] {
      Engine::App::SimulateBackground(3 * game.day);
      return game.Until([&] { return !game.Event().IsAllowedToPlay(); });
    };
    ASSERT_TRUE(game.OpenMain());
    if (end == End::BeforeTheStart) {
      ASSERT_TRUE(game.CounterFinishes());
      ASSERT_TRUE(game.Tap("MainUI/Play"));
      ASSERT_TRUE(game.Until([&] { return game.CanTap("PreGameUI/Play"); }));
      ASSERT_TRUE(endEvent());
      ASSERT_TRUE(game.Tap("PreGameUI/Play"));
      ASSERT_TRUE(game.Tap("MainUI/Close"));
      EXPECT_TRUE(game.ReturnsToIslandScreen());
      continue;
    }

    ASSERT_TRUE(game.EnterEventLevel());
    if (end == End::InALostLevel || end == End::InAWonLevel) {
      ASSERT_TRUE(endEvent());
    }
    if (end == End::InAContinueOffer || end == End::WhileGemsAreBought) {
      const int gems = game.User().Gems;
      const bool buysGems = end == End::WhileGemsAreBought;
      game.OpenContinueOffer();
      ASSERT_TRUE(game.Until([&] { return game.CanTap("PurchaseConfirmUI/Continue"); }));
      if (buysGems) {
        game.User().Gems.Set(0);
        ASSERT_TRUE(game.Tap("PurchaseConfirmUI/Continue"));
        ASSERT_TRUE(game.Until([&] { return game.CanTap("Gems1/Buy"); }));
      }
      ASSERT_TRUE(endEvent());
      Platform::EmbeddedStore::SetNextOutcome(Platform::EmbeddedStore::Outcome::Paid);
      ASSERT_TRUE(game.Tap(buysGems ? "Gems1/Buy" : "PurchaseConfirmUI/Continue"));
      if (buysGems) {
        ASSERT_TRUE(game.Tap("PurchaseStatusUI/Ok"));
      }
      EXPECT_EQ(game.GemsOnBackend(), buysGems ? gems + 40 : gems)
          << "bought gems must be kept, and none be spent on the offer";
    } else if (end == End::InAWonLevel) {
      ASSERT_TRUE(game.WinLevel());
      ASSERT_TRUE(game.Tap("PostGameUI/Continue"));
    } else {
      game.Level().OnLevelEnded().CallListeners(/*won=*/false);
    }
    if (end == End::BeforeTheRetry) {
      ASSERT_TRUE(game.Until([&] { return game.CanTap("PreGameUI/Retry"); }));
      ASSERT_TRUE(endEvent());
      ASSERT_TRUE(game.Tap("PreGameUI/Retry"));
    }
    ASSERT_TRUE(game.Shows("ConfirmUI"));
    EXPECT_EQ(game.TextOf("Dialog/Body"), Engine::Terms::Get("CollectionEvent/EventOverText"));
    game.Play(1);
    game.PressBack();
    EXPECT_TRUE(game.ReturnsToIslandScreen());
    game.Play(3);
    EXPECT_EQ(game.Top(), "MetagameUI");
    EXPECT_EQ(game.Errors(), std::vector<std::string>());
  }
}

TEST(CollectionEventScreens, WelcomeNobodyWithTheTimeOfAnEventThatHasEnded) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.Tap("CollectionEvent/Button"));
  ASSERT_TRUE(game.Shows("CollectionEventWelcomeView"));
  // The test begins on a Monday at 10:00, and the event ends after Tuesday.
  EXPECT_EQ(game.TextOf("WelcomeView/Timer/Left"), "1d 13h");
  Engine::App::SimulateBackground(3 * game.day);
  game.Play(1.5);
  EXPECT_EQ(game.TextOf("WelcomeView/Timer/Left"), "-");
  ASSERT_TRUE(game.Tap("WelcomeView/Play"));
  EXPECT_TRUE(game.ReturnsToIslandScreen());
}

TEST(CollectionEventScreens, ConnectInviteAndRankTheGroup) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.OpenMain());
  EXPECT_EQ(game.TextOf("MainUI/Invite/Label"), "Connect")
      << "a player can invite friends only once connected to the social network";
  EXPECT_FALSE(game.Find("MainUI/Crown")) << "no crown may be shown for 0 points";
  EXPECT_TRUE(game.Find("MainUI/Nobody"));
  ASSERT_TRUE(game.InviteCharacters());
  EXPECT_EQ(game.TextOf("ParticipantsView/Invite/Label"), "Invite friends");
  const auto group = game.Event().GetParticipants();
  const auto& rows = game.Find("ParticipantsView/Rows")->Children();
  ASSERT_EQ(rows.size(), 5u) << "there must be a row for the player and for each of up to 4 friends";
  const char* medals[] = {"Gold", "Silver", "Bronze"};
  for (std::size_t i = 0; i < rows.size(); ++i) {
    ASSERT_EQ(rows[i]->Active(), i < group.size());
    if (i >= group.size()) continue;
    EXPECT_EQ(rows[i]->Find("Amount")->Get<Engine::Text>()->Value(), std::to_string(group[i].collectedItems));
    EXPECT_NE(rows[i]->Find("Name")->Get<Engine::Text>()->Value(), "");
    for (std::size_t medal = 0; medal < 3; ++medal)
      EXPECT_EQ(rows[i]->Find(medals[medal])->Active(), medal == i && group[i].collectedItems > 0);
  }
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(CollectionEventScreens, InviteAsSoonAsAPlayerHasConnectedAgain) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  ASSERT_TRUE(game.OpenMain());
  ASSERT_TRUE(game.Tap("MainUI/Invite"));
  ASSERT_TRUE(game.AnswerPrompt("accept", 1));
  ASSERT_TRUE(game.ReturnsToIslandScreen());
  for (const bool fromRanking : {false, true}) {
    SCOPED_TRACE(fromRanking ? "invited from the ranking" : "invited from the main screen");
    game.User().LogoutFromFacebook();
    game.Play(1);
    game.Kill();  // the next start learns from the backend that the account is linked

    game.LaunchWithEvent();
    ASSERT_TRUE(game.ArriveInEvent());
    ASSERT_TRUE(game.OpenMain());
    EXPECT_EQ(game.TextOf("MainUI/Invite/Label"), "Connect");
    ASSERT_TRUE(!fromRanking || game.Tap("MainUI/Rankings"));
    ASSERT_TRUE(game.Tap(fromRanking ? "ParticipantsView/Invite" : "MainUI/Invite"));
    ASSERT_TRUE(game.AnswerPrompt("accept", 1));
    game.Play(2);
    EXPECT_EQ(game.Top(), "CollectionEventMainUI");
    EXPECT_EQ(game.TextOf("MainUI/Invite/Label"), "Invite friends");
  }
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

/// An event may begin while the player is on the island, or another welcome may come first.
TEST(CollectionEventScreens, AreNotIntroducedToAPlayerWhoHasOpenedThem) {
  using Steps = QIV::FTUE::DurationExtensions;
  using enum QIV::FTUE::FTUEStep;
  for (const bool introducedFirst : {true, false}) {
    SCOPED_TRACE(introducedFirst ? "opened by the hint" : "opened by the player");
    EventScreensGame game;
    ASSERT_TRUE(game.Start());
    game.User().ToNextLevel(40);  // past all lessons of the first levels
    game.User().SaveUserData();
    ASSERT_TRUE(game.EmptyQueue());
    game.withTutorials = true;
    game.LaunchWithEvent();
    ASSERT_TRUE(game.Load());
    game.User().CurrentLevel = 9;  // one too low
    game.User().softNotificationOptIn = QIV::SoftNotificationOptIn::softOptOut;
    ASSERT_TRUE(game.AwaitIsland());
    ASSERT_TRUE(game.ReturnsToIslandScreen());
    Steps::SetAsCompleted(FTUEEndFTUE);
    ASSERT_FALSE(Steps::IsComplete(ContextualCollectionEventIntroduction));
    game.User().CurrentLevel = 11;
    ASSERT_TRUE(game.Until([&] { return game.CanTap("CollectionEvent/Button"); }, 5));
    const auto welcome = [&] { game.Metagame().OnMetagameReadyForInteraction().CallListeners(); };

    if (introducedFirst) {
      welcome();
      ASSERT_TRUE(game.Tap("Toaster/CoverButton"));
      ASSERT_TRUE(game.Tap("WelcomeView/Play"));
    } else {
      ASSERT_TRUE(game.OpenMain());
    }
    ASSERT_TRUE(game.CounterFinishes());
    ASSERT_TRUE(game.Tap("MainUI/Close"));
    ASSERT_TRUE(game.Shows("MetagameUI"));
    welcome();
    game.Play(2);
    EXPECT_FALSE(Steps::IsInProgress(ContextualCollectionEventIntroduction));
    EXPECT_NE(game.Top(), "ImageToaster");
    EXPECT_EQ(game.Errors(), std::vector<std::string>());
  }
}

TEST(CollectionEventScreens, TheOffersButtonShowsWhatTheThemeCollects) {
  EventScreensGame game;
  game.LaunchWithEvent();
  ASSERT_TRUE(game.ArriveInEvent());
  QIV::PromotionBundleData offer;
  offer.itemIdInCatalogue = "EventOffer";
  offer.promotionKind = QIV::Promotion::EventOffer;
  offer.startTimeUTC = "2000-01-01T00:00:00Z";
  offer.endTimeUTC = "2060-01-01T00:00:00Z";
  offer.AfterRead();
  game.User().PromotionData.currentRunningPromotions = {offer};
  game.User().OnPromotionsUpdate.CallListeners();
  EXPECT_EQ(SpriteAt("EventOffer/Icon"), "events/donut/find");
}

}  // namespace
