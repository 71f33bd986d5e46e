#include "game/ui/loading_screen_progress.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "engine/scene/world.h"
#include "platform/crash_reports.h"

namespace Vexo {

ENGINE_REGISTER(LoadingScreenProgress);

namespace {
constexpr float shareTolerance = 0.001f;  // the sum of all progressInfluence values may differ from 1 by this

/// What the screen is doing.
struct ProgressRun {
  LoadingScreenProgress::States state = LoadingScreenProgress::States::Idle;
  LoadingScreenProgress::Parts parts;
  Engine::Ref<LoadingScreenProgressPart> runningPart;  // started and not yet done
  std::function<void()> callback;
  Engine::Ref<Engine::Animator> animator;

  /// When the screen has faded in, OnShowDone starts the parts.
  void FadeIn() {
    state = LoadingScreenProgress::States::Show;
    if (animator) animator->SetTrigger("Show");
  }
};
ProgressRun& CurrentRun() { return Engine::State::Get<ProgressRun>(); }

std::string ToText(float number) {
  char text[32];
  return {text, std::to_chars(text, text + sizeof text, number).ptr};
}

/// Throws unless the parts' shares of the progress bar add up to 1.
void CheckShares(const LoadingScreenProgress::Parts& parts) {
  float totalInfluence = 0;
  for (const LoadingScreenProgressPartSettings& part : parts) totalInfluence += part.progressInfluence;
  if (std::abs(totalInfluence - 1) >= shareTolerance)
    throw std::logic_error("The total progress influence needs to be 1. Currently it's " +
                           ToText(totalInfluence));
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
      .FieldsFromSameObject<&LoadingScreenProgress::animator>()
      .Operations<&LoadingScreenProgress::Retry, &LoadingScreenProgress::OnShowDone,
                  &LoadingScreenProgress::OnHideDone>();
}

void LoadingScreenProgress::Created() {
  Engine::World::Current().KeepForever(Object());
  CurrentRun().state = States::Show;
  CurrentRun().animator = animator;
  ShowProgress(0);
}

LoadingScreenProgress::States LoadingScreenProgress::State() { return CurrentRun().state; }

void LoadingScreenProgress::Show(std::function<void()> callback, const Parts& progress) {
  CheckShares(progress);
  ProgressRun& run = CurrentRun();
  run.callback = std::move(callback);
  run.parts = progress;
  run.runningPart = nullptr;
  // When the game starts, the screen is already visible, and only waits for this call.
  if (run.state == States::Show)
    run.state = States::Progressing;  // the next update starts the first part
  else
    run.FadeIn();
}

void LoadingScreenProgress::OnShowDone() {
  if (State() == States::Show && !CurrentRun().parts.empty()) CurrentRun().state = States::Progressing;
}

void LoadingScreenProgress::OnHideDone() {
  if (State() == States::Hide) CurrentRun().state = States::Idle;
}

void LoadingScreenProgress::Update() {
  if (State() == States::Progressing)
    RunParts();
  else if (State() == States::CallbackExecution)
    Finish();
  else if (State() == States::ErrorHandling && !HasFailedPart())
    HideError();  // the failed part has restarted by itself
}

// Starts the next part when the running one is done, and updates the progress bar.
void LoadingScreenProgress::RunParts() {
  using PartState = LoadingScreenProgressPart::ProgressStates;
  ProgressRun& run = CurrentRun();
  float totalProgress = 0;
  bool allDone = true;
  for (auto& [shareOfBar, partReference] : run.parts) {
    LoadingScreenProgressPart& part = *partReference;
    if (part.ProgressState() == PartState::Error) return ShowError(part);
    const float progress = part.Progress();
    if (run.runningPart.Get() == &part && part.ProgressState() == PartState::Done) run.runningPart = nullptr;
    allDone &= part.ProgressState() == PartState::Done;
    if (!run.runningPart && part.ProgressState() == PartState::Idle) {
      run.runningPart = &part;
      part.StartProgression();
    }
    totalProgress += shareOfBar * progress;
  }
  ShowProgress(totalProgress);
  if (!allDone) return;
  run.state = States::CallbackExecution;  // the next update calls Finish
  run.parts.clear();
}

bool LoadingScreenProgress::HasFailedPart() {
  return std::ranges::any_of(CurrentRun().parts, [](const LoadingScreenProgressPartSettings& settings) {
    return settings.loadingScreenProgressPart->ProgressState() ==
           LoadingScreenProgressPart::ProgressStates::Error;
  });
}

void LoadingScreenProgress::ShowProgress(float fraction) {
  progressBar->Set(fraction);
  const int percent = static_cast<int>(std::nearbyint(fraction * 100));
  percentageStringBuilder.OverwriteWithFormat("{0}%", percent).Draw(*progressAmount);
}

// Shows why the part has failed, and the retry button.
void LoadingScreenProgress::ShowError(const LoadingScreenProgressPart& failedPart) {
  CurrentRun().state = States::ErrorHandling;
  statusText->Set(failedPart.ProgressErrorText());
  statusTextContainer->SetActive(true);
  retryButton->SetActive(true);
}

void LoadingScreenProgress::HideError() {
  CurrentRun().state = States::Progressing;
  statusTextContainer->SetActive(false);
  retryButton->SetActive(false);
}

void LoadingScreenProgress::Retry() {
  HideError();
  for (auto& settings : CurrentRun().parts)
    if (settings.loadingScreenProgressPart->ProgressState() ==
        LoadingScreenProgressPart::ProgressStates::Error)
      settings.loadingScreenProgressPart->RestartProgression();
}

// Calls the caller's callback while the screen still covers the game.
void LoadingScreenProgress::Finish() {
  ProgressRun& run = CurrentRun();
  run.state = States::Hide;
  if (run.animator) run.animator->SetTrigger("Hide");  // begins to fade out
  const auto callback = std::exchange(run.callback, {});
  if (!callback) return;
  try {
    callback();
  } catch (const std::exception& error) {
    Platform::ReportCrash("Loading screen callback failed.", error.what(), Engine::StackOfThrow());
    Engine::Log::Exception(this);
  }
}

}  // namespace Vexo
