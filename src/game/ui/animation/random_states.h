// State behaviours that vary animations at random, so that pets don't all blink at the same time.
#pragma once
#include "engine/animate/animator.h"

struct AutomatedTransitionInformation {
  std::string nameOfTriggerToTransitionTo;
  int weighting = 0;

  static void Describe(Engine::Description<AutomatedTransitionInformation>& d) {
    d.Fields<&AutomatedTransitionInformation::nameOfTriggerToTransitionTo,
             &AutomatedTransitionInformation::weighting>();
  }
};

/// When the state is entered, chooses a random trigger by weight, and fires it.
class AutomatedStateTransition : public Engine::StateBehaviour {
 public:
  static void Describe(Engine::Description<AutomatedStateTransition>& d) {
    d.Base<StateBehaviour>().Fields<&AutomatedStateTransition::transitions>();
  }
  void Enter(Engine::Animator& animator, const Engine::AnimatorState& state) override;

 private:
  std::vector<AutomatedTransitionInformation> transitions;
};

/// Starts the clip at a random point when the state is entered for the first time.
class RandomAnimationStartingPoint : public Engine::StateBehaviour {
 public:
  static void Describe(Engine::Description<RandomAnimationStartingPoint>& d) {
    d.Base<StateBehaviour>().Fields<&RandomAnimationStartingPoint::maxPosition>();
  }
  void Enter(Engine::Animator& animator, const Engine::AnimatorState& state) override;

 private:
  float maxPosition = 0.8f;  // fraction of the clip
  bool randomStartPositionPicked = false;
};

/// For a state machine inside another one. When the inner state machine is entered, sets the parameter
/// "IdleIndex" to a random number from 0 to numberOfStates - 1. This number selects the first state.
class RandomIdleBehaviour : public Engine::StateBehaviour {
 public:
  static void Describe(Engine::Description<RandomIdleBehaviour>& d) {
    d.Base<StateBehaviour>().Fields<&RandomIdleBehaviour::numberOfStates>();
  }
  void EnterMachine(Engine::Animator& animator) override;

 private:
  int numberOfStates = 1;
};

namespace Vexo::Animation {

/// Fires the trigger "canStart" a random time after the state was entered.
class RandomAnimationStartTime : public Engine::StateBehaviour {
 public:
  static void Describe(Engine::Description<RandomAnimationStartTime>& d) {
    d.Base<StateBehaviour>()
        .Fields<&RandomAnimationStartTime::minimumWait, &RandomAnimationStartTime::maximumWait>();
  }
  void Enter(Engine::Animator& animator, const Engine::AnimatorState& state) override;

 private:
  Engine::Routine StartLater(Engine::Ref<Engine::Animator> animator);

  float minimumWait = 0, maximumWait = 0;  // seconds
};

}  // namespace Vexo::Animation
