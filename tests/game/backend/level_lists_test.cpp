#include "game/backend/level_lists.h"

#include <gtest/gtest.h>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "game/gameplay/contracts/bubble_type_extension.h"

namespace QIV::Backend {

namespace {
class LevelLists : public testing::Test {
 protected:
  void SetUp() override { Engine::OpenContent(); }
  static Engine::Asset<AllLevelData> Main() {
    return Engine::Load<AllLevelData>("Configurations/AllLevelData");
  }
  static std::vector<int> IdsOf(const AllLevelData& list) {
    std::vector<int> ids;
    for (const auto& level : list.levels) ids.push_back(level->LevelId());
    return ids;
  }

  Engine::TestWorld world;
};
}  // namespace

// A list ends at the first number without a file, so a gap would hide all levels behind it.
TEST_F(LevelLists, HoldEachLevelOfTheBundleOnce) {
  constexpr int levelOfTests = 901;
  std::vector<int> listed{levelOfTests}, packed;
  for (const char* path : {"Configurations/AllLevelData", "LevelData/DailyChallengeLevelData",
                           "LevelData/CollectionEventLevelData"})
    for (const int id : IdsOf(*Engine::Load<AllLevelData>(path))) listed.push_back(id);
  for (const auto& bundle : Engine::Assets::Bundles())
    for (const Engine::BundleEntry& entry : bundle->File().Entries()) {
      if (entry.Extension() != "level") continue;
      EXPECT_EQ(bundle->Name(), "commons_leveldata") << entry.path;
      packed.push_back(std::stoi(std::string(entry.path.substr(entry.path.find('/') + 1))));
    }
  std::ranges::sort(listed);
  std::ranges::sort(packed);
  EXPECT_EQ(listed, packed);
}

// The experiment "level funnel" has the variants A and B.
TEST_F(LevelLists, FunnelsPlayTheMainLevelsInAnotherOrder) {
  for (const char* path :
       {"LevelData/AllLevelData_LEVEL_FUNNEL_A", "LevelData/AllLevelData_LEVEL_FUNNEL_B"}) {
    const std::vector<int> ids = IdsOf(*Engine::Load<AllLevelData>(path));
    EXPECT_NE(ids, IdsOf(*Main())) << path;
    EXPECT_TRUE(std::ranges::is_permutation(ids, IdsOf(*Main()))) << path;
  }
}

TEST_F(LevelLists, NameEachMainLevelWithABoss) {
  std::vector<int> withBoss, listed;
  const auto main = Main();
  for (const auto& level : main->levels)
    if (level->GameMode() == Gameplay::GameMode::BeatTheBoss) withBoss.push_back(level->LevelId());
  const auto bosses = Engine::Load<AllBossLevelData>("Configurations/AllBossLevelData");
  for (const auto& boss : bosses->BossLevelList) {
    EXPECT_EQ(boss.BossLevelFile->LevelId(), boss.ShowAtLevel);
    listed.push_back(boss.ShowAtLevel);
  }
  EXPECT_EQ(listed, withBoss);
}

// A collectible matches nothing: in the top row it would stay, with all that hangs on it.
TEST_F(LevelLists, EventLevelsHaveRoomForCollectiblesBelowTheTopRow) {
  // Collectibles replace plain bubbles from field 10 on. That is the last field of the top row, so its bubble
  // must not be plain.
  constexpr int firstFieldForCollectibles = 10, fewestPlainBubbles = 30;
  const auto isPlain = [](const Gameplay::BubbleData& bubble) {
    return Gameplay::BubbleTypeExtension::IsBasicColoredOrRandomType(bubble.BubbleType());
  };
  const auto list = Engine::Load<AllLevelData>("LevelData/CollectionEventLevelData");
  for (const auto& level : list->levels) {
    const auto& fields = level->RackData().Content();
    EXPECT_FALSE(isPlain(fields[firstFieldForCollectibles])) << level->LevelId();
    EXPECT_GE(std::count_if(fields.begin() + firstFieldForCollectibles, fields.end(), isPlain),
              fewestPlainBubbles)
        << level->LevelId();
  }
}

}  // namespace QIV::Backend
