// Saves the progress of the tutorials to the player's record, and loads it from there.
#include "game/tutorial/ftue_service.h"

namespace Vexo::FTUE {

FTUEStepSaveData FTUEService::CreateFTUESaveData() const {
  FTUEStepSaveData data{.currentlyActiveFTUEFlowStep =
                            static_cast<std::int32_t>(CurrentlyActiveFTUEFlowStep())};
  for (const auto [step, state] : progress.GetFinishedTutorialSteps()) {
    data.steps.push_back(static_cast<std::int32_t>(step));
    data.stepFinishedStates.push_back(static_cast<std::int32_t>(state));
  }
  return data;
}

namespace {
/// The steps that the record marks as saved.
std::vector<FTUEStep> SavedSteps(const FTUEStepSaveData& data) {
  constexpr auto savedState = static_cast<std::int32_t>(Progress::FTUEStepProgressState::Saved);
  std::vector<FTUEStep> saved;
  for (std::size_t i = 0; i < std::min(data.steps.size(), data.stepFinishedStates.size()); ++i)
    if (data.stepFinishedStates[i] == savedState) saved.push_back(static_cast<FTUEStep>(data.steps[i]));
  return saved;
}
}  // namespace

void FTUEService::LoadFTUESaveData(const FTUEStepSaveData& data, int currentLevelIndex,
                                   bool acceptReloadWithLessProgress) {
  const State stateBefore = currentState;
  // The index of the running element, or of the next one to run.
  const int indexBefore = stateBefore == State::FlowCompleted ? ElementCount()
                          : runningElement                    ? currentFlowElement
                                                              : currentFlowElement + 1;
  if (stateBefore > State::UserDataLoaded) currentState = State::Reinitializing;
  if (acceptReloadWithLessProgress) CancelContextualSteps();
  currentFlowElement = -1;
  progress.LoadProgress(
      Progress::Factory::CreateFTUEStepDictionary(/*defaultState=*/false, SavedSteps(data)));

  // Also saves the steps of levels that the player has passed without doing these steps.
  bool allSavedSoFar = true;
  for (int i = 0; i < ElementCount(); ++i) {
    allSavedSoFar = allSavedSoFar && progress.HasFTUEStepBeenSaved(Element(i).Step());
    if (!allSavedSoFar && BelongsToPassedLevel(i, currentLevelIndex))
      SaveAllFlowSteps(i, /*forceSave=*/true, /*sendTracking=*/false);
    if (progress.HasFTUEStepCompleted(Element(i).Step())) currentFlowElement = i;
  }
  // The flow goes on after the last completed step. All steps before that one count as done.
  for (int i = 0; i <= currentFlowElement; ++i) progress.SetFTUEStepAsSaved(Element(i).Step());

  if (currentState == State::Reinitializing)
    ReinitializeOnProgressDataLoaded(indexBefore, stateBefore, acceptReloadWithLessProgress);
  else
    currentState = State::UserDataLoaded;
  OnProgressDataLoaded.CallListeners(this);
}

// Continues the flow after a load while it was running. The element at `indexBefore` was running or due.
// If it is still the next one, it goes on.
void FTUEService::ReinitializeOnProgressDataLoaded(int indexBefore, State stateBefore,
                                                   bool acceptReloadWithLessProgress) {
  int nextIndex = currentFlowElement + 1;
  if (!acceptReloadWithLessProgress)
    for (; nextIndex < indexBefore; ++nextIndex) progress.SetFTUEStepAsSaved(Element(nextIndex).Step());
  for (const FTUEStep step : currentAndNextContextuals) progress.TriggerFTUEStep(step);

  if (nextIndex == indexBefore && runningElement) {
    currentFlowElement = nextIndex;
    currentState = State::FlowElementActive;
    return progress.TriggerFTUEStep(runningElement->Step());
  }
  CancelRunningElement();
  currentFlowElement = nextIndex - 1;
  if (nextIndex == ElementCount()) {
    currentState = State::FlowCompleted;
    return;
  }
  // Loading can change which element runs next. The new one then counts as the first step of the session.
  if (nextIndex != indexBefore) FirstStepThisSession = true;
  currentState = stateBefore == State::Initialized ? State::Initialized : State::ActivatingNextFlowElement;
}

}  // namespace Vexo::FTUE
