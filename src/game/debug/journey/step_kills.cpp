#include "game/debug/journey/step_kills.h"

#include "engine/system/simulation.h"
#include "game/core/service_locator.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/ui_flow_element_component.h"

namespace QIV::Debug {

/// Each tutorial step has two moments: before it is shown, and while it is shown. When a moment comes for the
/// first time, plans a kill within two seconds. If the moment ends earlier, kills the game then.
void StepKills::Update(Robot& robot) {
  constexpr float chanceOfNoDelay = 0.5f, maxDelay = 2;  // the delay is in seconds
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  if (!tutorials || tutorials->CurrentState() != Vexo::FTUE::FTUEService::State::FlowElementActive) return;
  const auto* showing = tutorials->ShowingComponent();
  const auto step = showing ? showing->Step() : tutorials->CurrentlyActiveFTUEFlowStep();
  const Moment now{.step = static_cast<int>(step), .isShown = showing != nullptr};
  if (!plannedMoment && killedAt.insert(now).second) {
    plannedMoment = now;
    const double delay = robot.Chance(chanceOfNoDelay) ? 0 : double(robot.Random().Float(0, maxDelay));
    plannedTime = robot.PlayTime() + delay;
  }
  if (!plannedMoment) return;
  const bool isTooEarly = robot.PlayTime() < plannedTime;
  if (now == *plannedMoment && isTooEarly) return;
  plannedMoment.reset();
  Engine::Simulation::Kill();
}

}  // namespace QIV::Debug
