#include "game/gameplay/ui/gameplay_ui.h"

#include "engine/base/memory.h"
#include "game_for_tests.h"

namespace QIV::Gameplay::UI {

namespace {

class GameplayUITest : public testing::Test {
 protected:
  GameplayUITest() {
    level.tracker.TargetValueForCurrentGameMode(3);
    screen.Show(game, *level.rack);
  }
  void Begin() { level.rack->OnInitialized().CallListeners(); }
  /// As the rack does it: a field of the top row is free, and at the end of the turn it counts them.
  void ClearSpots(int count) {
    for (int i = 0; i < count; ++i) level.rack->OnTopRowSpotCleared().CallListeners(&spot);
    level.tracker.TopRowClearedValueChanged(cleared += count);
  }
  std::string Counter() { return screen.Object().Child("Counter")->Get<Engine::Text>()->Value(); }

  GameForTests game;
  LevelWithGoal& level = *game.level;
  int cleared = 0;
  Engine::SceneObject& spot = level.world.Place("Spot pos=3,9");
  GameplayUI& screen = *level.world
                            .Place(R"(Screen off at=fill +Canvas +HitTest +Animator
  +GameplayUI instantiation=Cached animator=. topBar=. topBarAnimator=. bottomBar=. score=Score
    scoreImage=Goal winConditionCounter=Counter swappingButton=Swap objectiveLerperPool=Flights
    gameModeConfiguration
      +GameModeConfiguration
    objectiveLerperParticlePools ClearTopRow=Lights
    objectiveLerperSettings lerpingDuration=0.5 uiTarget=Goal
  Score +Text
  Goal +Image
  Counter +Text
  Swap +Button
  Flights +SwarmLerperAnimationPool template=Flight initialCapacity=4
    Flight off +SwarmLerperAnimation
  Lights +ParticlePool template=Light initialCapacity=4
    Light off +ParticleSystem looping=yes
      +ParticlePoolItem
)")
                            .Get<GameplayUI>();
};

TEST_F(GameplayUITest, ProgressCountsWhenItHasArrived) {
  Begin();
  ClearSpots(2);
  EXPECT_TRUE(screen.IsLerpingTheObjective());  // also before anything flies
  EXPECT_EQ(Counter(), "0 / 3");
  level.world.Play(0.7);
  EXPECT_TRUE(screen.IsLerpingTheObjective());
  EXPECT_EQ(Counter(), "0 / 3");
  level.world.Play(0.5);
  EXPECT_FALSE(screen.IsLerpingTheObjective());
  EXPECT_EQ(Counter(), "2 / 3");
  ClearSpots(3);  // more than the goal asks for
  level.world.Play(1.2);
  EXPECT_EQ(Counter(), "3 / 3");
}

TEST_F(GameplayUITest, WhatIsThereAtTheStartShowsAtOnce) {
  ClearSpots(1);
  EXPECT_FALSE(screen.IsLerpingTheObjective());
  EXPECT_EQ(Counter(), "1 / 3");
}

TEST_F(GameplayUITest, ANewStartWaitsForNoOldFlight) {
  Begin();
  ClearSpots(1);
  level.world.Play(0.7);
  ClearSpots(1);  // one in the air, one about to fly
  screen.Restart();
  EXPECT_FALSE(screen.IsLerpingTheObjective());
  level.tracker.TopRowClearedValueChanged(0);
  level.world.Play(2);
  EXPECT_EQ(Counter(), "0 / 3");
}

TEST_F(GameplayUITest, ALevelWithAnotherGoalLeavesTheLastOneAlone) {
  level.tracker.SetGameMode(GameMode::RescueAnimals);
  screen.InstantClose();
  screen.Show(game, *level.rack);
  Begin();
  ClearSpots(1);
  EXPECT_FALSE(screen.IsLerpingTheObjective());
}

TEST_F(GameplayUITest, FlightsAllocateNothing) {
  Begin();
  level.tracker.TargetValueForCurrentGameMode(11);
  auto fly = [&] {
    ClearSpots(2);
    level.world.Play(1.2);
  };
  fly();
  const auto before = Engine::Memory::Allocations();
  fly();
  EXPECT_EQ(Engine::Memory::Allocations(), before);
  EXPECT_EQ(Counter(), "4 / 11");
}

}  // namespace
}  // namespace QIV::Gameplay::UI
