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
  FTUEStep savedStep = FTUEStep::None;        // the furthest step that is certainly in the save file
  FTUEStep stepOfLastFrame = FTUEStep::None;  // the furthest saved step in the last frame
  bool isRewardCounted = false;
  std::size_t milestoneCount = 0;
};

/// Adds the reward for the finished tutorial to the Earnings, once.
void RecordTutorialReward(Robot& robot, TutorialProgress& seen) {
  constexpr std::string_view item = "FTUEReward";
  if (seen.isRewardCounted || !InventoryService::Instance().ContainsItem(item)) return;
  seen.isRewardCounted = true;
  robot.AccountMemory<Earnings>().Add(Earnings::ContentsOf(item));
}

/// Returns the furthest step of the main tutorial that is saved, or None. Only considers steps after which
/// the game saves.
FTUEStep FurthestSavedStep(const Vexo::FTUE::FTUEService& tutorials) {
  const auto flow = tutorials.MainFlow();
  const auto furthest = std::find_if(flow.rbegin(), flow.rend(), [&](const Vexo::FTUE::FlowElement* element) {
    return element->SaveOnCompletingThisStep() && tutorials.Progress().HasFTUEStepBeenSaved(element->Step());
  });
  return furthest == flow.rend() ? FTUEStep::None : (*furthest)->Step();
}

/// Remembers the furthest tutorial step that the game has saved. After a restart, fails the journey if the
/// game has forgotten that step.
void CheckSavedStep(Robot& robot, TutorialProgress& seen, const Vexo::FTUE::FTUEService& tutorials) {
  const bool hasRestarted = seen.startNumber != robot.StartNumber();
  seen.startNumber = robot.StartNumber();
  if (!hasRestarted)
    seen.savedStep = seen.stepOfLastFrame;  // by now, the game has certainly written the file
  else if (seen.savedStep != FTUEStep::None && !tutorials.Progress().HasFTUEStepCompleted(seen.savedStep))
    robot.Fail("the tutorial step " + std::string(Vexo::EnumService::ToName(seen.savedStep)) +
               " was saved, but is lost after a restart");
  seen.stepOfLastFrame = FurthestSavedStep(tutorials);
}

/// Milestones are tutorial steps that the game reports to the analytics, once each.
void CheckMilestones(Robot& robot, TutorialProgress& seen) {
  const auto& reported = Backend::UserService::Instance().FiredDataCortexFTUEEvents;
  if (seen.milestoneCount == reported.size()) return;
  seen.milestoneCount = reported.size();
  if (std::set(reported.begin(), reported.end()).size() != reported.size())
    robot.Fail("a milestone of the tutorials was reported twice");
}

/// Called when a tutorial step begins.
void NoteNewStep(Robot& robot, FTUEStep step) {
  robot.Note("is at tutorial step " + std::string(Vexo::EnumService::ToName(step)));
  robot.NoteProgress();
  // A lost connection or a kill now could reveal a fault. The main tutorial has many steps, so some of them
  // are enough. Later tutorials appear during normal play, where other checks request mishaps.
  constexpr float chanceOfRequest = 0.2f;
  const bool isInMainTutorial = !FTUE::TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE);
  if (isInMainTutorial && robot.Chance(chanceOfRequest)) robot.RequestMishap();
}

/// Runs in every frame. Notes each new tutorial step, and calls the other checks of this file.
void CheckTutorialSteps(Robot& robot) {
  using State = Vexo::FTUE::FTUEService::State;
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  if (!tutorials || !Sight::GameIsLoaded() || Engine::Simulation::Killed()) return;
  auto& seen = robot.AccountMemory<TutorialProgress>();
  RecordTutorialReward(robot, seen);
  if (tutorials->CurrentState() != State::FlowElementActive) return;

  CheckSavedStep(robot, seen, *tutorials);
  const FTUEStep step = tutorials->CurrentlyActiveFTUEFlowStep();
  if (step != seen.current) NoteNewStep(robot, step);
  seen.current = step;
  CheckMilestones(robot, seen);
}

const Check tutorialStepsCheck("tutorial steps", CheckTutorialSteps);
const Goal tutorialGoal("tutorial", /*takesNumber=*/false, [](Robot&, int) {
  return ServiceLocator::GetFTUEService() && FTUE::TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE);
});
}  // namespace

}  // namespace QIV::Debug
