#include "game/ui/loading_screen_progress.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "engine/scene/world.h"
#include "platform/crash_reports.h"

namespace Vexo {

ENGINE_REGISTER(LoadingScreenProgress);

namespace {
constexpr float rounding = 0.001f;  // how much the sum of all progressInfluence values may differ from 1

struct Run {
  LoadingScreenProgress::States state = LoadingScreenProgress::States::Idle;
  LoadingScreenProgress::Parts parts;
  Engine::Ref<LoadingScreenProgressPart> active;  // started and not yet done
  std::function<void()> callback;
  Engine::Ref<Engine::Animator> animator;
};
Run& NowProgress() { return Engine::State::Part<Run>(); }

std::string ToText(float number) {
  char text[32];
  return {text, std::to_chars(text, text + sizeof text, number).ptr};
}
}  // namespace

void LoadingScreenProgressPartSettings::Describe(Engine::Description<LoadingScreenProgressPartSettings>& d) {
  d.Fields<&LoadingScreenProgressPartSettings::progressInfluence,
           &LoadingScreenProgressPartSettings::loadingScreenProgressPart>();
}

void LoadingScreenProgress::Describe(Engine::Description<LoadingScreenProgress>& d) {
  d.Base<SceneBehaviour>()
      .Fields<&LoadingScreenProgress::progressBar, &LoadingScreenProgress::progressAmount,
              &LoadingScreenProgress::statusText, &LoadingScreenProgress::statusTextContainer,
              &LoadingScreenProgress::retryButton>()
      .Own<&LoadingScreenProgress::animator>()
      .Operations<&LoadingScreenProgress::Retry, &LoadingScreenProgress::OnShowDone,
                  &LoadingScreenProgress::OnHideDone>();
}

void LoadingScreenProgress::Created() {
  Engine::World::Current().KeepForever(Object());
  NowProgress().state = States::Show;
  NowProgress().animator = animator;
  ShowProgress(0);
}

LoadingScreenProgress::States LoadingScreenProgress::State() { return NowProgress().state; }

void LoadingScreenProgress::Show(std::function<void()> callback, const Parts& progress) {
  float sum = 0;
  for (auto& part : progress) sum += part.progressInfluence;
  if (std::abs(sum - 1) >= rounding)
    throw std::logic_error("The total progress influence needs to be 1. Currently it's " + ToText(sum));
  Run& now = NowProgress();
  now.callback = std::move(callback);
  now.parts = progress;
  now.active = nullptr;
  if (now.state == States::Show) {
    now.state = States::Progressing;
  } else {
    now.state = States::Show;
    if (now.animator) now.animator->Fire("Show");
  }
}

void LoadingScreenProgress::OnShowDone() {
  if (State() == States::Show && !NowProgress().parts.empty()) NowProgress().state = States::Progressing;
}

void LoadingScreenProgress::OnHideDone() {
  if (State() == States::Hide) NowProgress().state = States::Idle;
}

void LoadingScreenProgress::Update() {
  if (State() == States::Progressing)
    Progress();
  else if (State() == States::CallbackExecution)
    Finish();
  else if (State() == States::ErrorHandling && !HasFailedPart())
    ShowError(nullptr);  // hides the error, as the failed part has restarted by itself
}

void LoadingScreenProgress::Progress() {
  using PartState = LoadingScreenProgressPart::ProgressStates;
  Run& now = NowProgress();
  float sum = 0;
  bool allDone = true;
  for (auto& [influence, reference] : now.parts) {
    LoadingScreenProgressPart& part = *reference;
    if (part.ProgressState() == PartState::Error) return ShowError(&part);
    const float progress = part.Progress();
    if (now.active.Get() == &part && part.ProgressState() == PartState::Done) now.active = nullptr;
    allDone &= part.ProgressState() == PartState::Done;
    if (!now.active && part.ProgressState() == PartState::Idle) {
      now.active = &part;
      part.StartProgression();
    }
    sum += influence * progress;
  }
  ShowProgress(sum);
  if (!allDone) return;
  now.state = States::CallbackExecution;
  now.parts.clear();
}

bool LoadingScreenProgress::HasFailedPart() {
  return std::ranges::any_of(NowProgress().parts, [](const LoadingScreenProgressPartSettings& settings) {
    return settings.loadingScreenProgressPart->ProgressState() ==
           LoadingScreenProgressPart::ProgressStates::Error;
  });
}

void LoadingScreenProgress::ShowProgress(float part) {
  progressBar->Set(part);
  const int percent = static_cast<int>(std::nearbyint(part * 100));
  percentageStringBuilder.OverwriteWithFormat("{0}%", percent).Draw(*progressAmount);
}

/// Null clears the error.
void LoadingScreenProgress::ShowError(const LoadingScreenProgressPart* failed) {
  NowProgress().state = failed ? States::ErrorHandling : States::Progressing;
  if (failed) statusText->Set(failed->ProgressErrorText());
  statusTextContainer->SetActive(failed);
  retryButton->SetActive(failed);
}

void LoadingScreenProgress::Retry() {
  ShowError(nullptr);
  for (auto& settings : NowProgress().parts)
    if (settings.loadingScreenProgressPart->ProgressState() ==
        LoadingScreenProgressPart::ProgressStates::Error)
      settings.loadingScreenProgressPart->RestartProgression();
}

void LoadingScreenProgress::Finish() {
  Run& now = NowProgress();
  now.state = States::Hide;
  if (now.animator) now.animator->Fire("Hide");
  const auto callback = std::exchange(now.callback, {});
  if (!callback) return;
  try {
    callback();
  } catch (const std::exception& error) {
    Platform::ReportCrash("Loading screen callback failed.", error.what(), Engine::StackOfThrow());
    Engine::Log::Exception(this);
  }
}

}  // namespace Vexo
