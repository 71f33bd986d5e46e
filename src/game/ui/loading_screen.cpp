#include "game/ui/loading_screen.h"

#include "engine/scene/world.h"
#include "game/core/service_locator.h"
#include "game/core/time/duration.h"

namespace Vexo {

ENGINE_REGISTER(LoadingScreen);

namespace {
struct Curtain {
  LoadingScreen::States state = LoadingScreen::States::Idle;
  std::vector<LoadingScreen::Action> callbacks;
  int waitForFrames = -1;
  EventList<> onShown{2};
  Engine::Ref<Engine::Animator> animator;

  Engine::Ref<Engine::SceneObject> spinner, cover;
  Duration spinnerTimeout{10};
  LoadingScreen::Action onTimeout;
  bool spinnerIsHeld = false;
};
Curtain& CurtainState() { return Engine::State::Part<Curtain>(); }
}  // namespace

void LoadingScreen::Describe(Engine::Description<LoadingScreen>& d) {
  d.Base<SceneBehaviour>()
      .Fields<&LoadingScreen::spinner, &LoadingScreen::cover>()
      .Own<&LoadingScreen::animator>()
      .Operations<&LoadingScreen::OnShowDone, &LoadingScreen::OnHideDone>();
}

void LoadingScreen::Created() {
  Engine::World::Current().KeepForever(Object());
  CurtainState().state = States::Idle;
  CurtainState().spinner = spinner;
  CurtainState().cover = cover;
  CurtainState().animator = animator;
  ServiceLocator::SetLoadingScreen(&view);
}

// The curtain.

LoadingScreen::States LoadingScreen::State() { return CurtainState().state; }
EventList<>& LoadingScreen::OnShown() { return CurtainState().onShown; }

void LoadingScreen::Show(Action callback, int waitAfterCallbackExecution) {
  Curtain& now = CurtainState();
  const bool first = now.callbacks.empty() && now.state != States::CallbackExecution;
  const bool closed = now.state == States::CallbackExecution || now.state == States::Waiting;
  if (closed && !callback) return;
  if (first) now.waitForFrames = waitAfterCallbackExecution;
  if (callback) now.callbacks.push_back(std::move(callback));
  if (now.state == States::Waiting) now.state = States::CallbackExecution;
  if (now.state != States::Idle && now.state != States::Hide) return;
  now.state = States::Show;
  if (now.animator) now.animator->Fire("Show");
}

void LoadingScreen::Show() {
  if (State() == States::Idle || State() == States::Hide) Show({}, -1);
}

void LoadingScreen::Hide(int waitAfterCallbackExecution) {
  if (State() != States::Idle && State() != States::Hide)
    CurtainState().waitForFrames = waitAfterCallbackExecution;
}

void LoadingScreen::Hide() {
  Curtain& now = CurtainState();
  if (now.state != States::Waiting) return;
  now.state = States::Hide;
  now.waitForFrames = -1;
  if (now.animator) now.animator->Fire("Hide");
}

void LoadingScreen::OnShowDone() {
  if (State() == States::Show) CurtainState().state = States::CallbackExecution;
}

void LoadingScreen::OnHideDone() {
  if (State() == States::Hide) CurtainState().state = States::Idle;
}

void LoadingScreen::RunCallbacks() {
  Curtain& now = CurtainState();
  now.onShown.CallListeners();
  now.onShown.Clear();
  now.state = States::Waiting;
  for (const Action& callback : std::exchange(now.callbacks, {})) {
    try {
      callback();
    } catch (...) {
      Engine::Log::Exception(this);
      now.waitForFrames = std::max(now.waitForFrames, 0);  // the call that should open it may never come
    }
  }
}

void LoadingScreen::Update() {
  Curtain& now = CurtainState();
  if (now.state == States::CallbackExecution)
    RunCallbacks();
  else if (now.state == States::Waiting && now.waitForFrames >= 0 && now.waitForFrames-- == 0)
    Hide();

  if (now.spinnerTimeout.JustEnded()) {
    const Action onTimeout = std::move(now.onTimeout);
    ReleaseSpinner();  // first, since the action may start to wait anew
    if (onTimeout) onTimeout();
  }
}

// The spinner.

void LoadingScreen::ShowSpinner(Action onTimeout, float timeout) {
  Curtain& now = CurtainState();
  if (now.spinnerIsHeld) return;
  now.onTimeout = std::move(onTimeout);
  now.spinnerTimeout.SetDurationLength(timeout);
  now.spinnerTimeout.Start();
  if (now.spinner) now.spinner->SetActive(true);
}

void LoadingScreen::HideSpinner() {
  Curtain& now = CurtainState();
  if (now.spinnerIsHeld) return;
  now.onTimeout = {};
  now.spinnerTimeout.Reset(false);
  if (now.spinner) now.spinner->SetActive(false);
}

void LoadingScreen::HoldSpinner(float timeout) {
  Curtain& now = CurtainState();
  now.spinnerIsHeld = false;
  ShowSpinner({}, timeout);
  now.spinnerIsHeld = true;
  if (now.cover) now.cover->SetActive(true);
}

void LoadingScreen::ReleaseSpinner() {
  Curtain& now = CurtainState();
  now.spinnerIsHeld = false;
  if (now.cover) now.cover->SetActive(false);
  HideSpinner();
}

bool LoadingScreen::IsSpinnerActive() { return CurtainState().spinner && CurtainState().spinner->Active(); }

}  // namespace Vexo
