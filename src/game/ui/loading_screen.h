// The loading screen, which covers the game while it changes, and the spinner that is shown while the game
// waits for a service.
//
//   LoadingScreen::Show([this] { StartLevel(); });         disappears by itself
//   LoadingScreen::Show([this] { LoadIsland(); }, -1);     stays until LoadingScreen::Hide(1) is called
#pragma once
#include <functional>

#include "engine/animate/animator.h"
#include "game/core/listeners/event_list.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

/// One object in the first scene shows loading screen and spinner, and is never destroyed. Callers use the
/// static functions.
class LoadingScreen : public SceneBehaviour {
 public:
  /// The loading screen is hidden (Idle), appears (Show), or disappears (Hide). It covers the game while
  /// callbacks have yet to run (CallbackExecution), and after that (Waiting).
  enum class States { Idle = 0, Show = 10, Waiting = 30, Hide = 40, CallbackExecution = 50 };
  using Action = std::function<void()>;
  static void Describe(Engine::Description<LoadingScreen>& d);

  /// Covers the game, runs the callback, and uncovers the game after the given number of frames. With -1, the
  /// game stays covered until Hide is called. If several callers' callbacks run together, the first caller's
  /// number applies.
  static void Show(Action callback, int waitAfterCallbackExecution = 1);
  /// Covers the game until Hide is called.
  static void Show();
  /// Uncovers the game after the given number of frames. If callbacks are still pending, they run first.
  static void Hide(int waitAfterCallbackExecution);
  /// Uncovers the game immediately, if it is covered and no callback is pending.
  static void Hide();

  /// Called when the loading screen covers the game. Then all listeners are removed.
  static EventList<>& OnShown();
  static States State();
  static bool IsActive() { return State() != States::Idle; }

  /// Shows the spinner until all copies of the returned token are destroyed, or until `timeout` seconds have
  /// passed. Only in the second case calls `onTimeout`. With `coversGame`, also hides the game meanwhile. To
  /// show the loading screen after that, call Show, and keep the token until Show's callback runs. Otherwise,
  /// the game would appear for a moment.
  [[nodiscard]] static SpinnerToken HoldSpinner(float timeout = 20, Action onTimeout = {},
                                                bool coversGame = false);
  /// False after the time-out, and for an empty token.
  static bool IsSpinnerHeld(const SpinnerToken& wait);
  /// Shows the spinner for callers that keep no token. A second call replaces the first.
  static void ShowSpinner(Action onTimeout = {}, float timeout = 20);
  static void HideSpinner();
  static bool IsSpinnerActive();
  static bool IsLoadingScreenOrSpinnerActive() { return IsActive() || IsSpinnerActive(); }

  void Created() override;
  void Update() override;

 private:
  /// Tells `core/`, which can't include this header, what the loading screen shows.
  struct Status : Engine::Tracked, ILoadingScreen {
    bool IsActive() const override { return LoadingScreen::IsActive(); }
    bool IsSpinnerActive() const override { return LoadingScreen::IsSpinnerActive(); }
  };
  void RunCallbacks();
  void CallTimeouts();
  void OnShowDone();
  void OnHideDone();
  void OnSpinnerFaded(bool isShown);

  Engine::Ref<Engine::SceneObject> spinner, cover;
  Engine::Ref<Engine::Animator> animator;
  Status status;
};

}  // namespace Vexo
