// Random state behaviours, so that no two pets blink together.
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

/// Fires one of its triggers when the state is entered, the heavier ones more often.
class AutomatedStateTransition : public Engine::StateBehaviour {
 public:
  static void Describe(Engine::Description<AutomatedStateTransition>& d) {
    d.Base<StateBehaviour>().Fields<&AutomatedStateTransition::transitions>();
  }
  void Enter(Engine::Animator& animator, const Engine::AnimatorState& state) override;

 private:
  std::vector<AutomatedTransitionInformation> transitions;
};

/// The first time, the state begins somewhere between its start and maxPosition.
class RandomAnimationStartingPoint : public Engine::StateBehaviour {
 public:
  static void Describe(Engine::Description<RandomAnimationStartingPoint>& d) {
    d.Base<StateBehaviour>().Fields<&RandomAnimationStartingPoint::maxPosition>();
  }
  void Enter(Engine::Animator& animator, const Engine::AnimatorState& state) override;

 private:
  float maxPosition = 0.8f;  // in plays
  bool randomStartPositionPicked = false;
};

/// Stands at a sub-machine, whose entries choose by the number "IdleIndex", from 0 to numberOfStates - 1.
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

/// Fires "canStart" some time after the state was entered.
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
