#include "game/backend/experiment_unlock_service_qiv.h"

#include <algorithm>
#include <sstream>

#include "engine/system/settings.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/experiments/experiment_manager_service.h"
#include "game/util/log_helper.h"

namespace com::kvib::qiv::service {

namespace Experiments = util::ExperimentConstants;

namespace {
/// Returns the experiments that were reported as joined. Reads the setting on each call, because a change of
/// account deletes it.
std::vector<std::string> ReadJoinedExperiments() {
  std::vector<std::string> names;
  std::istringstream stored(Engine::Settings::Text(Experiments::SETTINGS_KEY_UNLOCKED_EXPR_LIST));
  for (std::string name; std::getline(stored, name, ',');) names.push_back(name);
  return names;
}

void StoreJoinedExperiments(const std::vector<std::string>& names) {
  std::string list;
  for (const std::string& name : names) list += (list.empty() ? "" : ",") + name;
  Engine::Settings::SetText(Experiments::SETTINGS_KEY_UNLOCKED_EXPR_LIST, list);
}
}  // namespace

ExperimentUnlockServiceQiv::ExperimentUnlockServiceQiv(const QIV::Backend::BackendSettings& settings)
    : settings(settings) {}

bool ExperimentUnlockServiceQiv::IsExperimentUnlocked(const vo::ExperimentUnlockVO* rule) const {
  if (!rule || !rule->isExperimentEnabled) return false;
  const std::string& name = rule->ExperimentName;
  const bool isUnlockedByLevel = name == Experiments::EXPR_BOSS_LEVELS ||
                                 name == Experiments::EXPR_HOPPER_CHANGE ||
                                 name == Experiments::EXPR_LEVEL_FUNNEL;
  if (isUnlockedByLevel)  // CurrentLevel counts from 0, and UnlockLevel from 1
    return std::int64_t{QIV::Backend::UserService::Instance().CurrentLevel} + 1 >= rule->UnlockLevel;
  lib::util::LogHelper::Log(
      "[ExperimentUnlockService.IsExperimentUnlocked] No Unlock Handler found for experiment",
      "Experiment Name: " + name);
  return false;
}

/// Returns the names of the unlocked experiments. Also reports to analytics which ones the player has joined
/// or left since the last call.
std::vector<std::string> ExperimentUnlockServiceQiv::GetUnlockedExperimentList() {
  if (settings.ExperimentUnlockList.empty())
    lib::util::LogHelper::LogMessage("Experiment Unlock List Not Found in Settings!");
  std::vector<std::string> names;
  for (const vo::ExperimentUnlockVO& rule : settings.ExperimentUnlockList) {
    const bool unlocked = IsExperimentUnlocked(&rule);
    if (unlocked) names.push_back(rule.ExperimentName);
    ProcessExperimentTracking(rule.ExperimentName, unlocked);
  }
  return names;
}

const vo::ExperimentUnlockVO* ExperimentUnlockServiceQiv::GetExperimentUnlockVO(std::string_view name) const {
  const auto& rules = settings.ExperimentUnlockList;
  const auto found = std::ranges::find(rules, name, &vo::ExperimentUnlockVO::ExperimentName);
  return name.empty() || found == rules.end() ? nullptr : &*found;
}

/// Reports to analytics if the player has joined or left the experiment since the last report.
void ExperimentUnlockServiceQiv::ProcessExperimentTracking(const std::string& name, bool unlocked) {
  std::vector<std::string> joinedExperiments = ReadJoinedExperiments();
  const bool hasJoined = std::ranges::count(joinedExperiments, name) > 0;
  if (name.empty() || unlocked == hasJoined) return;
  std::string variant;  // empty if the player has left the experiment
  if (unlocked) {
    variant = lib::expmgr::service::ExperimentManagerService::Instance().GetVariant(name);
    if (variant.empty()) return;  // not downloaded yet
    joinedExperiments.push_back(name);
  } else {
    std::erase(joinedExperiments, name);
  }
  DataCortexTrackingService::Instance().SendExperimentTracking(name, variant);
  StoreJoinedExperiments(joinedExperiments);
}

}  // namespace com::kvib::qiv::service
