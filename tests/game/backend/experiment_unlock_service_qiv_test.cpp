#include "game/backend/experiment_unlock_service_qiv.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/settings.h"
#include "game/player/user_service/user_service.h"

namespace com::kvib::qiv::service {
namespace {

TEST(ExperimentUnlockServiceQiv, UnlocksKnownExperimentsByLevelAndForgetsOneThatWasLeft) {
  const Engine::TestWorld world;
  auto& settings = QIV::Backend::BackendSettings::Instance();
  settings.ExperimentUnlockList = {{"hopper_experiment", true, 10},
                                   {"level_funnel", false, 1},
                                   {"test_experiment", true, 1},
                                   {"boss_levels", true}};
  Engine::Settings::SetText("unlockedExperiments", "level_funnel");
  ExperimentUnlockServiceQiv unlocks(settings);

  QIV::Backend::UserService::Instance().CurrentLevel = 8;
  EXPECT_EQ(unlocks.GetUnlockedExperimentList(), std::vector<std::string>());
  EXPECT_EQ(Engine::Settings::Text("unlockedExperiments"), "")
      << "an experiment must be forgotten after leaving it, or every start leaves it again";
  QIV::Backend::UserService::Instance().CurrentLevel = 9;
  EXPECT_EQ(unlocks.GetUnlockedExperimentList(), std::vector<std::string>{"hopper_experiment"});
}

}  // namespace
}  // namespace com::kvib::qiv::service
