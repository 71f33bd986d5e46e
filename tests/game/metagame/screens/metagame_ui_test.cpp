/*
 * Plays the whole game up to the island and checks what its screen shows of the player's account:
 * coins, stars, lives, offers and highlights. The tests bring the account into some state, often
 * by calling the listeners that a load would call, and then read texts and objects by their paths.
 * A check right after such a call demands an immediate change, while one after Play or Until
 * leaves time for an animation. The helpers below win a level and read the coin counter, for the
 * tests about rewards.
 */
#include "game/metagame/screens/metagame_ui.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/audio/audio.h"
#include "engine/render/graphics.h"
#include "game/core/time/date_utilities.h"
#include "game/metagame/dialogs/settings_ui.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/screens/metagame_bar_toaster.h"
#include "game/metagame/screens/screens_game.h"
#include "game/player/economy/doobering_service.h"
#include "game/ui/confirm_ui.h"

namespace {

/// Wins the next level, and plays until the island shows its reward banner.
testing::AssertionResult ComesBackWithCoins(ScreensGame& game) {
  // Each step returns its own failure, so the caller's assertion names the step that went wrong
  // and later steps don't run on a broken state.
  if (auto entered = game.EnterLevel(); !entered) return entered;
  if (auto won = game.WinLevel(); !won) return won;
  if (auto tapped = game.Tap("PostGameUI/Continue"); !tapped) return tapped;
  // The banner can already be the top screen behind the loading screen, so both conditions are
  // needed before a test starts to count seconds.
  return game.Until([&] { return game.Top() == "PostGameBannerUI" && !Vexo::LoadingScreen::IsActive(); });
}

// This is the text as the player sees it. It equals std::to_string only below a thousand, because
// 12480 is written with a separator.
std::string CoinsShown() { return ScreensGame::TextOf("MetagameUI/Coins/Count"); }
/// A point on the screen without a button.
Engine::Vec2 Middle() {
  return Engine::Vec2(Engine::Screen::Width(), Engine::Screen::Height()) * Engine::Vec2(0.5f, 0.3f);
}
/// Returns how often the sound of flying coins has played.
std::ptrdiff_t TimesCoinsRang() { return std::ranges::count(Engine::Audio::Fired(), "DooberingCoins"); }

TEST(IslandScreen, CountsTheCoinsOfAWinOnlyOnceTheyHaveFlownIn) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  const int before = game.User().Coins;
  ASSERT_TRUE(ComesBackWithCoins(game));
  EXPECT_EQ(TimesCoinsRang(), 0) << "the coins must not ring behind the loading screen";
  const int after = game.User().Coins;
  ASSERT_GT(after, before);
  // The account has the coins already, but the counter must still show the old amount. The banner
  // shows the difference.
  EXPECT_EQ(CoinsShown(), std::to_string(before));
  EXPECT_EQ(game.TextOf("PostGameBannerUI/Coins/Amount"), std::to_string(after - before));
  EXPECT_EQ(game.TextOf("MetagameUI/Play/Label"), "Level 12") << "the player has just won level 11";
  EXPECT_FALSE(game.CanTap("MetagameUI/Play"));

  // The coins ring once and are still in the air after 1.2 seconds. Another half second later, at
  // 1.7, the counter must have the new amount.
  game.Play(1.2);  // the coins are flying
  EXPECT_EQ(game.TextOf("PostGameBannerUI/Coins/Amount"), std::to_string(after - before))
      << "the banner must keep its amount";
  EXPECT_EQ(TimesCoinsRang(), 1);

  game.Play(0.5);  // they have arrived
  EXPECT_EQ(game.TextOf("PostGameBannerUI/Coins/Amount"), std::to_string(after - before));
  EXPECT_EQ(CoinsShown(), std::to_string(after));
  EXPECT_TRUE(game.Until([&] { return game.Top() != "PostGameBannerUI"; }, 1.5)) << "the banner must close";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

// For two seconds after the banner with the win, the counter doesn't follow the player's coins.
TEST(IslandScreen, SoonShowsCoinsThatAreSpentRightAfterTheBannerOfAWin) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  ASSERT_TRUE(ComesBackWithCoins(game));
  ASSERT_TRUE(game.Until([&] { return game.Top() != "PostGameBannerUI"; }, 5));
  const int coins = game.User().Coins;

  game.User().ConsumeCoins(7);
  // Just over the two seconds in which the counter stands still, so it must have caught up by now
  // and show 7 coins fewer.
  game.Play(2.2);
  EXPECT_EQ(CoinsShown(), std::to_string(coins - 7));

  // Spending must not repeat what has happened when the player came back.
  EXPECT_FALSE(QIV::LevelPlay::CurrentPostGameReward().HasPostGameReward())
      << "the banner must not open again";
  EXPECT_FALSE(QIV::ServiceLocator::GetGameService()->LevelFinishedEventNeedsFiring())
      << "the tutorials must have heard that the player is back";
  EXPECT_EQ(TimesCoinsRang(), 1) << "only the coins of the win must have rung";
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(IslandScreen, ShowsTheCoinsAtOnceWhenTheBannerIsTappedAway) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  ASSERT_TRUE(ComesBackWithCoins(game));
  game.TapSky();
  // Much less than the time the coins would need to fly, so the counter can only be right if the
  // tap skips the flight.
  game.Play(0.4);
  EXPECT_NE(game.Top(), "PostGameBannerUI");
  EXPECT_EQ(CoinsShown(), std::to_string(game.User().Coins));
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(IslandScreen, FillsTheProgressBarUpToANewStarAndThenStartsAgainFromZero) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  game.ShowBarAndSupport();
  const auto fill = [] { return Engine::Rect::Of(*ScreensGame::Find("Progress/Bar/Fill"))->Width(); };
  const auto firstStar = [] { return ScreensGame::Find("Progress/Stars/1")->Get<Engine::Image>()->Sprite(); };
  // The picture of the star before any progress serves as the reference, so the test needs no
  // knowledge of the pictures' names.
  const auto emptyStar = firstStar();
  EXPECT_EQ(fill(), 0);

  // The player gets more than one star, but less than two.
  game.BuyPet();
  game.MarkAllBuilt();
  auto& bar = game.Screen().ProgressBar();
  // The star is counted as gained as soon as the account has it, but the bar shows it only when
  // AnimateNewProgress is called. That call changes the picture of the star at once, without a
  // frame in between.
  ASSERT_EQ(bar.StarsGained(/*island=*/nullptr), 1);  // null: the island in view
  bar.AnimateNewProgress();
  EXPECT_NE(firstStar(), emptyStar);

  // The bar grows for 0.75 seconds, is full for a moment, and then empty. A quarter of a second later, it
  // grows again. These moments are in seconds from the start.
  constexpr double whileFull = 0.78, whileEmpty = 0.93, atTheEnd = 2.13;
  // Play takes a duration and not a moment, so each step passes the difference to the last: 0.78,
  // then 0.15, then 1.2 seconds.
  game.Play(whileFull);
  const float full = fill();
  game.Play(whileEmpty - whileFull);
  EXPECT_EQ(fill(), 0);
  game.Play(atTheEnd - whileEmpty);
  EXPECT_GT(fill(), 0) << "the bar must show the progress towards the next star";
  // Less than two stars are earned, so the second growth must stop before the end of the bar.
  EXPECT_LT(fill(), full);
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(IslandScreen, ExplainsTheProgressBarOnATapUntilTheNextTap) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  game.ShowBarAndSupport();
  ASSERT_TRUE(game.Tap("MetagameUI/Progress"));
  game.Play(0.5);
  EXPECT_EQ(game.TextOf("MetagameBarToaster/Text"),
            "Build more and bring pets home to fill all three stars.");

  // Held for 0.6 seconds, outside any button.
  game.Press(Middle(), /*seconds=*/0.6);
  EXPECT_TRUE(game.ReturnsToIslandScreen()) << "a slow tap must close the explanation, too";
}

TEST(IslandScreen, SendsThePlayerOnFromACompleteIslandExceptFromTheLast) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  game.ShowBarAndSupport();
  // Islands are counted from zero, so the last index is one less than their number.
  const int lastIsland = static_cast<int>(game.Backend().GetIslandData().size()) - 1;
  for (const int island : {lastIsland - 1, lastIsland}) {
    game.User().CurrentIsland = island;
    // The explanation is opened directly in its `Complete` state, so neither island has to be
    // finished first. Its text depends on the current island, which is set just before.
    game.Screens().GetUIContainer<QIV::Metagame::UI::MetagameBarToaster>().Show(
        QIV::Metagame::UI::MetagameProgressState::Complete, game.Screen().ProgressBar(), /*showMask=*/true);
    const bool sendsOn = game.TextOf("MetagameBarToaster/Text").ends_with("Time to sail on!");
    EXPECT_EQ(sendsOn, island != lastIsland);
  }
}

TEST(IslandScreen, AFingerThatWasDownBeforeDoesNotCloseTheExplanationOfTheProgressBar) {
  using Kind = Engine::InputEvent::Kind;
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  game.ShowBarAndSupport();
  auto& explanation = game.Screens().GetUIContainer<QIV::Metagame::UI::MetagameBarToaster>();
  // The touch begins before the explanation opens and ends after it. Such a release belongs to
  // something else, and taking it for a tap would close the text before the player has read it.
  Engine::Input::Take({Kind::TouchDown, 0, Middle()});
  game.Play(0.2);
  explanation.Show(QIV::Metagame::UI::MetagameProgressState::FirstIntroFTUE, game.Screen().ProgressBar(),
                   /*showMask=*/true);
  game.Play(0.6);
  Engine::Input::Take({Kind::TouchUp, 0, Middle()});
  game.Play(0.5);
  EXPECT_TRUE(explanation.Open());
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(IslandScreen, ShowsTheThirdStarOnlyOnceTheChestIsOpen) {
  for (const bool onThisDevice : {true, false}) {
    SCOPED_TRACE(onThisDevice ? "opened on this device" : "opened on another device");
    ScreensGame game;
    ASSERT_TRUE(game.Arrive());
    game.ShowBarAndSupport();
    // True from the moment the third star is earned until the bar has shown it.
    const auto isStarEarnedButNotShown = [&] { return game.Screen().ProgressBar().JustUnlocked3rdStar(); };
    // Covers the screen and uncovers it again, with a second for each. This gives the bar an
    // occasion to show a waiting star, which it must not use while the chest is closed.
    const auto hideAndShowScreen = [&] {
      game.Screens().ShowLetterBox();
      game.Play(1);
      game.Screens().HideLetterBox();
      game.Play(1);
    };

    // The chest can be opened once everything is built and every place has its pet.
    game.MarkAllBuilt();
    while (!game.Upgrades().IsTreasureChestAvailable()) ASSERT_NE(game.BuyPet(), ScreensGame::PetId::None);
    hideAndShowScreen();
    EXPECT_TRUE(isStarEarnedButNotShown()) << "the chest is still closed";

    if (onThisDevice) {
      ASSERT_TRUE(game.Tap("Chest"));
      ASSERT_TRUE(game.Shows("RewardUIContainer"));
      game.Play(1);
      EXPECT_TRUE(isStarEarnedButNotShown()) << "the star must wait until the reward is closed";
      game.Screens().BackButtonPressed();
      ASSERT_TRUE(game.ReturnsToIslandScreen());
    } else {
      // Opens the chest in the account only, without a tap or a reward to close, as if the news
      // came from elsewhere. Here the star must appear the next time the screen is shown.
      game.Upgrades().GrantTreasureChest();
      ASSERT_TRUE(game.EmptyQueue());
      hideAndShowScreen();
    }
    EXPECT_FALSE(isStarEarnedButNotShown()) << "now the star must be shown";
  }
}

TEST(IslandScreen, CanLeaveTheCinematicModeIfThePictureCannotBeSaved) {
  ScreensGame game;
  game.Launch();
  const Engine::OffscreenGraphics graphics;
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.AwaitIsland());
  // A folder with the name of the picture's file, so that the file can't be written.
  std::filesystem::create_directories(game.Folder() + "/IslandImage.png/in the way");

  ASSERT_TRUE(game.Tap("MetagameUI/Picture"));
  // The cinematic mode hides the buttons, so a Play button that can't be tapped tells that the
  // mode is on. ReturnsToIslandScreen at the end proves that it is off again.
  EXPECT_FALSE(game.CanTap("MetagameUI/Play"));
  ASSERT_TRUE(game.Tap("TakePicture"));
  ASSERT_TRUE(game.Tap("Prompts/ok"));  // the notice of a write that failed
  ASSERT_TRUE(game.Shows("ConfirmUI"));
  ASSERT_TRUE(game.Tap("Confirm"));
  ASSERT_TRUE(game.Tap("Share/Back"));
  EXPECT_TRUE(game.ReturnsToIslandScreen());
}

TEST(IslandScreen, LeavesTheCinematicModeWithTheBackButton) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  // Presses the key and lets it go, each followed by a tenth of a second, so that the game sees
  // the two events in different frames.
  const auto goBack = [&] {
    using enum Engine::InputEvent::Kind;
    for (const auto kind : {KeyDown, KeyUp}) {
      Engine::Input::Take({kind, static_cast<int>(Engine::Key::Escape)});
      game.Play(0.1);
    }
  };
  ASSERT_TRUE(game.Tap("MetagameUI/Picture"));
  goBack();
  EXPECT_TRUE(game.ReturnsToIslandScreen());

  // The second round differs only in that the picture has been started before the key is pressed.
  ASSERT_TRUE(game.Tap("MetagameUI/Picture"));
  ASSERT_TRUE(game.Tap("TakePicture"));
  goBack();
  EXPECT_FALSE(game.CanTap("MetagameUI/Play")) << "the back key must do nothing while the picture is taken";
}

TEST(IslandScreen, FeedsOnAnEarlierIslandWhenThisOneHasNoPetsAndThenMovesTheCameraBack) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  // The pet is bought on the first island, number 0, before the journey to number 1. So island 1
  // has no pet to feed, and the Feed button must lead back to 0.
  ASSERT_NE(game.BuyPet(), ScreensGame::PetId::None);
  game.Upgrades().UnlockIsland(1);
  game.Metagame().TravelTo(1);
  ASSERT_TRUE(game.AwaitIsland());
  ASSERT_TRUE(game.ReturnsToIslandScreen());
  ASSERT_EQ(game.User().CurrentIsland, 1);

  ASSERT_TRUE(game.Tap("MetagameUI/Feed"));
  EXPECT_TRUE(
      game.Until([&] { return game.Metagame().IslandLoaded() && game.Island().PetFeedingSpawnPoint(); }, 15));
  EXPECT_EQ(game.User().CurrentIsland, 0);

  // After the feeding, the camera returns to its usual distance, the same as after a reload of the island.
  ASSERT_TRUE(game.AwaitCamera(ScreensGame::State::OnTarget));
  game.TapSky();
  ASSERT_TRUE(game.Tap("RewardUIContainer/Claim"));
  ASSERT_TRUE(game.AwaitIsland());
  game.Play(3);
  // The distance is noted before the reload and must be exactly the same after it. The three
  // seconds above give the camera time to finish its way back.
  const float distance = game.Cameras().OrbitCamera()->Distance();
  ASSERT_TRUE(game.ReloadAndAwaitIsland());
  EXPECT_EQ(distance, game.Cameras().OrbitCamera()->Distance())
      << "the camera must not stay where the intro zoom begins";
}

TEST(IslandScreen, MarksAHardLevelOnThePlayButton) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  constexpr int hardLevel = 20;  // in the list of hard levels
  for (const int level : {hardLevel - 1, hardLevel, hardLevel + 1}) {
    // The account holds the number of levels that are done, and the button offers the next one:
    // with 19 done it shows level 20, the hard one. The levels on both sides must have no mark.
    game.User().CurrentLevel = level - 1;
    game.User().OnProgressLoaded.CallListeners();
    EXPECT_EQ(game.Find("MetagameUI/Play/Hard") != nullptr, level == hardLevel) << level;
  }
}

TEST(IslandScreen, AdaptsItsProgressBarAndFeedButtonToANewlyLoadedAccount) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  constexpr int lastLevelWithoutBar = 5;
  // The order makes each part change both ways: the bar comes, goes, comes and goes again, and the
  // button is locked and later released. Level 5 is the last one without a bar, so the limit
  // itself is tested as well.
  const struct { int level, secondsUntilFeeding; } accounts[] = {{30, 0}, {2, 600}, {30, 600}, {5, 0}};
  for (const auto& account : accounts) {
    SCOPED_TRACE(account.level);
    game.User().CurrentLevel = account.level;
    // With 0 seconds the next feeding is due now, so the button is enabled. With 600 it lies ten
    // minutes ahead, and the button must be locked.
    game.User().dooberingData.nextGrant =
        Vexo::DateUtilities::GetCurrentLocalTimestamp() + account.secondsUntilFeeding;
    game.User().OnProgressLoaded.CallListeners();
    EXPECT_EQ(game.Find("MetagameUI/Progress") != nullptr, account.level > lastLevelWithoutBar);
    EXPECT_EQ(game.Find("MetagameUI/Feed")->Get<Engine::Button>()->Interactable(),
              account.secondsUntilFeeding == 0);
  }
}

TEST(IslandScreen, ShowsWhatAnotherDeviceHasBuiltAndSpent) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  // Both highlights must be there first, or their absence at the end would prove nothing.
  game.User().AddCoins(10'000);             // enough to build something, so the order board is highlighted
  game.User().LatestUnlockedPet = "Pet20";  // a new pet in the shop, which highlights the shop
  ASSERT_TRUE(game.EmptyQueue());
  game.ShowBarAndSupport();
  game.Metagame().CheckPetShopHighlighter();
  ASSERT_TRUE(game.Find("OrderBoard/Highlight"));
  ASSERT_TRUE(game.Find("PetShop/Highlight"));
  const auto fill = [] { return Engine::Rect::Of(*ScreensGame::Find("Progress/Bar/Fill"))->Width(); };
  const float before = fill();

  // On another device, the player has built, visited the pet shop and spent all coins.
  game.MarkBuilt(/*majors=*/3, /*minors=*/0);
  game.User().LatestUnlockedPet.clear();
  // Progress and inventory arrive as two separate events. The coins are spent between them, so the
  // highlight of the order board has to be checked again on the second one.
  game.User().OnProgressLoaded.CallListeners();
  game.User().ConsumeCoins(game.User().Coins);
  game.User().OnInventoryLoaded.CallListeners();
  // No frame is played after the events, so the listeners themselves must update the bar and both
  // highlights.
  EXPECT_NE(fill(), before);
  EXPECT_FALSE(game.Find("OrderBoard/Highlight"));
  EXPECT_FALSE(game.Find("PetShop/Highlight"));
}

TEST(IslandScreen, WritesNumbersAsTheChosenLanguageDoes) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  game.User().Coins.Set(12480);
  game.User().Gems.Set(1500);
  ASSERT_TRUE(game.Tap("MetagameUI/Settings"));
  auto& settings = QIV::ServiceLocator::GetUIService()->GetUIContainer<QIV::SettingsUI>();
  constexpr int english = 0, german = 1;
  // German comes first, then English, so the separators change from a point to a comma while the
  // screen stays open. Numbers already on show must be written anew, not only those that change
  // later.
  for (const auto& [language, separator] : {std::pair(german, "."), {english, ","}}) {
    settings.ChangeLanguage(language);
    game.Play(0.1);
    EXPECT_EQ(CoinsShown(), "12" + std::string(separator) + "480");
    EXPECT_EQ(game.TextOf("MetagameUI/Gems/Count"), "1" + std::string(separator) + "500");
  }
}

TEST(IslandScreen, OpensAnOfferByItselfOnlyOnceInEightHours) {
  ScreensGame game;
  ASSERT_TRUE(game.Start());
  // Set before the island appears, so the screen never sees a level at which an offer would be
  // allowed.
  game.User().CurrentLevel = 0;  // too early for an offer
  ASSERT_TRUE(game.AwaitIsland());
  EXPECT_FALSE(game.Screen().HasPromotionButton());
  game.User().CurrentLevel = 30;
  game.Play(1.1);  // the screen looks for offers once a second
  ASSERT_TRUE(game.Screen().HasPromotionButton());

  // An offer remains allowed until one has opened. After that, none is allowed for eight hours.
  ASSERT_TRUE(game.Tap("MetagameUI/Islands"));
  game.Screen().ShowPromotion();
  EXPECT_TRUE(game.Screen().IsAllowedToShowPromotionPopup())
      << "the offer must wait until other popups are closed";
  game.Screens().CloseAllPopups();
  // With nothing in the way the offer opens now, and the eight hours begin.
  game.Screen().ShowPromotion();
  game.Screens().CloseAllPopups();

  // Moves the game's clock forward and then plays a little more than a second, so that the regular
  // look for offers runs at the new time.
  const auto wait = [&](double hours) {
    Engine::State::Get<Vexo::Time::UI::Clock>().time += hours * 3600;
    game.Play(1.1);
  };
  wait(7.9);
  EXPECT_FALSE(game.Screen().IsAllowedToShowPromotionPopup());
  // 7.9 and 0.2 hours make 8.1, just past the limit of eight.
  wait(0.2);
  EXPECT_TRUE(game.Screen().IsAllowedToShowPromotionPopup());
}

TEST(IslandScreen, ShowsTheSupportIconWhileAConversationIsOpen) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  game.ShowBarAndSupport();
  auto& updates = QIV::HelpshiftService::Instance().OnConversationUpdated;
  EXPECT_EQ(game.Find("Support/Chat"), nullptr);
  // Active with 2 unread messages shows the icon with its badge. With 0 unread the badge goes, but
  // the icon must stay as long as the conversation is active.
  updates.CallListeners({.active = true, .unreadCount = 2});
  EXPECT_NE(game.Find("Support/Chat/Unread"), nullptr);
  updates.CallListeners({.active = true, .unreadCount = 0});
  EXPECT_NE(game.Find("Support/Chat"), nullptr);
  EXPECT_EQ(game.Find("Support/Chat/Unread"), nullptr);

  // The service itself knows of no conversation, and says so when it is polled.
  EXPECT_TRUE(game.Until([&] { return !game.Find("Support/Chat"); }, 6));
}

TEST(IslandScreen, HighlightsThePetShopWhenALevelHasUnlockedPets) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  const auto* tables = QIV::InventoryService::Instance().PetDropTables();
  // Takes the first table above level 10, so the test follows the content instead of naming a
  // fixed level.
  const auto next = std::ranges::find_if(*tables, [](const auto& table) { return table.UnlockedAt > 10; });
  ASSERT_NE(next, tables->end());
  const auto highlighted = [&] { return game.Find("MetagameUI/PetShop/Highlight") != nullptr; };
  // If the table unlocks at 12, for example, the account starts at 10. The first step leads to 11,
  // which is one short, and the second to 12, which must light the shop.
  game.User().CurrentLevel = next->UnlockedAt - 2;
  game.User().ToNextLevel();
  EXPECT_FALSE(highlighted()) << "one level is still missing";
  game.User().ToNextLevel();
  EXPECT_TRUE(highlighted());

  // The shop stays highlighted until the player looks, even after a restart.
  game.User().LatestUnlockedPet = "Pet20";  // as winning a level that unlocks it does
  game.User().SaveUserData();
  // The saved data must have left the queue before the game arrives anew, or the restart would
  // load the older state.
  ASSERT_TRUE(game.EmptyQueue());
  ASSERT_TRUE(game.Arrive());
  EXPECT_TRUE(highlighted());
  // Opening the shop is what counts as looking, so the highlight must be gone after it is closed.
  ASSERT_TRUE(game.Tap("MetagameUI/PetShop"));
  ASSERT_TRUE(game.Tap("PetListUI/Close"));
  ASSERT_TRUE(game.ReturnsToIslandScreen());
  EXPECT_FALSE(highlighted());
}

// After the last level, a life from a friend is only of use while lives are missing.
TEST(IslandScreen, MarksALifeFromAFriendUnlessLivesStayFull) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  // The id is noted while the player is logged in, because the next Start switches to the friend's
  // account. The friend's gift must have left the queue before the player comes back.
  const std::string player = game.User().PlayFabUserId();
  ASSERT_TRUE(game.Start("friend"));
  QIV::LivesService::Instance().SendLives({player});
  ASSERT_TRUE(game.EmptyQueue());
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(game.AwaitIsland());
  // An account whose level equals this count has finished all levels, and one less means that the
  // last level is still to be played.
  const int levelCount = game.Backend().GetAllLevelData()->Count();
  // Five lives are full. The rows run in one session, so the last one also demands that the mark,
  // hidden in the row before, comes back when there are levels to play again.
  const struct {
    const char* name;
    int level, lives;
    bool isMarked;
  } cases[] = {{"full before the last level", levelCount - 1, 5, true},
               {"missing a life after the last level", levelCount, 4, true},
               {"full after the last level", levelCount, 5, false},
               {"full when an update has added levels", levelCount - 1, 5, true}};
  for (const auto& c : cases) {
    game.User().CurrentLevel = c.level;
    QIV::LivesService::Instance().SetLives(c.lives);
    EXPECT_EQ(game.Find("Lives/Gift") != nullptr, c.isMarked) << c.name;
  }
}

TEST(IslandScreen, PromisesMoreAfterTheLastLevel) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  // All levels are done, so Play has no level to start and must open the notice instead. Its
  // button has to lead back to the island without an error.
  game.User().CurrentLevel = game.Backend().GetAllLevelData()->Count();
  ASSERT_TRUE(game.Tap("MetagameUI/Play"));
  ASSERT_TRUE(game.Shows("EndOfContentUI"));
  ASSERT_TRUE(game.Tap("EndOfContentUI/Confirm"));
  EXPECT_TRUE(game.ReturnsToIslandScreen());
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

}  // namespace
