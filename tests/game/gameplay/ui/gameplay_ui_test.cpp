#include "game/gameplay/ui/gameplay_ui.h"

#include "../played_level.h"
#include "engine/base/memory.h"

namespace QIV::Gameplay::UI {

namespace {

const std::string lowerRows = "\n 1 . . . . . . . . 2\n1 . . . . . . . . . 2";

class GameplayUITest : public testing::Test {
 protected:
  /// Reports cleared fields of the top row one by one, and then the new total, as the rack does.
  void ClearTopRowFields(int count) {
    QIV::Gameplay::Rack& rack = level.Service().Rack();
    for (int i = 0; i < count; ++i) rack.OnTopRowSpotCleared().CallListeners(&level.Field(5, 0).Object());
    dynamic_cast<GameObjectiveTracker&>(level.Service().ObjectiveTracker())
        .TopRowClearedValueChanged(cleared += count);
  }
  std::string ShownProgress() const {
    return std::string(screen.Object().Find("TopBar/Goal/Count")->Get<Engine::Text>()->Value());
  }

  PlayedLevel level{"level 1 clear 3", "1 1 2 2 3 3 4 4 1 1 2" + lowerRows};
  int cleared = 0;
  GameplayUI& screen = *Engine::World::Current().Find<GameplayUI>(true);
};

// The goal is to clear 3 fields of the top row. Each cleared field flies to the counter at the top.
TEST_F(GameplayUITest, TheCounterShowsClearedFieldsWhenTheyHaveFlownToIt) {
  ClearTopRowFields(2);
  EXPECT_TRUE(screen.IsLerpingTheObjective());  // the level must wait for it
  EXPECT_EQ(ShownProgress(), "0 / 3");
  level.world.Play(0.5);
  EXPECT_TRUE(screen.IsLerpingTheObjective());
  EXPECT_EQ(ShownProgress(), "0 / 3");
  level.world.Play(0.5);
  EXPECT_FALSE(screen.IsLerpingTheObjective());
  EXPECT_EQ(ShownProgress(), "2 / 3");
  ClearTopRowFields(3);  // more than the goal asks for
  level.world.Play(1);
  EXPECT_EQ(ShownProgress(), "3 / 3");
}

// The drawing has one empty field in the top row.
TEST_F(GameplayUITest, FieldsThatAreEmptyAtTheStartCountAtOnce) {
  level.Start("level 1 clear 3", "1 1 2 2 3 . 4 4 1 1 2" + lowerRows);
  EXPECT_FALSE(screen.IsLerpingTheObjective());
  EXPECT_EQ(ShownProgress(), "1 / 3");
}

// The goal is to clear 3 fields of the top row. Each cleared field flies to the counter at the top.
TEST_F(GameplayUITest, ARestartForgetsClearedFieldsThatFlyToTheCounter) {
  ClearTopRowFields(1);
  level.world.Play(0.5);
  ClearTopRowFields(1);  // one in the air, one about to fly
  level.Service().RestartLevel();
  EXPECT_FALSE(screen.IsLerpingTheObjective());
  level.world.Play(2);
  EXPECT_EQ(ShownProgress(), "0 / 3");
}

TEST_F(GameplayUITest, ClearedFieldsDoNotFlyToTheCounterInALevelWithAnotherGoal) {
  level.Service().ResetVisualsAndClear(/*closeGameplayUI=*/true);
  level.Start("level 1 rescue 1\ndef A AnimalBubbleR1", "1 1 2 2 3 A 4 4 1 1 2" + lowerRows);
  ClearTopRowFields(1);
  EXPECT_FALSE(screen.IsLerpingTheObjective());
}

// The cheat menu can restart with any other level.
TEST_F(GameplayUITest, ClearedFieldsFlyToTheCounterAfterARestartWithAnotherGoal) {
  level.host.tuning = level.host.LevelToPlay(GameplayMode::Standard);  // the restart brings this level back
  level.Start("level 1 rescue 1\ndef A AnimalBubbleR1", "1 1 2 2 3 A 4 4 1 1 2" + lowerRows);
  level.Service().RestartLevel();
  level.PlayUntilReady();
  ClearTopRowFields(1);
  level.world.Play(1);
  EXPECT_EQ(ShownProgress(), "1 / 3");
}

TEST_F(GameplayUITest, ClearedFieldsFlyToTheCounterWithoutAllocating) {
  level.Start("level 1 clear 11", "1 1 2 2 3 3 4 4 1 1 2" + lowerRows);
  auto fly = [&] {
    ClearTopRowFields(2);
    level.world.Play(1);
  };
  fly();  // fills the pool
  const auto before = Engine::Memory::Allocations();
  fly();
  EXPECT_EQ(Engine::Memory::Allocations(), before);
  EXPECT_EQ(ShownProgress(), "4 / 11");
}

}  // namespace
}  // namespace QIV::Gameplay::UI
