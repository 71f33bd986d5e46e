#include "game/ui/loading_screen.h"

#include "engine/scene/world.h"
#include "engine/ui/ui_events.h"
#include "game/core/service_locator.h"
#include "game/core/time/duration.h"
#include "game/ui/animation/ui_animation_helper.h"

namespace Vexo {

ENGINE_REGISTER(LoadingScreen);

namespace {
struct SpinnerWait {
  Duration timeout;
  LoadingScreen::Action onTimeout;
  bool coversGame = false;
};

struct Curtain {
  LoadingScreen::States state = LoadingScreen::States::Idle;
  std::vector<LoadingScreen::Action> callbacks;
  int waitForFrames = -1;
  EventList<> onShown{2};
  Engine::Ref<Engine::Animator> animator;

  Engine::Ref<Engine::SceneObject> spinner, cover;
  std::vector<std::weak_ptr<SpinnerWait>> waits;
  SpinnerToken shown;  // the token of ShowSpinner
  bool spins = false;

  bool Waits(bool onlyCovered = false) const {
    return std::ranges::any_of(waits, [&](const auto& held) {
      const auto wait = held.lock();
      return wait && !wait->timeout.Ended() && (wait->coversGame || !onlyCovered);
    });
  }
  void DrawSpinner() {
    if (cover) cover->SetActive(Waits(/*onlyCovered=*/true));
    if (!spinner || spins == Waits()) return;
    spins = !spins;
    auto* fade = spinner->Get<UIAnimationHelper>();
    if (spins || !fade) spinner->SetActive(spins);
    if (fade) fade->SetAnimationParameterValue(spins);
    if (auto* hitTest = spinner->Get<Engine::HitTest>()) hitTest->SetEnabled(spins);
  }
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
  CurtainState().spins = false;
  CurtainState().spinner = spinner;
  CurtainState().cover = cover;
  CurtainState().animator = animator;
  if (auto* fade = spinner ? spinner->Get<UIAnimationHelper>() : nullptr)
    fade->AnimationEnded.RegisterListener(Engine::Listen<&LoadingScreen::OnSpinnerFaded>(this));
  ServiceLocator::SetLoadingScreen(&view);
}

// ---- the curtain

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
      // The callback may have failed before it called Hide. With -1, the curtain would then stay closed.
      now.waitForFrames = std::max(now.waitForFrames, 0);
    }
  }
}

void LoadingScreen::Update() {
  Curtain& now = CurtainState();
  if (now.state == States::CallbackExecution)
    RunCallbacks();
  else if (now.state == States::Waiting && now.waitForFrames >= 0 && now.waitForFrames-- == 0)
    Hide();

  std::erase_if(now.waits, [](const auto& wait) { return wait.expired(); });
  for (std::size_t i = 0; i < now.waits.size(); ++i)  // by index, as onTimeout may add a wait
    if (const auto wait = now.waits[i].lock(); wait && wait->timeout.JustEnded())
      if (const Action onTimeout = std::exchange(wait->onTimeout, {})) onTimeout();
  now.DrawSpinner();
}

// ---- the spinner

SpinnerToken LoadingScreen::Wait(float timeout, Action onTimeout, bool coversGame) {
  Curtain& now = CurtainState();
  const auto wait = std::make_shared<SpinnerWait>(
      SpinnerWait{Duration(timeout, /*startDirectly=*/true), std::move(onTimeout), coversGame});
  now.waits.push_back(wait);
  now.DrawSpinner();
  return wait;
}

bool LoadingScreen::IsWaiting(const SpinnerToken& wait) {
  return wait && !static_cast<const SpinnerWait*>(wait.get())->timeout.Ended();
}

void LoadingScreen::ShowSpinner(Action onTimeout, float timeout) {
  CurtainState().shown = Wait(timeout, std::move(onTimeout));
}

void LoadingScreen::HideSpinner() { CurtainState().shown = {}; }

void LoadingScreen::OnSpinnerFaded(bool spins) { spinner->SetActive(spins); }

bool LoadingScreen::IsSpinnerActive() { return CurtainState().spinner && CurtainState().Waits(); }

}  // namespace Vexo
