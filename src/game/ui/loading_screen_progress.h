// The screen while the game starts: a progress bar, and after a failure, an error text and a retry button.
#pragma once
#include <functional>

#include "engine/animate/animator.h"
#include "engine/ui/text.h"
#include "engine/ui/value_controls.h"
#include "game/core/loading/loading_screen_progress_part.h"
#include "game/util/string_builder.h"

namespace Vexo {

struct LoadingScreenProgressPartSettings {
  static void Describe(Engine::Description<LoadingScreenProgressPartSettings>& d);
  float progressInfluence = 1;  // the part's share of the progress bar
  Engine::Ref<LoadingScreenProgressPart> loadingScreenProgressPart;
};

/// Covers the screen from the first frame on. The first scene contains the only object of this class. Other
/// code calls the static functions.
class LoadingScreenProgress : public SceneBehaviour {
 public:
  enum class States {
    Idle = 0,
    Show = 10,
    Progressing = 30,
    Hide = 40,
    CallbackExecution = 50,
    ErrorHandling = 60
  };
  using Parts = std::vector<LoadingScreenProgressPartSettings>;
  static void Describe(Engine::Description<LoadingScreenProgress>& d);

  /// Runs the parts one after another. Then calls `callback` while the screen still covers the game, and
  /// fades out the screen. Throws unless the parts' shares add up to 1.
  static void Show(std::function<void()> callback, const Parts& progress);
  static States State();
  static bool IsActive() { return State() != States::Idle; }

  /// Called by the retry button: restarts all parts that failed.
  void Retry();

  void Created() override;
  void Update() override;

 private:
  void RunParts();
  void ShowProgress(float fraction);
  void ShowError(const LoadingScreenProgressPart& failedPart);
  void HideError();
  static bool HasFailedPart();
  void Finish();
  void OnShowDone();
  void OnHideDone();

  Engine::Ref<Engine::Slider> progressBar;
  Engine::Ref<Engine::Text> progressAmount, statusText;
  Engine::Ref<Engine::SceneObject> statusTextContainer, retryButton;
  Engine::Ref<Engine::Animator> animator;
  GCFree::Strings::StringBuilder percentageStringBuilder{6};
};

}  // namespace Vexo
