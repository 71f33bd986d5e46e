/*
 * Keeps one state for each tutorial step, and tells listeners when a step starts or becomes
 * complete. The states are ordered from NotStarted up to Saved, and a step counts as started in
 * any state above NotStarted. Loading rebuilds the whole table without calling listeners.
 */
#include "game/tutorial/progress.h"

#include <algorithm>

namespace Vexo::FTUE {

Progress::FTUEStepDictionary Progress::Factory::CreateFTUEStepDictionary(
    bool defaultState, std::span<const FTUEStep> exeptions) {
  const auto steps = Engine::NamesOf<FTUEStep>::Values();
  FTUEStepDictionary states(static_cast<int>(steps.size()));
  for (const FTUEStep step : steps) {
    // With defaultState true, a listed step gives true != true and becomes NotStarted, while an
    // unlisted one gives false != true and becomes Saved.
    const bool isException = std::ranges::find(exeptions, step) != exeptions.end();
    states.Add(
        step, isException != defaultState ? FTUEStepProgressState::Saved : FTUEStepProgressState::NotStarted);
  }
  return states;
}

void Progress::LoadProgress(const FTUEStepDictionary& states) {
  const auto steps = Engine::NamesOf<FTUEStep>::Values();
  ftueSteps.Clear();
  ftueSteps.EnsureCapacity(static_cast<int>(steps.size()));
  for (const FTUEStep step : steps)
    ftueSteps.Add(step, states.ContainsKey(step) ? states[step] : FTUEStepProgressState::NotStarted);
}

Progress::FTUEStepProgressState Progress::StateOf(FTUEStep step) const {
  FTUEStepProgressState state;
  ftueSteps.TryGetValue(step, state);
  return state;
}

bool Progress::HasFTUEStepCompleted(FTUEStep step, bool alsoAcceptSavedAsCompleted) const {
  return StateOf(step) == FTUEStepProgressState::Completed ||
         (alsoAcceptSavedAsCompleted && HasFTUEStepBeenSaved(step));
}

void Progress::TriggerFTUEStep(FTUEStep step, bool force) {
  if (HasFTUEStepStarted(step) && !force) return;
  ftueSteps.Set(step, FTUEStepProgressState::Started);
  OnFTUEStepStarted.CallListeners(step);
}

void Progress::SetFTUEStepAsCompleted(FTUEStep step) {
  // Must be read before the state changes. Saved counts as complete too, so going from Saved to
  // Completed calls no listener.
  const bool wasComplete = HasFTUEStepCompleted(step);
  ftueSteps.Set(step, FTUEStepProgressState::Completed);
  if (!wasComplete) OnFTUEStepCompleted.CallListeners(step);
}

void Progress::SetFTUEStepAsSaved(FTUEStep step) {
  // Goes through Completed first, so that listeners hear of a step that is saved directly.
  SetFTUEStepAsCompleted(step);
  ftueSteps.Set(step, FTUEStepProgressState::Saved);
}

}  // namespace Vexo::FTUE
