// A progress bar that consists of areas. Each area needs its own number of points, and fills a fixed share of
// the bar.
#pragma once
#include "engine/base/curve.h"
#include "engine/render/particle_system.h"
#include "engine/ui/value_controls.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::UI {

struct MultiAreaProgressBarStep {
  float step = 0;                   // the area is full at this total number of points
  Engine::Curve areaCurvature;      // maps the area's progress to the fraction shown; empty: linear
  float targetPercentageInBar = 0;  // see ShareOfBar()

  /// The area's length, as a fraction of the whole bar.
  float ShareOfBar() const { return targetPercentageInBar; }
  static void Describe(Engine::Description<MultiAreaProgressBarStep>& d) {
    d.Fields<&MultiAreaProgressBarStep::step, &MultiAreaProgressBarStep::areaCurvature,
             &MultiAreaProgressBarStep::targetPercentageInBar>();
  }
};

/// The bar pauses at the start of each new area. While it moves, a particle system next to it plays.
class MultiAreaProgressBar : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<MultiAreaProgressBar>& d);

  /// Called with the number of full areas when this number has grown. The bar's first value is only reported
  /// if the bar is full.
  EventList<int> OnReachedNewArea;

  /// The number of areas.
  int Count() const { return static_cast<int>(progressBarSteps.size()); }
  /// `costs` has the total number of points at which each area is full. If there aren't as many values as
  /// areas, logs an error and changes nothing.
  void Init(const std::vector<float>& costs);
  /// Moves the bar to `value` points or, with `add`, by `value` points. Returns the points that it moves to.
  int UpdateBar(int value, bool showAnimation, bool add);
  float CurrentDisplayedPointValue() const { return currentPointValue; }
  float CurrentSliderValue() const { return slider->Value(); }
  void SetCurrentSliderValue(float value) { slider->Set(value); }

  void Created() override;
  void Started() override;
  void Update() override;

 private:
  /// The number of areas that are full at this number of points.
  int FullAreas(float points) const;
  float StartPoints(int area) const;
  /// The filled fraction of an area.
  float FilledFraction(int area, float points) const;
  void CheckForProgressBarUpdate();
  void ReportAndPauseAtNewArea(int area);
  void MoveInArea(int area);
  void ShowAllFull();
  void StopAtTarget(int previousArea);
  /// Calls OnReachedNewArea, unless `areas` is the same as in the last call. Returns whether it was called.
  bool ReportFullAreas(int areas);
  void ShowFilled(int area, float fraction);

  std::vector<MultiAreaProgressBarStep> progressBarSteps;
  Engine::Ref<Engine::Slider> slider;
  Engine::Ref<Engine::ParticleSystem> particles;
  float timeInBetweenNewSteps = 1;  // seconds for which the bar pauses at a new area
  float speedMultiplier = 1;        // how many areas the bar fills in a second

  float targetPointValue = 0, currentPointValue = 0, pauseLeft = 0;
  // The number of full areas at the last update, and in the last call of OnReachedNewArea. -1: none yet.
  int lastStep = -1, lastEventStep = -1;
  bool needsUpdate = false;
};

}  // namespace Vexo::UI
