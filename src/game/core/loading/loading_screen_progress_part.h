// One step of loading the game. The loading screen shows its progress.
#pragma once
#include "game/core/scene_behaviour.h"

namespace Vexo {

/// Derived classes do the work and report its progress. The loading screen starts its parts one after
/// another. If a part fails, the player can try again.
class LoadingScreenProgressPart : public SceneBehaviour {
 public:
  enum class ProgressStates { Idle = 0, Progressing = 10, Done = 20, Error = 30 };
  static void Describe(Engine::Description<LoadingScreenProgressPart>& d) { d.Base<SceneBehaviour>(); }

  virtual void StartProgression() = 0;
  void RestartProgression() {
    progress = 0;
    progressState = ProgressStates::Progressing;
    ProgressionRestarted();
  }

  /// 0 to 1.
  float Progress() const { return progress; }
  void SetProgress(float value) { progress = value; }
  ProgressStates ProgressState() const { return progressState; }
  void SetProgressState(ProgressStates value) { progressState = value; }
  /// The text that the player sees if loading fails.
  const std::string& ProgressErrorText() const { return progressErrorText; }
  void SetProgressErrorText(std::string_view value) { progressErrorText = value; }

 protected:
  /// Called to try again after an error.
  virtual void ProgressionRestarted() = 0;

 private:
  float progress = 0;
  ProgressStates progressState = ProgressStates::Idle;
  std::string progressErrorText;
};

}  // namespace Vexo
