/*
 * Lists the tutorial progress, in which steps and stepFinishedStates must keep equal lengths.
 */
#include "game/player/records/ftue_step_save_data.h"

namespace Vexo::FTUE {

void FTUEStepSaveData::Describe(Engine::Description<FTUEStepSaveData>& d) {
  using T = FTUEStepSaveData;
  d.Fields<&T::currentlyActiveFTUEFlowStep, &T::steps, &T::stepFinishedStates>();
}

}  // namespace Vexo::FTUE
