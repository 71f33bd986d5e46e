// A progress bar in areas: each has its own end, its share of the bar and its own curve.
#pragma once
#include "engine/base/curve.h"
#include "engine/render/particle_system.h"
#include "engine/ui/value_controls.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::UI {

struct MultiAreaProgressBarStep {
  float step = 0;                   // the points at which the area ends
  Engine::Curve areaCurvature;      // how full it looks, from 0 to 1; without: even
  float targetPercentageInBar = 0;  // its part of the slider's value

  static void Describe(Engine::Description<MultiAreaProgressBarStep>& d) {
    d.Fields<&MultiAreaProgressBarStep::step, &MultiAreaProgressBarStep::areaCurvature,
             &MultiAreaProgressBarStep::targetPercentageInBar>();
  }
};

/// Pauses at the start of each new area. The particle system that plays meanwhile is a sibling of its object.
class MultiAreaProgressBar : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<MultiAreaProgressBar>& d);

  /// Called with the number of full areas when that has grown: not for the very first value, unless it fills
  /// the bar.
  EventList<int> OnReachedNewArea;

  /// Of its areas.
  int Count() const { return static_cast<int>(progressBarSteps.size()); }
  /// Where the areas end. An error, and no change, when there are more or fewer.
  void Init(const std::vector<float>& costs);
  /// Sets the target, with an animation or at once. Returns the target.
  int UpdateBar(int value, bool showAnimation, bool add);
  float CurrentDisplayedPointValue() const { return currentPointValue; }
  float CurrentSliderValue() const { return slider->Value(); }
  void SetCurrentSliderValue(float value) { slider->Set(value); }

  void Created() override;
  void Started() override;
  void Update() override;

 private:
  /// How many areas are full at so many points.
  int FullAreas(float points) const;
  float StartOf(int area) const;
  /// 0 to 1.
  float PartOf(int area, float points) const;
  void CheckForProgressBarUpdate();
  /// False when OnReachedNewArea has reported that number already.
  bool Reach(int areas);
  void Show(int area, float part);

  std::vector<MultiAreaProgressBarStep> progressBarSteps;
  Engine::Ref<Engine::Slider> slider;
  Engine::Ref<Engine::ParticleSystem> particles;
  float timeInBetweenNewSteps = 1;  // seconds of rest
  float speedMultiplier = 1;        // areas a second

  float targetPointValue = 0, currentPointValue = 0, rest = 0;
  int lastStep = -1, lastEventStep = -1;  // full areas: last seen, and last reported; -1: none yet
  bool needsUpdate = false;
};

}  // namespace Vexo::UI
