#include "game/backend/experiment_unlock_service_qiv.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/settings.h"
#include "game/player/user_service/user_service.h"

namespace com::kvib::qiv::service {
namespace {

// The setting "unlockedExperiments" lists the experiments that the player has joined. One that is disabled
// later is left.
TEST(ExperimentUnlockServiceQiv, UnlocksKnownExperimentsByLevelAndForgetsOneThatWasLeft) {
  const Engine::TestWorld world;
  auto& settings = QIV::Backend::BackendSettings::Instance();
  // The game has no experiment "test_experiment", and without a level, "boss_levels" is never unlocked.
  settings.ExperimentUnlockList = {
      {.ExperimentName = "hopper_experiment", .isExperimentEnabled = true, .UnlockLevel = 10},
      {.ExperimentName = "level_funnel", .isExperimentEnabled = false, .UnlockLevel = 1},
      {.ExperimentName = "test_experiment", .isExperimentEnabled = true, .UnlockLevel = 1},
      {.ExperimentName = "boss_levels", .isExperimentEnabled = true}};
  Engine::Settings::SetText("unlockedExperiments", "level_funnel");
  ExperimentUnlockServiceQiv unlocks(settings);

  QIV::Backend::UserService::Instance().CurrentLevel = 8;  // level 9, as this counts from 0
  EXPECT_EQ(unlocks.GetUnlockedExperimentList(), std::vector<std::string>());
  EXPECT_EQ(Engine::Settings::Text("unlockedExperiments"), "")
      << "an experiment must be forgotten after leaving it, or every start leaves it again";
  QIV::Backend::UserService::Instance().CurrentLevel = 9;  // level 10
  EXPECT_EQ(unlocks.GetUnlockedExperimentList(), std::vector<std::string>{"hopper_experiment"});
}

}  // namespace
}  // namespace com::kvib::qiv::service
