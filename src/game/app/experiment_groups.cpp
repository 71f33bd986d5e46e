/*
 * Sorts the player into groups by the variant names of two experiments, reports the groups joined
 * and picks the matching level list. The funnel group is looked up once, in Join(), and stored;
 * the hopper group is looked up at every call. Until Join() or SetFunnelGroup() has set a group,
 * Levels() returns the standard list.
 */
#include "game/app/experiment_groups.h"

#include "game/backend/experiment_unlock_service_qiv.h"
#include "game/services/analytics/event_trigger.h"
#include "game/services/experiments/experiment_manager_service.h"

namespace QIV {

namespace Experiments = ExperimentConstants;
using Backend::EventTriggerEnum;
using Group = ExperimentGroups::Group;

namespace {
/// Returns the player's group in an experiment, or None if the player doesn't take part.
Group GroupIn(std::string_view experiment, std::string_view variantA, std::string_view variantB) {
  const std::string variant = ExperimentManagerService::Instance().GetVariant(experiment);
  // Both names are compared in full. Any other variant gives None, which reports nothing and, for
  // the funnel, keeps the standard levels.
  return variant == variantA ? Group::A : variant == variantB ? Group::B : Group::None;
}

void ReportJoined(Group group, const std::string& name, EventTriggerEnum joinedA, EventTriggerEnum joinedB) {
  if (group == Group::None) return;
  Backend::EventTrigger::CheckEventTrigger(group == Group::A ? joinedA : joinedB);
  Engine::Log::Info(name + (group == Group::A ? " A" : " B"));
}
}  // namespace

void ExperimentGroups::Join() {
  funnelGroup = GroupIn(Experiments::EXPR_LEVEL_FUNNEL, Experiments::VARIANT_FUNNEL_A_ENABLED,
                        Experiments::VARIANT_FUNNEL_B_ENABLED);
  ReportJoined(funnelGroup, "Funnel", EventTriggerEnum::PlayerJoinedLevelExperimentA,
               EventTriggerEnum::PlayerJoinedLevelExperimentB);
  // The "hopper" holds the bubbles that are left to shoot.
  ReportJoined(HopperGroup(), "Hopper", EventTriggerEnum::PlayerJoinedHopperExperimentA,
               EventTriggerEnum::PlayerJoinedHopperExperimentB);
}

Group ExperimentGroups::HopperGroup() {
  return GroupIn(Experiments::EXPR_HOPPER_CHANGE, Experiments::VARIANT_HOPPER_A_ENABLED,
                 Experiments::VARIANT_HOPPER_B_ENABLED);
}

Engine::Asset<Backend::AllLevelData> ExperimentGroups::Levels(
    Engine::Asset<Backend::AllLevelData> standard) const {
  if (funnelGroup == Group::None) return standard;
  const auto levels =
      Engine::Load<Backend::AllLevelData>(funnelGroup == Group::A ? "LevelData/AllLevelData_LEVEL_FUNNEL_A"
                                                                  : "LevelData/AllLevelData_LEVEL_FUNNEL_B");
  // A list that doesn't load is no error here: a player in group A without a list for A gets
  // `standard`, though funnelGroup stays A.
  return levels ? levels : standard;
}

}  // namespace QIV
