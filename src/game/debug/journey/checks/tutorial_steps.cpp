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

struct TutorialSteps {
  FTUEStep current = FTUEStep::None;
  int start = 0;
  /// The furthest saved step, among those with SaveOnCompletingThisStep. `savedInThisFrame` becomes
  /// `lastSaved` a frame later, when the file is certainly written.
  FTUEStep lastSaved = FTUEStep::None, savedInThisFrame = FTUEStep::None;
  bool rewardIsEarned = false;
  std::size_t milestones = 0;
};

void CountReward(Robot& robot, TutorialSteps& seen) {
  constexpr std::string_view item = "FTUEReward";
  if (seen.rewardIsEarned || !InventoryService::Instance().ContainsItem(item)) return;
  seen.rewardIsEarned = true;
  robot.OfAccount<Earnings>().other += Earnings::ContentsOf(item);
}

void LookAtTutorials(Robot& robot) {
  using State = Vexo::FTUE::FTUEService::State;
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  if (!tutorials || !Sight::GameIsLoaded() || Engine::Simulation::Killed()) return;
  auto& seen = robot.OfAccount<TutorialSteps>();
  CountReward(robot, seen);
  if (tutorials->CurrentState() != State::FlowElementActive) return;

  const FTUEStep step = tutorials->CurrentlyActiveFTUEFlowStep();
  const bool restarted = std::exchange(seen.start, robot.Starts()) != robot.Starts();
  if (restarted) seen.savedInThisFrame = seen.lastSaved;
  if (restarted && seen.lastSaved != FTUEStep::None &&
      !tutorials->Progress().HasFTUEStepCompleted(seen.lastSaved))
    robot.Fail("the tutorial step " + std::string(Vexo::EnumService::ToName(seen.lastSaved)) +
               " was saved, but is lost after a restart");
  seen.lastSaved = seen.savedInThisFrame;
  seen.savedInThisFrame = FTUEStep::None;
  if (std::exchange(seen.current, step) != step) {
    robot.Note("is at tutorial step " + std::string(Vexo::EnumService::ToName(step)));
    robot.NoteProgress();
    if (!FTUE::DurationExtensions::IsComplete(FTUEStep::FTUEEndFTUE) && robot.Chance(0.2f))
      robot.NoteDelicateMoment();
  }
  const auto flow = tutorials->MainFlow();
  const auto furthest = std::find_if(flow.rbegin(), flow.rend(), [&](const Vexo::FTUE::FlowElement* element) {
    return element->SaveOnCompletingThisStep() && tutorials->Progress().HasFTUEStepBeenSaved(element->Step());
  });
  if (furthest != flow.rend()) seen.savedInThisFrame = (*furthest)->Step();

  const auto& fired = Backend::UserService::Instance().FiredDataCortexFTUEEvents;
  if (std::exchange(seen.milestones, fired.size()) != fired.size() &&
      std::set(fired.begin(), fired.end()).size() != fired.size())
    robot.Fail("a milestone of the tutorials was reported twice");
}

const Check tutorialStepsCheck("tutorial steps", LookAtTutorials);
const Goal tutorialGoal("tutorial", /*takesNumber=*/false, [](Robot&, int) {
  return ServiceLocator::GetFTUEService() && FTUE::DurationExtensions::IsComplete(FTUEStep::FTUEEndFTUE);
});
}  // namespace

}  // namespace QIV::Debug
