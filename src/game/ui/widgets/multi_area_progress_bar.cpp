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
  const Engine::SceneObject* holder = Object().Parent() ? Object().Parent() : &Object();
  particles = holder->FindInSubtree<Engine::ParticleSystem>();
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
    CheckForProgressBarUpdate();  // shows the new value now
  }
  return static_cast<int>(targetPointValue);
}

void MultiAreaProgressBar::Update() {
  if (!needsUpdate) return;
  if (pauseLeft > 0)
    pauseLeft -= Time::DeltaTime();
  else
    CheckForProgressBarUpdate();
}

// Moves the bar by one frame towards its target, and reports areas that have become full.
void MultiAreaProgressBar::CheckForProgressBarUpdate() {
  currentPointValue = std::min(currentPointValue, targetPointValue);  // a falling bar isn't animated
  const int area = FullAreas(currentPointValue);  // the index of the area that is being filled
  if (area == Count()) return ShowAllFull();
  ReportAndPauseAtNewArea(area);
  MoveInArea(area);
}

// The pause begins with the next frame.
void MultiAreaProgressBar::ReportAndPauseAtNewArea(int area) {
  const bool isFirstUpdate = lastStep < 0;
  const bool hasEnteredNewArea = !isFirstUpdate && lastStep < area;
  if (hasEnteredNewArea && ReportFullAreas(area)) pauseLeft = timeInBetweenNewSteps;
  lastStep = area;
}

// Moves the bar by one frame. All areas fill at the same speed, however many points they need.
void MultiAreaProgressBar::MoveInArea(int area) {
  const float areasPerSecond = std::abs(speedMultiplier);  // the sign has no meaning
  const float fraction = FilledFraction(area, currentPointValue) + Time::DeltaTime() * areasPerSecond;
  // A fraction above 1 moves the points a little into the next area, where the next frame continues.
  const float endPoints = progressBarSteps[static_cast<std::size_t>(area)].step;
  currentPointValue = Engine::Lerp(StartPoints(area), endPoints, fraction);
  if (currentPointValue < targetPointValue)
    ShowFilled(area, fraction);
  else
    StopAtTarget(area);
}

void MultiAreaProgressBar::ShowAllFull() {
  currentPointValue = targetPointValue;
  ShowFilled(Count() - 1, /*fraction=*/1);
  needsUpdate = false;
  if (particles) particles->Stop();
  ReportFullAreas(Count());
}

// Shows the target value. If it lies in another area than the bar did before, one more update must report
// that.
void MultiAreaProgressBar::StopAtTarget(int previousArea) {
  currentPointValue = targetPointValue;
  const int targetArea = FullAreas(targetPointValue);
  if (targetArea < Count()) ShowFilled(targetArea, FilledFraction(targetArea, targetPointValue));
  needsUpdate = targetArea != previousArea;
  if (!needsUpdate && particles) particles->Stop();
}

bool MultiAreaProgressBar::ReportFullAreas(int areas) {
  if (areas == lastEventStep) return false;
  lastEventStep = areas;
  OnReachedNewArea.CallListeners(areas);
  return true;
}

int MultiAreaProgressBar::FullAreas(float points) const {
  const auto firstNotFull = std::find_if(progressBarSteps.begin(), progressBarSteps.end(),
                                         [points](auto& area) { return points < area.step; });
  return static_cast<int>(firstNotFull - progressBarSteps.begin());
}

float MultiAreaProgressBar::StartPoints(int area) const {
  return area > 0 ? progressBarSteps[static_cast<std::size_t>(area - 1)].step : 0;
}

float MultiAreaProgressBar::FilledFraction(int area, float points) const {
  const float start = StartPoints(area),
              length = progressBarSteps[static_cast<std::size_t>(area)].step - start;
  return std::clamp((points - start) / length, 0.f, 1.f);
}

// Fills all areas before this one, and a fraction of this one.
void MultiAreaProgressBar::ShowFilled(int area, float fraction) {
  float startInBar = 0;
  for (int i = 0; i < area; ++i) startInBar += progressBarSteps[static_cast<std::size_t>(i)].ShareOfBar();
  const auto& shownArea = progressBarSteps[static_cast<std::size_t>(area)];
  const float filled = shownArea.areaCurvature.Empty() ? fraction : shownArea.areaCurvature.At(fraction);
  slider->Set(startInBar + filled * shownArea.ShareOfBar());
  if (particles) particles->SetRate(filled * sparksOfAFullArea);
}

}  // namespace Vexo::UI
