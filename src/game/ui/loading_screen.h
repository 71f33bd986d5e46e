// The loading screen (a curtain) behind which the game changes, and the spinner for waits on outside
// services.
//
//   LoadingScreen::Show([this] { StartLevel(); });         opens again by itself
//   LoadingScreen::Show([this] { LoadIsland(); }, -1);     … not before LoadingScreen::Hide(1)
#pragma once
#include <functional>

#include "engine/animate/animator.h"
#include "game/core/listeners/event_list.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

/// One object in the first scene shows it and stays for good; callers use the static functions.
class LoadingScreen : public SceneBehaviour {
 public:
  enum class States { Idle = 0, Show = 10, Waiting = 30, Hide = 40, CallbackExecution = 50 };
  using Action = std::function<void()>;
  static void Describe(Engine::Description<LoadingScreen>& d);

  /// Closes the curtain, calls back behind it, and opens it so many frames later; -1: when Hide is called.
  /// While it is closing anyway, the callback comes after those that wait already, and their frames count.
  static void Show(Action callback, int waitAfterCallbackExecution = 1);
  /// Closes it until Hide is called.
  static void Show();
  /// Opens it after so many frames, counted from when all callbacks have run.
  static void Hide(int waitAfterCallbackExecution);
  /// At once, if it is closed and no callback waits.
  static void Hide();

  /// Called once, when the curtain is closed, and then forgotten.
  static EventList<>& OnShown();
  static States State();
  static bool IsActive() { return State() != States::Idle; }

  /// Spins as long as a copy of the token lives, such as one in the callbacks of a request; after the
  /// time-out the wait ends by itself and calls back. With `coversGame` it hides a game that is not fit to be
  /// seen: drop that token in the callback of the curtain that follows, or the game flashes up between them.
  [[nodiscard]] static SpinnerToken Wait(float timeout = 20, Action onTimeout = {}, bool coversGame = false);
  /// Not after its time-out, nor without one.
  static bool IsWaiting(const SpinnerToken& wait);
  /// One wait for all callers that hold no token: a second call replaces the first.
  static void ShowSpinner(Action onTimeout = {}, float timeout = 20);
  static void HideSpinner();
  static bool IsSpinnerActive();
  static bool IsLoadingScreenOrSpinnerActive() { return IsActive() || IsSpinnerActive(); }

  void Created() override;
  void Update() override;

 private:
  /// For the core, which stands below the screens.
  struct View : Engine::Tracked, ILoadingScreen {
    bool IsActive() const override { return LoadingScreen::IsActive(); }
    bool IsSpinnerActive() const override { return LoadingScreen::IsSpinnerActive(); }
  };
  void RunCallbacks();
  void OnShowDone();
  void OnHideDone();
  void OnSpinnerFaded(bool spins);

  Engine::Ref<Engine::SceneObject> spinner, cover;
  Engine::Ref<Engine::Animator> animator;
  View view;
};

}  // namespace Vexo
