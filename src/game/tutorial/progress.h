// The state of every step of the tutorials.
#pragma once
#include <memory>
#include <span>

#include "game/collections/dictionary.h"
#include "game/core/ids/ftue_step.h"
#include "game/core/listeners/event_list.h"

namespace Vexo::FTUE {

using QIV::FTUE::FTUEStep;

/// The player's record contains the states of all steps, but only the state Saved is loaded. So a step that
/// was interrupted begins again after a restart.
class Progress {
  struct Listeners {
    EventList<FTUEStep> started{20}, completed{20};
  };
  std::shared_ptr<Listeners> listeners = std::make_shared<Listeners>();

 public:
  enum class FTUEStepProgressState : std::int32_t { NotStarted = 0, Started = 1, Completed = 2, Saved = 3 };
  using FTUEStepDictionary = GCFree::Dictionary<FTUEStep, FTUEStepProgressState>;

  struct Factory {
    /// Sets all steps to Saved if `defaultState` is true, otherwise to NotStarted. The steps in `exeptions`
    /// get the opposite state.
    static FTUEStepDictionary CreateFTUEStepDictionary(bool defaultState,
                                                       std::span<const FTUEStep> exeptions);
    static Progress CreateProgress(bool defaultState, std::span<const FTUEStep> exeptions) {
      return Progress(CreateFTUEStepDictionary(defaultState, exeptions));
    }
  };

  Progress() { LoadProgress({}); }
  explicit Progress(const FTUEStepDictionary& states) { LoadProgress(states); }
  /// The copy has its own states, but shares the lists of listeners.
  Progress(const Progress& other) : listeners(other.listeners), ftueSteps(other.ftueSteps) {}

  EventList<FTUEStep>& OnFTUEStepStarted = listeners->started;
  EventList<FTUEStep>& OnFTUEStepCompleted = listeners->completed;  // only when it was not complete before
  /// Whether an animated panel is open or has just closed. Meanwhile, the launcher ignores taps.
  bool IsAnimatedStepInProgress = false;

  /// Replaces all states. Steps that `states` lacks become NotStarted. No listener is called.
  void LoadProgress(const FTUEStepDictionary& states);
  /// Despite its name, returns the states of all steps, not only of finished ones.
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
