// Starts an animation and reports its end.
#pragma once
#include "engine/animate/animator.h"
#include "engine/animate/check.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

/// Drives one parameter of the state machine on its object. Every clip that the parameter starts must end
/// with the event OnAnimationEnded.
class UIAnimationHelper : public SceneBehaviour, public Engine::IWaitsForClips {
 public:
  enum class State { Idle, SetBool, SetTrigger };
  static void Describe(Engine::Description<UIAnimationHelper>& d);

  /// Called when the animation has ended, with the parameter's value. For a trigger, this value is false.
  EventList<bool> AnimationEnded{1};

  void SetAnimationParameterValue(bool value);
  void SetAnimationTrigger();
  /// Clips call this at their end. Does nothing unless one of the two functions above was called before.
  void OnAnimationEnded();
  /// Returns the state, the parameter's name and the number of listeners, for logs.
  std::string ToString() const;

  std::string_view DrivenParameter() const override { return animationParameterName; }
  std::string_view EndOperation() const override { return "OnAnimationEnded"; }

 private:
  Engine::Ref<Engine::Animator> animator;
  std::string animationParameterName = "Open";
  State currentState = State::Idle;
};
Engine::Enum<UIAnimationHelper::State::Idle, UIAnimationHelper::State::SetTrigger> Names(
    UIAnimationHelper::State);

}  // namespace Vexo
