#include "game/gameplay/ui/gameplay_ui.h"

#include "../played_level.h"
#include "engine/base/memory.h"

namespace QIV::Gameplay::UI {

namespace {

const std::string below = "\n 1 . . . . . . . . 2\n1 . . . . . . . . . 2";

class GameplayUITest : public testing::Test {
 protected:
  /// Reports cleared fields of the top row one by one, and then the new total, as the rack does.
  void ClearSpots(int count) {
    QIV::Gameplay::Rack& rack = level.Service().Rack();
    for (int i = 0; i < count; ++i) rack.OnTopRowSpotCleared().CallListeners(&level.Field(5, 0).Object());
    dynamic_cast<GameObjectiveTracker&>(level.Service().ObjectiveTracker())
        .TopRowClearedValueChanged(cleared += count);
  }
  std::string Counter() const {
    return std::string(screen.Object().Find("TopBar/Goal/Count")->Get<Engine::Text>()->Value());
  }

  PlayedLevel level{"level 1 clear 3", "1 1 2 2 3 3 4 4 1 1 2" + below};
  int cleared = 0;
  GameplayUI& screen = *Engine::World::Current().Find<GameplayUI>(true);
};

TEST_F(GameplayUITest, ProgressCountsWhenItHasArrived) {
  ClearSpots(2);
  EXPECT_TRUE(screen.IsLerpingTheObjective());  // also before anything flies
  EXPECT_EQ(Counter(), "0 / 3");
  level.world.Play(0.5);
  EXPECT_TRUE(screen.IsLerpingTheObjective());
  EXPECT_EQ(Counter(), "0 / 3");
  level.world.Play(0.5);
  EXPECT_FALSE(screen.IsLerpingTheObjective());
  EXPECT_EQ(Counter(), "2 / 3");
  ClearSpots(3);  // more than the goal asks for
  level.world.Play(1);
  EXPECT_EQ(Counter(), "3 / 3");
}

TEST_F(GameplayUITest, WhatIsThereAtTheStartShowsAtOnce) {
  level.Start("level 1 clear 3", "1 1 2 2 3 . 4 4 1 1 2" + below);
  EXPECT_FALSE(screen.IsLerpingTheObjective());
  EXPECT_EQ(Counter(), "1 / 3");
}

TEST_F(GameplayUITest, ANewStartWaitsForNoOldFlight) {
  ClearSpots(1);
  level.world.Play(0.5);
  ClearSpots(1);  // one in the air, one about to fly
  level.Service().RestartLevel();
  EXPECT_FALSE(screen.IsLerpingTheObjective());
  level.world.Play(2);
  EXPECT_EQ(Counter(), "0 / 3");
}

TEST_F(GameplayUITest, ALevelWithAnotherGoalLeavesTheLastOneAlone) {
  level.Service().ResetVisualsAndClear(/*closeGameplayUI=*/true);
  level.Start("level 1 rescue 1\ndef A AnimalBubbleR1", "1 1 2 2 3 A 4 4 1 1 2" + below);
  ClearSpots(1);
  EXPECT_FALSE(screen.IsLerpingTheObjective());
}

TEST_F(GameplayUITest, FlightsAllocateNothing) {
  level.Start("level 1 clear 11", "1 1 2 2 3 3 4 4 1 1 2" + below);
  auto fly = [&] {
    ClearSpots(2);
    level.world.Play(1);
  };
  fly();
  const auto before = Engine::Memory::Allocations();
  fly();
  EXPECT_EQ(Engine::Memory::Allocations(), before);
  EXPECT_EQ(Counter(), "4 / 11");
}

}  // namespace
}  // namespace QIV::Gameplay::UI
