// The state of every step of the tutorials.
#pragma once
#include <memory>
#include <span>

#include "game/collections/dictionary.h"
#include "game/core/ids/ftue_step.h"
#include "game/core/listeners/event_list.h"

namespace Vexo::FTUE {

using QIV::FTUE::FTUEStep;

/// Only Saved outlives a load: a step that was interrupted begins again at the next start.
class Progress {
  struct Listeners {
    EventList<FTUEStep> started{20}, completed{20};
  };
  std::shared_ptr<Listeners> listeners = std::make_shared<Listeners>();

 public:
  enum class FTUEStepProgressState : std::int32_t { NotStarted = 0, Started = 1, Completed = 2, Saved = 3 };
  using FTUEStepDictionary = GCFree::Dictionary<FTUEStep, FTUEStepProgressState>;

  struct Factory {
    /// Every step: Saved when `defaultState` is set, else NotStarted; the listed ones the other way round.
    static FTUEStepDictionary CreateFTUEStepDictionary(bool defaultState,
                                                       std::span<const FTUEStep> exeptions);
    static Progress CreateProgress(bool defaultState, std::span<const FTUEStep> exeptions) {
      return Progress(CreateFTUEStepDictionary(defaultState, exeptions));
    }
  };

  Progress() { LoadProgress({}); }
  explicit Progress(const FTUEStepDictionary& states) { LoadProgress(states); }
  /// Has the same listeners, also those that come later to one of the two, and states of its own.
  Progress(const Progress& other) : listeners(other.listeners), ftueSteps(other.ftueSteps) {}

  EventList<FTUEStep>& OnFTUEStepStarted = listeners->started;
  EventList<FTUEStep>& OnFTUEStepCompleted = listeners->completed;  // only when it was not complete before
  /// An animated panel shows, or has closed a moment ago. The launcher ignores taps meanwhile.
  bool IsAnimatedStepInProgress = false;

  /// Steps that it lacks are NotStarted. Listeners stay, and none is called.
  void LoadProgress(const FTUEStepDictionary& states);
  /// Every declared step in ascending order, None last.
  const FTUEStepDictionary& GetFinishedTutorialSteps() const { return ftueSteps; }

  bool HasFTUEStepStarted(FTUEStep step) const { return StateOf(step) > FTUEStepProgressState::NotStarted; }
  bool FTUEStepInProgress(FTUEStep step) const { return StateOf(step) == FTUEStepProgressState::Started; }
  bool HasFTUEStepCompleted(FTUEStep step, bool alsoAcceptSavedAsCompleted = true) const;
  bool HasFTUEStepBeenSaved(FTUEStep step) const { return StateOf(step) == FTUEStepProgressState::Saved; }

  /// Without `force` only a NotStarted step starts.
  void TriggerFTUEStep(FTUEStep step, bool force = false);
  /// A Saved step goes back to Completed.
  void SetFTUEStepAsCompleted(FTUEStep step);
  void SetFTUEStepAsSaved(FTUEStep step);
  void ResetFTUEStep(FTUEStep step) { ftueSteps.Set(step, FTUEStepProgressState::NotStarted); }

 private:
  FTUEStepProgressState StateOf(FTUEStep step) const;

  FTUEStepDictionary ftueSteps;
};

}  // namespace Vexo::FTUE
