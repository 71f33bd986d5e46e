/*
 * Feeds one tracker the values and targets of three game modes, then switches the mode and checks
 * which progress text and completion it gives.
 */
#include "game/gameplay/level/game_objective_tracker.h"

#include <gtest/gtest.h>

namespace QIV::Gameplay {
namespace {

TEST(GameObjectiveTracker, KeepsTheProgressOfEachGameModeAndShowsThatOfTheCurrentOne) {
  GameObjectiveTracker tracker;
  tracker.TopRowClearedTargetValueChanged(11);
  tracker.RescueAnimalsTargetValueChanged(4);
  tracker.RescueAnimalsValueChanged(1);
  tracker.BossStagesClearedTargetValueChanged(2);
  tracker.BossStagesClearedValueChanged(2);
  // Neither a mode nor a cleared value was set, so this also checks the defaults: the top row
  // mode, at 0.
  EXPECT_EQ(tracker.Progress(), "0 / 11");
  tracker.SetGameMode(GameMode::RescueAnimals);
  EXPECT_EQ(tracker.Progress(), "1 / 4");
  EXPECT_FALSE(tracker.ObjectiveComplete());
  tracker.SetGameMode(GameMode::BeatTheBoss);
  EXPECT_EQ(tracker.Progress(), "2 / 2");
  EXPECT_TRUE(tracker.ObjectiveComplete());
}

}  // namespace
}  // namespace QIV::Gameplay
