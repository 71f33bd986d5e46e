#include "game/player/i_tutorial_progress.h"

#include <algorithm>

namespace QIV::Backend {

/// Adds the steps in `data` to the stored ones. A step that both contain keeps the later of its two states.
void StoredTutorialProgress::LoadFTUESaveData(const Vexo::FTUE::FTUEStepSaveData& data,
                                              int /*currentLevelIndex*/, bool acceptReloadWithLessProgress) {
  if (acceptReloadWithLessProgress) stored = {};
  if (!data.steps.empty()) stored.currentlyActiveFTUEFlowStep = data.currentlyActiveFTUEFlowStep;
  for (std::size_t i = 0; i < std::min(data.steps.size(), data.stepFinishedStates.size()); ++i) {
    const auto storedIndex =
        static_cast<std::size_t>(std::ranges::find(stored.steps, data.steps[i]) - stored.steps.begin());
    if (storedIndex == stored.steps.size()) {
      stored.steps.push_back(data.steps[i]);
      stored.stepFinishedStates.push_back(0);
    }
    stored.stepFinishedStates[storedIndex] =
        std::max(stored.stepFinishedStates[storedIndex], data.stepFinishedStates[i]);
  }
}

}  // namespace QIV::Backend
