#include "game/debug/journey/step_kills.h"

#include "engine/system/simulation.h"
#include "game/core/service_locator.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/ui_flow_element_component.h"

namespace QIV::Debug {

void StepKills::Step(Robot& robot) {
  constexpr float chanceOfFirstFrame = 0.5f, longestDelay = 2;  // the delay is in seconds
  const Vexo::FTUE::FTUEService* tutorials = ServiceLocator::GetFTUEService();
  if (!tutorials || tutorials->CurrentState() != Vexo::FTUE::FTUEService::State::FlowElementActive) return;
  const auto* showing = tutorials->ShowingComponent();
  const Moment now{static_cast<int>(showing ? showing->Step() : tutorials->CurrentlyActiveFTUEFlowStep()),
                   showing != nullptr};
  if (!doomed && killedAt.insert(now).second) {
    doomed = now;
    due =
        robot.Time() + (robot.Chance(chanceOfFirstFrame) ? 0 : double(robot.Random().Float(0, longestDelay)));
  }
  if (!doomed || (now == *doomed && robot.Time() < due)) return;
  doomed.reset();
  Engine::Simulation::Kill();
}

}  // namespace QIV::Debug
