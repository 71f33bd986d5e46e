#include "game/ui/widgets/multi_area_progress_bar.h"

#include <cmath>

#include "game/core/time/time.h"

namespace Vexo::UI {

ENGINE_REGISTER(MultiAreaProgressBar);

namespace {
constexpr float sparksOfAFullArea = 30;  // particles per second
}

void MultiAreaProgressBar::Describe(Engine::Description<MultiAreaProgressBar>& d) {
  using M = MultiAreaProgressBar;
  d.Base<SceneBehaviour>()
      .Fields<&M::progressBarSteps, &M::slider, &M::timeInBetweenNewSteps, &M::speedMultiplier>();
}

void MultiAreaProgressBar::Created() {
  const Engine::SceneObject* beside = Object().Parent() ? Object().Parent() : &Object();
  particles = beside->GetBelow<Engine::ParticleSystem>();
}

void MultiAreaProgressBar::Started() {
  if (particles && !needsUpdate) particles->Stop();
}

void MultiAreaProgressBar::Init(const std::vector<float>& costs) {
  if (costs.size() != progressBarSteps.size())
    return Engine::Log::Error("setup for progress bar doesn't match backend. Fix it!");
  for (std::size_t i = 0; i < costs.size(); ++i) progressBarSteps[i].step = costs[i];
}

int MultiAreaProgressBar::UpdateBar(int value, bool showAnimation, bool add) {
  Engine::Require(Count() > 0, "a progress bar needs areas");
  targetPointValue = static_cast<float>(value) + (add ? targetPointValue : 0);
  if (showAnimation) {
    needsUpdate = true;
    if (particles) particles->Play();
  } else {
    currentPointValue = targetPointValue;
    CheckForProgressBarUpdate();
  }
  return static_cast<int>(targetPointValue);
}

void MultiAreaProgressBar::Update() {
  if (!needsUpdate) return;
  if (rest > 0)
    rest -= Time::DeltaTime();
  else
    CheckForProgressBarUpdate();
}

void MultiAreaProgressBar::CheckForProgressBarUpdate() {
  currentPointValue = std::min(currentPointValue, targetPointValue);  // a falling bar isn't animated
  const int area = FullAreas(currentPointValue);
  if (area == Count()) {
    currentPointValue = targetPointValue;
    Show(area - 1, 1);
    needsUpdate = false;
    if (particles) particles->Stop();
    Reach(area);
    return;
  }
  if (lastStep >= 0 && lastStep < area && Reach(area)) rest = timeInBetweenNewSteps;
  lastStep = area;

  const float part = PartOf(area, currentPointValue) + Time::DeltaTime() * std::abs(speedMultiplier);
  currentPointValue =
      Engine::Lerp(StartOf(area), progressBarSteps[static_cast<std::size_t>(area)].step, part);
  if (currentPointValue < targetPointValue) return Show(area, part);

  currentPointValue = targetPointValue;
  const int reached = FullAreas(targetPointValue);
  if (reached < Count()) Show(reached, PartOf(reached, targetPointValue));
  needsUpdate = reached != area;  // the next update reports the new area
  if (!needsUpdate && particles) particles->Stop();
}

bool MultiAreaProgressBar::Reach(int areas) {
  if (std::exchange(lastEventStep, areas) == areas) return false;
  OnReachedNewArea.CallListeners(areas);
  return true;
}

int MultiAreaProgressBar::FullAreas(float points) const {
  const auto open = std::find_if(progressBarSteps.begin(), progressBarSteps.end(),
                                 [points](auto& area) { return points < area.step; });
  return static_cast<int>(open - progressBarSteps.begin());
}

float MultiAreaProgressBar::StartOf(int area) const {
  return area > 0 ? progressBarSteps[static_cast<std::size_t>(area - 1)].step : 0;
}

float MultiAreaProgressBar::PartOf(int area, float points) const {
  const float start = StartOf(area), length = progressBarSteps[static_cast<std::size_t>(area)].step - start;
  return std::clamp((points - start) / length, 0.f, 1.f);
}

void MultiAreaProgressBar::Show(int area, float part) {
  float value = 0;
  for (int i = 0; i < area; ++i) value += progressBarSteps[static_cast<std::size_t>(i)].targetPercentageInBar;
  const auto& shown = progressBarSteps[static_cast<std::size_t>(area)];
  const float filled = shown.areaCurvature.Empty() ? part : shown.areaCurvature.At(part);
  slider->Set(value + filled * shown.targetPercentageInBar);
  if (particles) particles->SetRate(filled * sparksOfAFullArea);
}

}  // namespace Vexo::UI
