// Lets clips, buttons and other content drive a state machine.
#pragma once
#include "engine/animate/animator.h"
#include "engine/describe/event.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::Animation {

/// Copies `value` to a bool parameter of the state machine on its object. If SetTrigger is called before the
/// first update, the trigger fires in that update.
class AnimParameterSetter : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<AnimParameterSetter>& d);

  /// Fires a trigger. Without a name, fires the trigger `parameterName`.
  void SetTrigger(std::string_view triggerName = {});
  void SetValue(bool wanted) { value = wanted; }
  /// Makes the next update write the parameter, even if `value` hasn't changed.
  void ClearValue() { hasHandledValue = false; }

  /// Inserts an object "Content" between this object and its only child. Clips can then move "Content", which
  /// moves the child, too.
  void CreateHolderForAnimation();

  /// Called by clips. Raises onAnimEnded and onAnimEndedDetailed.
  void AnimationEnded();
  void AnimationEndedForFadeIn() { onAnimEndedDetailed(true); }

  /// Sets the parameter "IsRestarted" to true for two frames, so that the state machine can return to its
  /// first state. Runs when the object becomes active, if `hasRestartFeature` is set.
  Engine::Routine RestartAnimator();

  void Enabled() override;
  void Update() override;
  void Disabled() override { hasUpdatedSinceEnabled = false; }

 private:
  void WriteValueIfChanged();
  /// Calls CreateHolderForAnimation if CreateHolderForAnim is set.
  void CreateHolderIfRequested();

  Engine::Ref<Engine::Animator> animator;
  std::string parameterName;  // a bool parameter, or the trigger that SetTrigger fires
  bool value = false;
  bool hasRestartFeature = true;     // if false, AnimationEnded runs when the object becomes active
  bool CreateHolderForAnim = false;  // content's request to call CreateHolderForAnimation
  Engine::Event<> onAnimEnded;
  Engine::Event<bool> onAnimEndedDetailed;

  bool previousValue = false;    // `value` at the last update that has handled it
  bool hasHandledValue = false;  // false: the next update handles `value`, even if it hasn't changed
  bool hasUpdatedSinceEnabled = false;
  std::vector<std::string> triggerQueue;  // the next update fires these
};

/// Starts a state at a random point of its clip each time the object becomes active.
class RandomizeInitialAnimationTime : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<RandomizeInitialAnimationTime>& d);
  void RandomizeInitialAnimation();
  void Enabled() override { RandomizeInitialAnimation(); }

 private:
  Engine::Ref<Engine::Animator> animator;
  std::string nameOfInitialState;
};

/// Lets clips trigger events on other objects.
class AnimationEventHelper : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<AnimationEventHelper>& d);
  void TriggerEvents() { eventsToBeTriggered(); }

 private:
  Engine::Event<> eventsToBeTriggered;
};

}  // namespace Vexo::Animation
