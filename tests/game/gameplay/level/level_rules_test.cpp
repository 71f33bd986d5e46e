#include "game/gameplay/level/level_data.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/describe/tree.h"

namespace QIV::Gameplay {
namespace {

using testing::HasSubstr;

/// Reads a level whose rack has a full top row above `rows`. Returns the error message, or "" if the level is
/// valid.
std::string ErrorIn(const std::string& statements, const std::string& rows) {
  try {
    LevelData::Read(
        statements + "\ncolors Red Blue Green Yellow\nshots 9\nrack\n1 2 1 2 1 2 1 2 1 2 1\n" + rows, "test");
  } catch (const Engine::ContentError& error) {
    return error.what();
  }
  return "";
}

// B covers seven fields: its own and the six around it. T covers its own field and the two below it. Above
// the drawn rows is row 0, which is full.
TEST(LevelRules, RejectBigBubblesThatHaveNoRoomOrHangOnNothing) {
  const std::string level = "level 1 clear 11\ndef B AnimalBubbleR2\ndef T TriangleBubblePointyTop";
  EXPECT_THAT(ErrorIn(level, R"(
       . . . . 1 . . . . .
      . . . . . . . . . . .
       . . . . . . . . B .)"),
              HasSubstr("aren't connected to the top row or an anchor"));
  EXPECT_THAT(ErrorIn(level, R"(
       . . . . 1 . . . . .
      . . . . 1 . . . . . .
       . . . . B . . . . .)"),
              HasSubstr("overlaps another bubble at column 4, row 2"));
  EXPECT_THAT(ErrorIn(level, R"(
       1 . . . . . . . . .
      1 . . . . . . . . . .
       B . . . . . . . . .)"),
              HasSubstr("reaches beyond the rack"));
  EXPECT_THAT(ErrorIn(level, R"(
       . . . . 1 . . . . .
      . . . . T . . . . . .
       . . . . 1 . . . . .)"),
              HasSubstr("overlaps another bubble at column 4, row 3"));

  EXPECT_EQ(ErrorIn(level, R"(
       . . . . 1 . . . . .
      . . . . . . . . . . .
       . . . . B . . . . .)"),
            "")
      << "the fields that B covers in row 2 touch the 1";
  EXPECT_EQ(ErrorIn(level, R"(
       T . . . . . . . . .
      . . 1 . . . . . . . .)"),
            "")
      << "the 1 is beside the fields that T covers";
}

TEST(LevelRules, AllowBubblesThatHangOnAnAnchor) {
  EXPECT_EQ(ErrorIn("level 1 clear 11\ndef A ColoredAnchorColor1", R"(
       . . . . . . . . . .
      . . . . . . . . . . .
       . . . . 2 A . . . .)"),
            "");
}

// Columns and rows count from 0. Row 0, which is full, lies above the drawn rows, so the 5 is in row 2.
TEST(LevelRules, RejectAFifthColourAndPowerUps) {
  EXPECT_THAT(ErrorIn("level 1 clear 11", R"(
       . . . . 1 1 . . . .
      . . . 5 . . . . . . .)"),
              HasSubstr("Color5 at column 3, row 2: the level has only 4 colours"));
  EXPECT_THAT(ErrorIn("level 1 clear 11\ndef X ThreeFireBalls", R"(
       . . . . 1 1 . . . .
      . . . . . X . . . . .)"),
              HasSubstr("ThreeFireBalls"));
}

// A wheel (W) turns the six bubbles around it. T is too large for that.
TEST(LevelRules, RejectWheelsThatCannotTurn) {
  const std::string level = "level 1 clear 11\ndef W Wheel\ndef T TriangleBubblePointyTop";
  EXPECT_THAT(ErrorIn(level, R"(
       . . . . 1 1 . . . .
      . . . . . W . . . . .
       . . . . . T . . . .)"),
              HasSubstr("can't turn: a bubble around it is large or fixed"));

  EXPECT_EQ(ErrorIn(level, R"(
       . . . . 1 1 . . . .
      . . . . . W 1 . . . .)"),
            "");
  EXPECT_EQ(ErrorIn(level, R"(
       . . . . 1 1 . . . .
      . . . . . W W . . . .)"),
            "");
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

// The drawing begins with row 1, so the boss (B) is in row 4. `Staging r` is the distance to his wall in
// rows, 5 by default.
TEST(LevelRules, RequireAnEmptyRowForTheWallOfABoss) {
  constexpr const char* onlyRow2IsEmpty = R"(
         . . . . 1 . . . . .
        . . . . . . . . . . .
         . . 1 . . . . . . .
        . . 1 B . . . . . . .)";
  const struct {
    const char *boss, *mistake;
  } cases[] = {{"BossBubbleR1 Staging r=3", "needs row 1 empty for its wall"},
               {"BossBubbleR1", "needs row -1 empty for its wall"},
               {"BossBubbleR1 Staging r=-1", "in rows, must be at least 1"}};
  const std::string goal = "level 1 boss 1\ndef B ";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.boss);
    EXPECT_THAT(ErrorIn(goal + c.boss, onlyRow2IsEmpty), HasSubstr(c.mistake));
  }
  // This wall fits into row 2. It also holds the bubbles below, which would hang on nothing otherwise.
  EXPECT_EQ(ErrorIn(goal + "BossBubbleR1 Staging r=2", onlyRow2IsEmpty), "");
}

}  // namespace
}  // namespace QIV::Gameplay
