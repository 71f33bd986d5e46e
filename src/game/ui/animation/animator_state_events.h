// Raises events when a state machine enters, updates and leaves a state.
#pragma once
#include "engine/animate/animator.h"

/// A state behaviour; listeners find it with Animator::Behaviours<AnimatorStateEvents>().
class AnimatorStateEvents : public Engine::StateBehaviour {
 public:
  using StateEvent = Engine::Signal<Engine::Animator&, const Engine::AnimatorState&>;
  static void Describe(Engine::Description<AnimatorStateEvents>& d) { d.Base<StateBehaviour>(); }

  StateEvent OnEnterState, OnUpdateState, OnExitState;
  /// Called after the frame's pose is set: OnMoveState to move the object, then OnIKState to bend its limbs.
  StateEvent OnMoveState, OnIKState;
  /// Called when the clip has played through, but only once each time the state is entered. If there is no
  /// listener yet, the call waits for the first one.
  StateEvent OnStateAnimationComplete;
  /// Called after OnEnterState. The first argument is this behaviour.
  Engine::Signal<AnimatorStateEvents&, Engine::Animator&, const Engine::AnimatorState&> OnEnterStateRef;

  /// How often the clip has played since the state was entered: 1.5 is halfway through the second time.
  float NormalizedTime() const { return normalizedTime; }
  /// The new value lasts until the state's next Enter, Update or Exit.
  void SetNormalizedTime(float value) { normalizedTime = value; }

  void Enter(Engine::Animator& animator, const Engine::AnimatorState& state) override;
  void Update(Engine::Animator& animator, const Engine::AnimatorState& state) override;
  void Exit(Engine::Animator& animator, const Engine::AnimatorState& state) override;
  void Move(Engine::Animator& animator, const Engine::AnimatorState& state) override {
    OnMoveState(animator, state);
  }
  void Reach(Engine::Animator& animator, const Engine::AnimatorState& state) override {
    OnIKState(animator, state);
  }

 private:
  float normalizedTime = 0;
  bool animationCompleteFired = false;
};

namespace com::kvib::lib::animator {

/// Overrides how long a screen waits for a state to end. By default, it waits for the state's clip.
struct AnimationStateDuration {
  std::string stateName;
  float duration = 0;  // seconds

  static void Describe(Engine::Description<AnimationStateDuration>& d) {
    d.Fields<&AnimationStateDuration::stateName, &AnimationStateDuration::duration>();
  }
};

}  // namespace com::kvib::lib::animator

namespace QIV {
using com::kvib::lib::animator::AnimationStateDuration;
}
