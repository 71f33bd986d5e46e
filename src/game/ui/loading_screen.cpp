#include "game/ui/loading_screen.h"

#include "engine/scene/world.h"
#include "engine/ui/ui_events.h"
#include "game/core/service_locator.h"
#include "game/core/time/duration.h"
#include "game/ui/animation/ui_animation_helper.h"

namespace Vexo {

ENGINE_REGISTER(LoadingScreen);

namespace {
/// What a SpinnerToken points to: the spinner is visible until this is destroyed, or until its time-out.
struct SpinnerWait {
  Duration timeout;
  LoadingScreen::Action onTimeout;
  bool coversGame = false;
};

/// The state of the loading screen and its spinner. The static functions of LoadingScreen use it.
struct SharedState {
  LoadingScreen::States state = LoadingScreen::States::Idle;
  std::vector<LoadingScreen::Action> callbacks;
  int framesUntilHide = -1;  // -1: stays closed until Hide is called
  EventList<> onShown{2};
  Engine::Ref<Engine::Animator> animator;

  Engine::Ref<Engine::SceneObject> spinner, cover;
  std::vector<std::weak_ptr<SpinnerWait>> spinnerWaits;
  SpinnerToken tokenOfShowSpinner;
  bool spinnerIsShown = false;

  bool IsFullyShown() const {
    return state == LoadingScreen::States::CallbackExecution || state == LoadingScreen::States::Waiting;
  }
  bool AwaitsCallbacks() const {
    return !callbacks.empty() || state == LoadingScreen::States::CallbackExecution;
  }
  /// Starts the animation in which the screen appears, unless it is already running. At its end, OnShowDone
  /// is called.
  void BeginToAppear() {
    if (state == LoadingScreen::States::Show) return;
    state = LoadingScreen::States::Show;
    if (animator) animator->SetTrigger("Show");
  }

  bool HasSpinnerWait() const { return HasSpinnerWait(/*onlyThatCoversGame=*/false); }
  bool HasSpinnerWait(bool onlyThatCoversGame) const {
    return std::ranges::any_of(spinnerWaits, [&](const auto& weakWait) {
      const auto wait = weakWait.lock();
      return wait && !wait->timeout.Ended() && (wait->coversGame || !onlyThatCoversGame);
    });
  }
  void UpdateSpinner() {
    if (cover) cover->SetActive(HasSpinnerWait(/*onlyThatCoversGame=*/true));
    if (!spinner || spinnerIsShown == HasSpinnerWait()) return;
    spinnerIsShown = !spinnerIsShown;
    auto* fade = spinner->Get<UIAnimationHelper>();
    if (spinnerIsShown || !fade) spinner->SetActive(spinnerIsShown);  // else OnSpinnerFaded disables it
    if (fade) fade->SetAnimationParameterValue(spinnerIsShown);
    if (auto* hitTest = spinner->Get<Engine::HitTest>()) hitTest->SetEnabled(spinnerIsShown);
  }
};
SharedState& Shared() { return Engine::State::Get<SharedState>(); }
}  // namespace

void LoadingScreen::Describe(Engine::Description<LoadingScreen>& d) {
  d.Base<SceneBehaviour>()
      .Fields<&LoadingScreen::spinner, &LoadingScreen::cover>()
      .FieldsFromSameObject<&LoadingScreen::animator>()
      .Operations<&LoadingScreen::OnShowDone, &LoadingScreen::OnHideDone>();
}

// The static functions find the screen's objects in Shared().
void LoadingScreen::Created() {
  Engine::World::Current().KeepForever(Object());
  SharedState& shared = Shared();
  shared.state = States::Idle;
  shared.spinnerIsShown = false;
  shared.spinner = spinner;
  shared.cover = cover;
  shared.animator = animator;
  if (auto* fade = spinner ? spinner->Get<UIAnimationHelper>() : nullptr)
    fade->AnimationEnded.RegisterListener(Engine::Listen<&LoadingScreen::OnSpinnerFaded>(this));
  ServiceLocator::SetLoadingScreen(&status);  // lets other code ask whether the screen covers the game
}

// ---- the loading screen

LoadingScreen::States LoadingScreen::State() { return Shared().state; }
EventList<>& LoadingScreen::OnShown() { return Shared().onShown; }

void LoadingScreen::Show(Action callback, int waitAfterCallbackExecution) {
  SharedState& shared = Shared();
  if (!callback && shared.IsFullyShown()) return;  // there is nothing to do
  // If another caller's callback is still to run, that caller has decided when the screen disappears.
  if (!shared.AwaitsCallbacks()) shared.framesUntilHide = waitAfterCallbackExecution;
  if (callback) shared.callbacks.push_back(std::move(callback));
  if (shared.IsFullyShown())
    shared.state = States::CallbackExecution;  // the next update runs the callback
  else
    shared.BeginToAppear();
}

void LoadingScreen::Show() {
  if (State() == States::Idle || State() == States::Hide) Show({}, -1);
}

void LoadingScreen::Hide(int waitAfterCallbackExecution) {
  if (State() != States::Idle && State() != States::Hide)
    Shared().framesUntilHide = waitAfterCallbackExecution;
}

void LoadingScreen::Hide() {
  SharedState& shared = Shared();
  if (shared.state != States::Waiting) return;
  shared.state = States::Hide;
  shared.framesUntilHide = -1;
  if (shared.animator) shared.animator->SetTrigger("Hide");
}

void LoadingScreen::OnShowDone() {
  if (State() == States::Show) Shared().state = States::CallbackExecution;
}

void LoadingScreen::OnHideDone() {
  if (State() == States::Hide) Shared().state = States::Idle;
}

// Called when the loading screen covers the game.
void LoadingScreen::RunCallbacks() {
  SharedState& shared = Shared();
  shared.onShown.CallListeners();
  shared.onShown.Clear();
  shared.state = States::Waiting;
  for (const Action& callback : std::exchange(shared.callbacks, {})) {
    try {
      callback();
    } catch (...) {
      Engine::Log::Exception(this);
      // The callback may have failed before it called Hide, so the screen must disappear by itself. With -1,
      // it would stay.
      shared.framesUntilHide = std::max(shared.framesUntilHide, 0);
    }
  }
}

void LoadingScreen::Update() {
  SharedState& shared = Shared();
  if (shared.state == States::CallbackExecution)
    RunCallbacks();
  else if (shared.state == States::Waiting && shared.framesUntilHide == 0)
    Hide();
  else if (shared.state == States::Waiting && shared.framesUntilHide > 0)
    --shared.framesUntilHide;  // but -1 stays, and waits for a call of Hide
  CallTimeouts();
  shared.UpdateSpinner();
}

// Calls onTimeout for each wait whose time has run out.
void LoadingScreen::CallTimeouts() {
  auto& spinnerWaits = Shared().spinnerWaits;
  std::erase_if(spinnerWaits, [](const auto& wait) { return wait.expired(); });
  for (std::size_t i = 0; i < spinnerWaits.size(); ++i) {  // by index, as onTimeout may add a wait
    const auto wait = spinnerWaits[i].lock();
    if (!wait || !wait->timeout.JustEnded()) continue;
    const Action onTimeout = std::exchange(wait->onTimeout, {});
    if (onTimeout) onTimeout();
  }
}

// ---- the spinner

SpinnerToken LoadingScreen::HoldSpinner(float timeout, Action onTimeout, bool coversGame) {
  SharedState& shared = Shared();
  const auto wait = std::make_shared<SpinnerWait>(
      SpinnerWait{Duration(timeout, /*startDirectly=*/true), std::move(onTimeout), coversGame});
  shared.spinnerWaits.push_back(wait);  // as a weak pointer, so only the tokens keep the wait alive
  shared.UpdateSpinner();
  return wait;
}

bool LoadingScreen::IsSpinnerHeld(const SpinnerToken& wait) {
  return wait && !static_cast<const SpinnerWait*>(wait.get())->timeout.Ended();
}

void LoadingScreen::ShowSpinner(Action onTimeout, float timeout) {
  Shared().tokenOfShowSpinner = HoldSpinner(timeout, std::move(onTimeout));
}

void LoadingScreen::HideSpinner() { Shared().tokenOfShowSpinner = {}; }

void LoadingScreen::OnSpinnerFaded(bool isShown) { spinner->SetActive(isShown); }

bool LoadingScreen::IsSpinnerActive() { return Shared().spinner && Shared().HasSpinnerWait(); }

}  // namespace Vexo
