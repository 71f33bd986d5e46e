/*
 * Checks how a level is read from text: its number and rewards, the bounds of its rack rows, its
 * seeds, and a reference to it from a list of bosses. LevelWith completes the statements under
 * test with colours, shots and a small rack, so that each text is a whole level. The first three
 * tests pass such a text straight to LevelData::Read, while the last one stores it in a TestWorld
 * and reaches it through a content file.
 */
#include "game/gameplay/level/level_data.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "game/gameplay/level/all_boss_level_data.h"

namespace QIV::Gameplay {
namespace {

std::string LevelWith(const std::string& statements) {
  return statements +
         "\ncolors Red Blue Green Yellow\nshots 9\nrack\n"
         "1 2 1 2 1 2 1 2 1 2 1\n1 . . . . . . . . .\n1 . . . . . . . . . .";
}

// A level 0 takes its number from the name of its file.
TEST(LevelData, ReadsRewardsAndTakesItsNumberFromItsFile) {
  const std::string text = LevelWith("level 0 clear 11\nreward Coins 50\nreward PowerUpFireball 1 Fireball");
  const auto level = LevelData::Read(text, "my_levels/Level_7.level");
  EXPECT_EQ(level->LevelId(), 7);
  EXPECT_EQ(level->Rewards(),
            (std::vector<Reward>{{ItemType::Coins, 50}, {ItemType::PowerUpFireball, 1, "Fireball"}}));
  // The digit is in the folder's name here, which doesn't count: only the file's own name can give
  // the number.
  EXPECT_THROW(LevelData::Read(text, "my_7/Level.level"), Engine::ContentError);
  // A copy that keeps its number would be shown as one level and judged as another.
  EXPECT_THROW(LevelData::Read(LevelWith("level 40 clear 11"), "Levels/103.level"), Engine::ContentError);
}

TEST(LevelData, ARowOfTheRackEndsBeforeTheNextOneBegins) {
  const auto level = LevelData::Read(LevelWith("level 1 clear 11"), "test");
  RackData& rack = level->RackData();
  EXPECT_NE(rack.Item(0, 2), nullptr);
  // Counted without gaps, column 10 of row 1 would be field 11 + 10 = 21, which is the first field
  // of row 2 and holds a bubble.
  EXPECT_EQ(rack.Item(10, 1), nullptr) << "row 1 has only 10 fields";
  EXPECT_EQ(rack.Item(11, 0), nullptr);
}

TEST(LevelData, TakesSeedsFromTextsOnlyWhenAllAreNumbers) {
  const auto level = LevelData::Read(LevelWith("level 1 clear 11"), "test");
  using Texts = std::vector<std::string>;
  EXPECT_TRUE(level->SetSeeds(/*id=*/4, Texts{"12", "-7"}));
  // Each bad text follows a valid one, so taking seeds over one by one would leave a 1 behind. The
  // last text is too large for a 32-bit int.
  for (const char* bad : {"", "3x", "99999999999"})
    EXPECT_FALSE(level->SetSeeds(/*id=*/5, Texts{"1", bad})) << bad;
  EXPECT_EQ(level->Seeds(), (std::vector{12, -7}));
  EXPECT_EQ(level->LevelId(), 4) << "refused seeds must not change the level's id either";
}

TEST(AllBossLevelData, RefersToLevelsByTheirPaths) {
  Engine::TestWorld world(
      {{"Levels/25.level", LevelWith("level 25 clear 11")},
       {"Bosses.tree", "+AllBossLevelData\n  BossLevelList\n    - BossLevelFile=Levels/25 ShowAtLevel=25"}});
  const auto bosses = Engine::Load<AllBossLevelData>("Bosses");
  ASSERT_TRUE(bosses && bosses->BossLevelList.size() == 1);
  EXPECT_EQ(bosses->BossLevelList[0].BossLevelFile->LevelId(), 25);
}

}  // namespace
}  // namespace QIV::Gameplay
