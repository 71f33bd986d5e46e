// Decides which experiments the player takes part in. The player joins each one at its unlock level.
#pragma once
#include "game/player/records/backend_settings.h"
#include "game/services/experiments/i_experiment_unlock_service.h"

namespace com::kvib::qiv::util::ExperimentConstants {

constexpr const char* SETTINGS_KEY_UNLOCKED_EXPR_LIST = "unlockedExperiments";

constexpr const char* EXPR_TEST_EXPERIMENT = "test_experiment";
constexpr const char* EXPR_BOSS_LEVELS = "boss_levels";
constexpr const char* EXPR_HOPPER_CHANGE = "hopper_experiment";
constexpr const char* EXPR_LEVEL_FUNNEL = "level_funnel";

constexpr const char* VARIANT_CONTROL = "control";
constexpr const char* VARIANT_BOSS_ENABLED = "show_boss_levels";
constexpr const char* VARIANT_HOPPER_A_ENABLED = "hopper_experiment_A";
constexpr const char* VARIANT_HOPPER_B_ENABLED = "hopper_experiment_B";
constexpr const char* VARIANT_FUNNEL_A_ENABLED = "show_different_level_A";
constexpr const char* VARIANT_FUNNEL_B_ENABLED = "show_different_level_B";

}  // namespace com::kvib::qiv::util::ExperimentConstants

namespace com::kvib::qiv::service {

class ExperimentUnlockServiceQiv : public lib::expmgr::service::IExperimentUnlockService {
 public:
  explicit ExperimentUnlockServiceQiv(const QIV::Backend::BackendSettings& settings);

  bool IsExperimentUnlocked(std::string_view name) override {
    return IsExperimentUnlocked(GetExperimentUnlockVO(name));
  }
  /// Only the boss, hopper and funnel experiments can be unlocked.
  bool IsExperimentUnlocked(const vo::ExperimentUnlockVO* rule) const;
  std::vector<std::string> GetUnlockedExperimentList() override;
  /// Null when the settings have no rule of that name.
  const vo::ExperimentUnlockVO* GetExperimentUnlockVO(std::string_view name) const;

 private:
  void ProcessExperimentTracking(const std::string& name, bool unlocked);

  const QIV::Backend::BackendSettings& settings;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::ExperimentUnlockServiceQiv;
namespace ExperimentConstants = com::kvib::qiv::util::ExperimentConstants;
}  // namespace QIV
