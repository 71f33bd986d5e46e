#include "game/player/i_tutorial_progress.h"

#include <algorithm>

namespace QIV::Backend {

void StoredTutorialProgress::LoadFTUESaveData(const Vexo::FTUE::FTUEStepSaveData& data, int,
                                              bool acceptReloadWithLessProgress) {
  if (acceptReloadWithLessProgress) stored = {};
  if (!data.steps.empty()) stored.currentlyActiveFTUEFlowStep = data.currentlyActiveFTUEFlowStep;
  for (std::size_t i = 0; i < std::min(data.steps.size(), data.stepFinishedStates.size()); ++i) {
    const auto position =
        static_cast<std::size_t>(std::ranges::find(stored.steps, data.steps[i]) - stored.steps.begin());
    if (position == stored.steps.size()) {
      stored.steps.push_back(data.steps[i]);
      stored.stepFinishedStates.push_back(0);
    }
    stored.stepFinishedStates[position] =
        std::max(stored.stepFinishedStates[position], data.stepFinishedStates[i]);
  }
}

}  // namespace QIV::Backend
