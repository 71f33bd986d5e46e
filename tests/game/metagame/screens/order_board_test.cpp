/*
 * Plays the order board and the island selection by tapping as a player would, and checks what the
 * board lists, what it charges and where a journey ends. Every test owns a ScreensGame and begins
 * with Arrive, so none depends on what another one built or spent. Progress is set directly with
 * calls such as MarkBuilt or UnlockIsland, then the screens are opened, so that they show the new
 * state. Each test ends by checking that the game has collected no errors.
 */
#include <gtest/gtest.h>

#include "game/metagame/screens/screens_game.h"
#include "game/ui/confirm_ui.h"

namespace {

/// Returns the names of the lines on the open order board.
std::string LinesOnBoard() {
  // A space follows each name, the last one too, so an expected list ends with a space: "major5
  // minor1 minor2 ". The board must be open, because the list that Find returns is used without a
  // check.
  std::string names;
  for (const auto& item : ScreensGame::Find("OrderBoardUI/List")->Children()) names += item->Name() + ' ';
  return names;
}

/// Plays until the player has arrived on this island, and closes what greets them there.
testing::AssertionResult ArrivesAt(ScreensGame& game, int island) {
  // Both conditions are needed. When a journey begins, the old island is still loaded, so without
  // the index the wait could end before the player has left.
  auto loaded = game.Until(
      [&] { return game.Metagame().IslandLoaded() && game.Metagame().IslandData()->Index() == island; });
  if (!loaded) return loaded;
  // Gives a greeting time to open. Otherwise the next call could find the island screen free, and
  // return before the toaster comes.
  game.Play(6);
  return game.ReturnsToIslandScreen();
}

TEST(OrderBoard, ListsOnlyWhatCanBeBuiltNow) {
  constexpr int all = 99;  // more than any island has
  // An upgrade is listed once the major upgrade that it depends on is built.
  const struct {
    int majors, minors;  // already built
    const char* lines;
    bool hasArrow;  // of the tutorial, at the first upgrades
  } cases[] = {{0, 0, "major1 ", true},
               {4, 0, "major5 minor1 minor2 ", false},
               {1, 0, "major2 ", true},
               {all, all, "NextIsland ", false}};
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  for (const auto& c : cases) {
    SCOPED_TRACE(c.lines);
    // The third case has fewer majors than the second, so the counts must replace what was built
    // before and not add to it.
    game.MarkBuilt(c.majors, c.minors);
    ASSERT_TRUE(game.Tap("MetagameUI/OrderBoard"));
    EXPECT_EQ(LinesOnBoard(), c.lines);
    EXPECT_EQ(game.Find("OrderBoardUI/List/Arrow") != nullptr, c.hasArrow);
    ASSERT_TRUE(game.Tap("OrderBoardUI/Close"));
    ASSERT_TRUE(game.ReturnsToIslandScreen());
  }
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(OrderBoard, BuildsForCoinsAndNotWithout) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  const int coins = game.User().Coins, cost = game.Upgrades().GetIslandUpgradeCost("major1");
  ASSERT_TRUE(game.Tap("MetagameUI/OrderBoard"));
  EXPECT_EQ(game.TextOf("major1/Price"), std::to_string(cost));
  ASSERT_TRUE(game.Tap("major1/Buy"));
  ASSERT_TRUE(game.Shows("ImageToaster"));
  ASSERT_TRUE(game.ReturnsToIslandScreen());
  EXPECT_TRUE(game.Upgrades().IsUpgradeUnlocked("major1", /*isMajor=*/true));
  EXPECT_EQ(game.CoinsOnBackend(), coins - cost);

  // After the first purchase exactly coins - cost are left. Spending them brings the balance to 0,
  // so major2 can't be paid.
  game.User().ConsumeCoins(coins - cost);
  ASSERT_TRUE(game.Tap("MetagameUI/OrderBoard"));
  ASSERT_TRUE(game.Tap("major2/Buy"));
  game.Play(1);
  EXPECT_FALSE(game.Upgrades().IsUpgradeUnlocked("major2", /*isMajor=*/true));
  EXPECT_NE(game.Find("OrderBoardUI"), nullptr);
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(OrderBoard, UnlocksTheNextIslandAndTravelsThere) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  game.MarkAllBuilt();
  game.User().AddCoins(game.Upgrades().GetIslandUpgradeData()->NextIslandUnlock.Coins);
  ASSERT_TRUE(game.Tap("MetagameUI/OrderBoard"));
  ASSERT_TRUE(game.Tap("NextIsland/Buy"));
  // Waits for the index alone and then looks for the toaster. ArrivesAt would tap the toaster away
  // before it could be checked.
  ASSERT_TRUE(game.Until([&] { return game.Metagame().IslandData()->Index() == 1; }));
  ASSERT_TRUE(game.Shows("ImageToaster")) << "a toaster must greet the player on the new island";
  ASSERT_TRUE(ArrivesAt(game, 1));
  EXPECT_EQ(game.Screen().ProgressBar().StarsGained(nullptr), 0);
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(IslandSelection, TravelsOnlyToUnlockedIslands) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  game.MarkAllBuilt();
  game.Upgrades().UnlockIsland(1);
  game.Metagame().TravelTo(1);
  ASSERT_TRUE(ArrivesAt(game, 1));

  // Island 2 is locked.
  ASSERT_TRUE(game.Tap("MetagameUI/Islands"));
  // The selection starts at the player's island, 1. Next leads to 2, and the two steps back below
  // lead over 1 to 0.
  ASSERT_TRUE(game.Tap("IslandSelectionUI/Next"));
  EXPECT_FALSE(game.CanTap("IslandSelectionUI/Travel"));
  EXPECT_EQ(game.Find("IslandSelectionUI/Stats"), nullptr);

  // Island 0 is the first one.
  ASSERT_TRUE(game.Tap("IslandSelectionUI/Previous"));
  ASSERT_TRUE(game.Tap("IslandSelectionUI/Previous"));
  EXPECT_EQ(game.TextOf("IslandSelectionUI/Ribbon/Label"), "Kettle Cove");
  EXPECT_EQ(game.Find("IslandSelectionUI/Previous"), nullptr);
  ASSERT_TRUE(game.Tap("IslandSelectionUI/Travel"));
  ASSERT_TRUE(ArrivesAt(game, 0));
  EXPECT_GT(game.Screen().ProgressBar().StarsGained(nullptr), 0) << "everything is built here";

  ASSERT_TRUE(game.Tap("MetagameUI/Islands"));
  ASSERT_TRUE(game.Tap("IslandSelectionUI/Next"));
  ASSERT_TRUE(game.Tap("IslandSelectionUI/Travel"));
  EXPECT_TRUE(ArrivesAt(game, 1));
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

TEST(IslandSelection, AJourneyGoesOnIfANoticeOpensMeanwhile) {
  ScreensGame game;
  ASSERT_TRUE(game.Arrive());
  game.MarkAllBuilt();
  game.Upgrades().UnlockIsland(1);
  // ReturnsToIslandScreen closes toasters but not this notice. So ArrivesAt succeeds only if the
  // notice goes away during the journey.
  const auto openNotice = [&] { game.Screens().GetUIContainer<QIV::ConfirmUI>().Show("Sorry", ""); };

  ASSERT_TRUE(game.Tap("MetagameUI/OrderBoard"));
  ASSERT_TRUE(game.Tap("Completed/Travel"));  // leads from a completed island to the next one
  openNotice();
  ASSERT_TRUE(ArrivesAt(game, 1));

  ASSERT_TRUE(game.Tap("MetagameUI/Islands"));
  ASSERT_TRUE(game.Tap("IslandSelectionUI/Previous"));
  ASSERT_TRUE(game.Tap("IslandSelectionUI/Travel"));
  openNotice();
  EXPECT_TRUE(ArrivesAt(game, 0));
  EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

}  // namespace
