// Lets clips, buttons and other content drive a state machine.
#pragma once
#include "engine/animate/animator.h"
#include "engine/describe/event.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::Animation {

/// Keeps a bool parameter of the machine on its object as `value` says. Triggers that come before the machine
/// runs wait for it.
class AnimParameterSetter : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<AnimParameterSetter>& d);

  /// Without a name it is the parameter's.
  void SetTrigger(std::string_view triggerName = {});
  void SetValue(bool wanted) { value = wanted; }
  /// The parameter is written once more, whatever its value.
  void ClearValue() { written = false; }

  /// Puts a stretched object "Content" between this one and its only child, for clips to move.
  void CreateHolderForAnimation();

  /// For clips: raises onAnimEnded and onAnimEndedDetailed.
  void AnimationEnded();
  void AnimationEndedForFadeIn() { onAnimEndedDetailed(true); }

  /// For StartRoutine, which it has when its object becomes active: switches "IsRestarted" on for two frames.
  Engine::Routine RestartAnimator();

  void Enabled() override;
  void Update() override;
  void Disabled() override { running = false; }

 private:
  Engine::Ref<Engine::Animator> animator;
  std::string parameterName;  // a bool, or a trigger that SetTrigger fires
  bool value = false;
  bool hasRestartFeature = true;     // without, the animation has ended as soon as the object becomes active
  bool CreateHolderForAnim = false;  // once, before the first update or trigger
  Engine::Event<> onAnimEnded;
  Engine::Event<bool> onAnimEndedDetailed;

  bool previousValue = false, written = false;  // the machine's, if it has been written
  bool running = false;
  std::vector<std::string> triggerQueue;
};

/// Starts a state somewhere within its clip each time the object becomes active.
class RandomizeInitialAnimationTime : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<RandomizeInitialAnimationTime>& d);
  void RandomizeInitialAnimation();
  void Enabled() override { RandomizeInitialAnimation(); }

 private:
  Engine::Ref<Engine::Animator> animator;
  std::string nameOfInitialState;
};

/// For clips that want something done elsewhere.
class AnimationEventHelper : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<AnimationEventHelper>& d);
  void TriggerEvents() { eventsToBeTriggered(); }

 private:
  Engine::Event<> eventsToBeTriggered;
};

}  // namespace Vexo::Animation
