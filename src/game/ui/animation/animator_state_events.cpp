/*
 * Keeps the clip's time and passes the state machine's callbacks on to listeners. The time is
 * stored before listeners run, so a value that a listener sets lasts until the next callback.
 */
#include "game/ui/animation/animator_state_events.h"

ENGINE_REGISTER(AnimatorStateEvents);

void AnimatorStateEvents::Enter(Engine::Animator& animator, const Engine::AnimatorState& state) {
  normalizedTime = state.normalisedTime;
  animationCompleteFired = false;
  OnEnterState(animator, state);
  OnEnterStateRef(*this, animator, state);
}

void AnimatorStateEvents::Update(Engine::Animator& animator, const Engine::AnimatorState& state) {
  normalizedTime = state.normalisedTime;
  OnUpdateState(animator, state);
  // The flag is only set when a listener exists, so the completion stays pending until then.
  if (animationCompleteFired || state.normalisedTime < 1 || !OnStateAnimationComplete.Count()) return;
  animationCompleteFired = true;
  OnStateAnimationComplete(animator, state);
}

void AnimatorStateEvents::Exit(Engine::Animator& animator, const Engine::AnimatorState& state) {
  normalizedTime = state.normalisedTime;
  animationCompleteFired = false;
  OnExitState(animator, state);
}
