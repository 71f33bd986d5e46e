// Checks that no saved tutorial step is lost, and that no milestone is reported twice. Adds the tutorial's
// reward to the Earnings.
#include <set>

#include "engine/system/simulation.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/rule.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/steps.h"
#include "game/util/enum_service.h"

namespace QIV::Debug {

namespace {
using FTUE::FTUEStep;

struct TutorialProgress {
  FTUEStep current = FTUEStep::None;
  int startNumber = 0;
  /// The furthest saved step, among those with SaveOnCompletingThisStep. `savedInThisFrame` becomes
  /// `lastSaved` a frame later, when the file is certainly written.
  FTUEStep lastSaved = FTUEStep::None, savedInThisFrame = FTUEStep::None;
  bool isRewardCounted = false;
  std::size_t milestoneCount = 0;
};

void CountTutorialReward(Robot& robot, TutorialProgress& seen) {
  constexpr std::string_view item = "FTUEReward";
  if (seen.isRewardCounted || !InventoryService::Instance().ContainsItem(item)) return;
  seen.isRewardCounted = true;
  robot.AccountMemory<Earnings>().otherAmounts += Earnings::ContentsOf(item);
}

/// Among the steps with SaveOnCompletingThisStep. None if no such step was saved.
FTUEStep FurthestSavedStep(const Vexo::FTUE::FTUEService& tutorials) {
  const auto flow = tutorials.MainFlow();
  const auto furthest = std::find_if(flow.rbegin(), flow.rend(), [&](const Vexo::FTUE::FlowElement* element) {
    return element->SaveOnCompletingThisStep() && tutorials.Progress().HasFTUEStepBeenSaved(element->Step());
  });
  return furthest == flow.rend() ? FTUEStep::None : (*furthest)->Step();
}

/// After a restart, checks that the game still knows the last saved step. Then finds the furthest step that
/// is saved now.
void CheckSavedStep(Robot& robot, TutorialProgress& seen, const Vexo::FTUE::FTUEService& tutorials) {
  const bool hasRestarted = std::exchange(seen.startNumber, robot.StartNumber()) != robot.StartNumber();
  if (hasRestarted) {
    seen.savedInThisFrame = seen.lastSaved;
    if (seen.lastSaved != FTUEStep::None && !tutorials.Progress().HasFTUEStepCompleted(seen.lastSaved))
      robot.Fail("the tutorial step " + std::string(Vexo::EnumService::ToName(seen.lastSaved)) +
                 " was saved, but is lost after a restart");
  }
  seen.lastSaved = seen.savedInThisFrame;
  seen.savedInThisFrame = FurthestSavedStep(tutorials);
}

void CheckMilestones(Robot& robot, TutorialProgress& seen) {
  const auto& reported = Backend::UserService::Instance().FiredDataCortexFTUEEvents;
  if (seen.milestoneCount == reported.size()) return;
  seen.milestoneCount = reported.size();
  if (std::set(reported.begin(), reported.end()).size() != reported.size())
    robot.Fail("a milestone of the tutorials was reported twice");
}

void CheckTutorialSteps(Robot& robot) {
  using State = Vexo::FTUE::FTUEService::State;
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  if (!tutorials || !Sight::GameIsLoaded() || Engine::Simulation::Killed()) return;
  auto& seen = robot.AccountMemory<TutorialProgress>();
  CountTutorialReward(robot, seen);
  if (tutorials->CurrentState() != State::FlowElementActive) return;

  CheckSavedStep(robot, seen, *tutorials);
  const FTUEStep step = tutorials->CurrentlyActiveFTUEFlowStep();
  if (step != seen.current) {
    seen.current = step;
    robot.Note("is at tutorial step " + std::string(Vexo::EnumService::ToName(step)));
    robot.NoteProgress();
    constexpr float chanceOfInvitation = 0.2f;
    if (!FTUE::DurationExtensions::IsComplete(FTUEStep::FTUEEndFTUE) && robot.Chance(chanceOfInvitation))
      robot.InviteMishap();
  }
  CheckMilestones(robot, seen);
}

const Check tutorialStepsCheck("tutorial steps", CheckTutorialSteps);
const Goal tutorialGoal("tutorial", /*takesNumber=*/false, [](Robot&, int) {
  return ServiceLocator::GetFTUEService() && FTUE::DurationExtensions::IsComplete(FTUEStep::FTUEEndFTUE);
});
}  // namespace

}  // namespace QIV::Debug
