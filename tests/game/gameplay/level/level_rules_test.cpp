#include "game/gameplay/level/level_data.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/describe/tree.h"

namespace QIV::Gameplay {
namespace {

// A is an anchor. B and T cover several fields: seven and three. W is a wheel, and X a kind that
// levels can't contain.
TEST(LevelRules, RejectRacksWhereBigBubblesAnchorsOrWheelsCantBe) {
  struct Case {
    const char *rack, *mistake;  // part of the message; null when all is well
  };
  const Case cases[] = {
      {". . . . 1 . . . . .\n. . . . . . . . . . .\n. . . . B . . . . .", nullptr},
      {". . . . 1 . . . . .\n. . . . . . . . . . .\n. . . . . . . . B .",
       "aren't connected to the top row or an anchor"},
      {". . . . 1 . . . . .\n. . . . 1 . . . . . .\n. . . . B . . . . .",
       "overlaps another bubble at column 4, row 2"},
      {"1 . . . . . . . . .\n1 . . . . . . . . . .\nB . . . . . . . . .", "reaches beyond the rack"},
      {"T . . . . . . . . .\n. . 1 . . . . . . . .", nullptr},
      {". . . . 1 . . . . .\n. . . . T . . . . . .\n. . . . 1 . . . . .",
       "overlaps another bubble at column 4, row 3"},
      {". . . . . . . . . .\n. . . . . . . . . . .\n. . . . 2 A . . . .", nullptr},
      {". . . . 1 1 . . . .\n. . . 5 . . . . . . .",
       "Color5 at column 3, row 2: the level has only 4 colours"},
      {". . . . 1 1 . . . .\n. . . . . X . . . . .", "ThreeFireBalls"},
      {". . . . 1 1 . . . .\n. . . . . W 1 . . . .", nullptr},
      {". . . . 1 1 . . . .\n. . . . . W W . . . .", nullptr},
      {". . . . 1 1 . . . .\n. . . . . W . . . . .\n. . . . . T . . . .",
       "can't turn: a bubble around it is large or fixed"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.rack);
    std::string mistake;
    try {
      LevelData::Read(
          "level 1 clear 11\ncolors Red Blue Green Yellow\nshots 9\ndef B AnimalBubbleR2\n"
          "def T TriangleBubblePointyTop\ndef A ColoredAnchorColor1\ndef W Wheel\ndef X "
          "ThreeFireBalls\nrack\n"
          "1 2 1 2 1 2 1 2 1 2 1\n" +
              std::string(c.rack),
          "test");
    } catch (const Engine::ContentError& error) {
      mistake = error.what();
    }
    if (c.mistake)
      EXPECT_NE(mistake.find(c.mistake), mistake.npos) << mistake;
    else
      EXPECT_EQ(mistake, "");
  }
}

// The template of BlockerBubble (S) makes it an anchor.
TEST(LevelRules, AllowAnEmptyTopRowAboveAnAnchorUnlessTheGoalIsToClearThatRow) {
  Engine::TestWorld world(
      {{"gameplay/bubbles/BlockerBubble.tree", "Stone +Bubble +BubbleComponentAnchorPoint"}});
  const std::string rack =
      "\ncolors Red Blue Green Yellow\nshots 9\ndef S BlockerBubble\ndef N AnimalBubbleR1\nrack\n"
      ". . . . . . . . . . .\n. . . . N . . . . .\n. . . . S . . . . . .";
  EXPECT_NO_THROW(LevelData::Read("level 1 rescue 1" + rack, "test"));
  EXPECT_THROW(LevelData::Read("level 1 clear 11" + rack, "test"), Engine::ContentError);
}

// The boss (B) is in row 4. `Staging r` is the distance to his wall in rows, 5 by default.
TEST(LevelRules, RequireAnEmptyRowForTheWallOfABoss) {
  struct Case {
    const char *kinds, *rack, *mistake;
  };
  const char* rackWithRow2Empty =
      ". . . . 1 . . . . .\n. . . . . . . . . . .\n. . 1 . . . . . . .\n. . 1 B . . . . . . .";
  const Case cases[] = {
      {"def B BossBubbleR1 Staging r=2", rackWithRow2Empty, nullptr},  // bubbles below the wall hang on it
      {"def B BossBubbleR1 Staging r=3", rackWithRow2Empty, "needs row 1 empty for its wall"},
      {"def B BossBubbleR1", rackWithRow2Empty, "needs row -1 empty for its wall"},
      {"def B BossBubbleR1 Staging r=-1", rackWithRow2Empty, "in rows, must be at least 1"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.kinds);
    std::string mistake;
    try {
      LevelData::Read("level 1 boss 1\ncolors Red Blue Green Yellow\nshots 9\n" + std::string(c.kinds) +
                          "\nrack\n1 2 1 2 1 2 1 2 1 2 1\n" + c.rack,
                      "test");
    } catch (const Engine::ContentError& error) {
      mistake = error.what();
    }
    if (c.mistake)
      EXPECT_NE(mistake.find(c.mistake), mistake.npos) << mistake;
    else
      EXPECT_EQ(mistake, "");
  }
}
}  // namespace
}  // namespace QIV::Gameplay
