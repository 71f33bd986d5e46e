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
struct Curtain {
  LoadingScreen::States state = LoadingScreen::States::Idle;
  std::vector<LoadingScreen::Action> callbacks;
  int framesUntilHide = -1;  // -1: stays closed until Hide is called
  EventList<> onShown{2};
  Engine::Ref<Engine::Animator> animator;

  Engine::Ref<Engine::SceneObject> spinner, cover;
  std::vector<std::weak_ptr<SpinnerWait>> waits;
  SpinnerToken tokenOfShowSpinner;
  bool spinnerIsShown = false;

  bool IsClosed() const {
    return state == LoadingScreen::States::CallbackExecution || state == LoadingScreen::States::Waiting;
  }
  bool AwaitsCallbacks() const {
    return !callbacks.empty() || state == LoadingScreen::States::CallbackExecution;
  }
  /// Starts the closing animation, unless it is already running. At its end, OnShowDone is called.
  void BeginToClose() {
    if (state == LoadingScreen::States::Show) return;
    state = LoadingScreen::States::Show;
    if (animator) animator->SetTrigger("Show");
  }

  bool HasWait() const { return HasWait(/*onlyThatCoversGame=*/false); }
  bool HasWait(bool onlyThatCoversGame) const {
    return std::ranges::any_of(waits, [&](const auto& weakWait) {
      const auto wait = weakWait.lock();
      return wait && !wait->timeout.Ended() && (wait->coversGame || !onlyThatCoversGame);
    });
  }
  void UpdateSpinner() {
    if (cover) cover->SetActive(HasWait(/*onlyThatCoversGame=*/true));
    if (!spinner || spinnerIsShown == HasWait()) return;
    spinnerIsShown = !spinnerIsShown;
    auto* fade = spinner->Get<UIAnimationHelper>();
    if (spinnerIsShown || !fade) spinner->SetActive(spinnerIsShown);  // else OnSpinnerFaded disables it
    if (fade) fade->SetAnimationParameterValue(spinnerIsShown);
    if (auto* hitTest = spinner->Get<Engine::HitTest>()) hitTest->SetEnabled(spinnerIsShown);
  }
};
Curtain& CurtainState() { return Engine::State::Get<Curtain>(); }
}  // namespace

void LoadingScreen::Describe(Engine::Description<LoadingScreen>& d) {
  d.Base<SceneBehaviour>()
      .Fields<&LoadingScreen::spinner, &LoadingScreen::cover>()
      .FieldsFromSameObject<&LoadingScreen::animator>()
      .Operations<&LoadingScreen::OnShowDone, &LoadingScreen::OnHideDone>();
}

// The static functions find the screen's objects in CurtainState().
void LoadingScreen::Created() {
  Engine::World::Current().KeepForever(Object());
  Curtain& curtain = CurtainState();
  curtain.state = States::Idle;
  curtain.spinnerIsShown = false;
  curtain.spinner = spinner;
  curtain.cover = cover;
  curtain.animator = animator;
  if (auto* fade = spinner ? spinner->Get<UIAnimationHelper>() : nullptr)
    fade->AnimationEnded.RegisterListener(Engine::Listen<&LoadingScreen::OnSpinnerFaded>(this));
  ServiceLocator::SetLoadingScreen(&queries);  // lets other code ask whether the curtain is closed
}

// ---- the curtain

LoadingScreen::States LoadingScreen::State() { return CurtainState().state; }
EventList<>& LoadingScreen::OnShown() { return CurtainState().onShown; }

void LoadingScreen::Show(Action callback, int waitAfterCallbackExecution) {
  Curtain& curtain = CurtainState();
  if (!callback && curtain.IsClosed()) return;  // there is nothing to run or to close
  // If another caller's callback is still to run, that caller has decided when the curtain opens.
  if (!curtain.AwaitsCallbacks()) curtain.framesUntilHide = waitAfterCallbackExecution;
  if (callback) curtain.callbacks.push_back(std::move(callback));
  if (curtain.IsClosed())
    curtain.state = States::CallbackExecution;  // the next update runs the callback
  else
    curtain.BeginToClose();
}

void LoadingScreen::Show() {
  if (State() == States::Idle || State() == States::Hide) Show({}, -1);
}

void LoadingScreen::Hide(int waitAfterCallbackExecution) {
  if (State() != States::Idle && State() != States::Hide)
    CurtainState().framesUntilHide = waitAfterCallbackExecution;
}

void LoadingScreen::Hide() {
  Curtain& curtain = CurtainState();
  if (curtain.state != States::Waiting) return;
  curtain.state = States::Hide;
  curtain.framesUntilHide = -1;
  if (curtain.animator) curtain.animator->SetTrigger("Hide");
}

void LoadingScreen::OnShowDone() {
  if (State() == States::Show) CurtainState().state = States::CallbackExecution;
}

void LoadingScreen::OnHideDone() {
  if (State() == States::Hide) CurtainState().state = States::Idle;
}

// Called when the curtain (the loading screen's picture) covers the game.
void LoadingScreen::RunCallbacks() {
  Curtain& curtain = CurtainState();
  curtain.onShown.CallListeners();
  curtain.onShown.Clear();
  curtain.state = States::Waiting;
  for (const Action& callback : std::exchange(curtain.callbacks, {})) {
    try {
      callback();
    } catch (...) {
      Engine::Log::Exception(this);
      // The callback may have failed before it called Hide, so the curtain must open by itself. With -1, it
      // would stay closed.
      curtain.framesUntilHide = std::max(curtain.framesUntilHide, 0);
    }
  }
}

void LoadingScreen::Update() {
  Curtain& curtain = CurtainState();
  if (curtain.state == States::CallbackExecution)
    RunCallbacks();
  else if (curtain.state == States::Waiting && curtain.framesUntilHide == 0)
    Hide();
  else if (curtain.state == States::Waiting && curtain.framesUntilHide > 0)
    --curtain.framesUntilHide;  // but -1 stays, and waits for a call of Hide
  CallTimeouts();
  curtain.UpdateSpinner();
}

// Calls onTimeout for each wait whose time has run out.
void LoadingScreen::CallTimeouts() {
  auto& waits = CurtainState().waits;
  std::erase_if(waits, [](const auto& wait) { return wait.expired(); });
  for (std::size_t i = 0; i < waits.size(); ++i) {  // by index, as onTimeout may add a wait
    const auto wait = waits[i].lock();
    if (!wait || !wait->timeout.JustEnded()) continue;
    const Action onTimeout = std::exchange(wait->onTimeout, {});
    if (onTimeout) onTimeout();
  }
}

// ---- the spinner

SpinnerToken LoadingScreen::HoldSpinner(float timeout, Action onTimeout, bool coversGame) {
  Curtain& curtain = CurtainState();
  const auto wait = std::make_shared<SpinnerWait>(
      SpinnerWait{Duration(timeout, /*startDirectly=*/true), std::move(onTimeout), coversGame});
  curtain.waits.push_back(wait);  // as a weak pointer, so only the tokens keep the wait alive
  curtain.UpdateSpinner();
  return wait;
}

bool LoadingScreen::IsSpinnerHeld(const SpinnerToken& wait) {
  return wait && !static_cast<const SpinnerWait*>(wait.get())->timeout.Ended();
}

void LoadingScreen::ShowSpinner(Action onTimeout, float timeout) {
  CurtainState().tokenOfShowSpinner = HoldSpinner(timeout, std::move(onTimeout));
}

void LoadingScreen::HideSpinner() { CurtainState().tokenOfShowSpinner = {}; }

void LoadingScreen::OnSpinnerFaded(bool isShown) { spinner->SetActive(isShown); }

bool LoadingScreen::IsSpinnerActive() { return CurtainState().spinner && CurtainState().HasWait(); }

}  // namespace Vexo
