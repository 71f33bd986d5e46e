/*
 * Behaviours that draw a random number when a state or state machine is entered, and turn it into
 * a trigger, a starting point, a parameter or a delay. The delayed trigger runs as a routine of
 * the routine service, and checks after its wait that the animator still exists.
 */
#include "game/ui/animation/random_states.h"

#include "engine/base/random.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"

using Engine::Animator;
using Engine::AnimatorState;
using Engine::Random;

ENGINE_REGISTER(AutomatedStateTransition, RandomAnimationStartingPoint, RandomIdleBehaviour,
                Vexo::Animation::RandomAnimationStartTime);

// Fires the trigger of a random transition. The greater its `weighting`, the more likely it is drawn.
void AutomatedStateTransition::Enter(Animator& animator, const AnimatorState&) {
  int totalWeight = 0;
  for (auto& transition : transitions) totalWeight += std::max(transition.weighting, 0);
  if (totalWeight == 0) return;
  // The upper bound is exclusive. With weightings 1, 0 and 3, the total is 4: a draw of 0 picks
  // the first transition, and 1 to 3 pick the third. A weighting of 0 or less is never picked.
  int drawn = Random::Visuals().Int(0, totalWeight);
  for (auto& transition : transitions) {
    drawn -= std::max(transition.weighting, 0);
    if (drawn < 0) return animator.SetTrigger(transition.nameOfTriggerToTransitionTo);
  }
}

void RandomAnimationStartingPoint::Enter(Animator& animator, const AnimatorState& state) {
  if (randomStartPositionPicked) return;
  // Set before Play, so that an Enter caused by Play returns early.
  randomStartPositionPicked = true;
  animator.Play(state.name, Random::Visuals().Float(0, maxPosition));
}

void RandomIdleBehaviour::EnterMachine(Animator& animator) {
  static const auto idleIndex = Animator::Id("IdleIndex");
  animator.Set(idleIndex, Random::Visuals().Int(0, numberOfStates));
}

namespace Vexo::Animation {

void RandomAnimationStartTime::Enter(Animator& animator, const AnimatorState&) {
  ServiceLocator::GetRoutineService()->StartRoutine(StartLater(&animator));
}

Engine::Routine RandomAnimationStartTime::StartLater(Engine::Ref<Animator> animator) {
  co_await Engine::Seconds(Random::Visuals().Float(minimumWait, maximumWait));
  if (animator) animator->SetTrigger("canStart");
}

}  // namespace Vexo::Animation
