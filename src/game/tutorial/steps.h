// How screens use the tutorials:
//
//   if (TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE)) …
//   TutorialSteps::SetAsCompletedIfInProgress(FTUEStep::StartLevel1Step6);
//   FireLevelEvent(LevelEvent::PreGameScreenOpened, user.CurrentLevel);
//
// In a game without tutorials, every step counts as complete. Functions that change steps do nothing.
#pragma once
#include "game/core/ids/arrow_id.h"
#include "game/core/ids/ftue_step.h"
#include "game/core/ids/level_event.h"

namespace QIV::FTUE {

using Vexo::FTUE::LevelEvent;

/// The state of the tutorial's steps.
class TutorialSteps {
 public:
  static bool IsInProgress(FTUEStep step);
  /// Whether the step is Completed or Saved.
  static bool IsComplete(FTUEStep step);
  /// Starts a step that has not started. `forceTrigger` has no effect.
  static void Trigger(FTUEStep step, bool forceTrigger = false);
  /// Like Trigger, but returns false if the step is already complete.
  static bool TryTrigger(FTUEStep step);
  static void SetAsCompleted(FTUEStep step);
  /// Returns false if the step was not in progress.
  static bool SetAsCompletedIfInProgress(FTUEStep step);
  /// Sets a Completed or Saved step back to NotStarted.
  static void Reset(FTUEStep step);
};
using DurationExtensions = TutorialSteps;  // an older name

/// `levelIndex` counts from 0.
void FireLevelEvent(LevelEvent eventType, int levelIndex);

}  // namespace QIV::FTUE
