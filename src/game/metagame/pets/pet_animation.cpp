/*
 * Turns a choice of pet animation into a change of the animator's parameters, and times when the
 * next choice is due. A weighted table yields a generic animation, GetAnimationParameter maps it
 * to a parameter while tracking whether the pet lies on its back, and TriggerAnimation sets that
 * parameter as a bool or a trigger. The tables come from content and are checked when they are
 * read. The idle timer stands apart: it only follows the animator's time, and its caller triggers
 * the motion.
 */
#include "game/metagame/pets/pet_animation.h"

#include <cmath>

namespace QIV::Metagame {

ENGINE_REGISTER(PetAnimationSettings);

namespace {
std::string_view NameInAnimator(AnimationParameter parameter) {
  return AnimationParameterExtension::ToGCFreeString(parameter);
}

// Sway is a bool, which stays on once it is set, so standing still has to switch it off.
void StopSwaying(Engine::Animator& animator) {
  animator.Set(NameInAnimator(AnimationParameter::breathe_Sway), false);
}
}  // namespace

void PetAnimationSettings::Describe(Engine::Description<PetAnimationSettings>& d) {
  using S = PetAnimationSettings;
  d.Base<Resource>()
      .Fields<&S::tapAnimationTriggerProbabilities, &S::animationTriggerProbabilities,
              &S::waveAnimationDuration, &S::feedAnimationDuration, &S::feedRotationDuration,
              &S::feedRotationMinimumAngle, &S::gameplayAnimationTriggerProbabilities,
              &S::gameplayAnimationGoodHitTriggerProbabilities, &S::goodShotBubbles, &S::greatShotBubbles,
              &S::jumpInAnimationDelay>();
}

void PetAnimationSettings::ReadLine(const Engine::Tree::Line& line, const Engine::ReadContext& context) {
  // The base class has to read the fields first, as the loop below works on the entries that were
  // just read.
  Resource::ReadLine(line, context);
  for (auto* table :
       {&animationTriggerProbabilities, &tapAnimationTriggerProbabilities,
        &gameplayAnimationTriggerProbabilities, &gameplayAnimationGoodHitTriggerProbabilities}) {
    table->Initialize();
    // GetAnimationParameter can't convert Walk and Jig, and would throw when a table chooses them.
    for (const auto& entry : table->RangeElements())
      if (entry.element == GenericAnimationParameter::Walk || entry.element == GenericAnimationParameter::Jig)
        context.Fail("tables can't contain Walk and Jig, which have no parameter");
  }
}

std::string_view AnimationParameterExtension::ToGCFreeString(AnimationParameter parameter) {
  const std::string_view name = Engine::NamesOf<AnimationParameter>::Name(parameter);
  // An empty name means that the enum has no such value, so the error carries the number instead.
  if (name.empty()) throw Vexo::GCFree::KeyNotFound(std::to_string(static_cast<int>(parameter)));
  return name;
}

AnimationParameter AnimationParameterExtension::GetAnimationParameter(GenericAnimationParameter animation,
                                                                      bool& onBack) {
  using enum AnimationParameter;
  using Generic = GenericAnimationParameter;
  // The switch needs the old value, as the next lines change `onBack`. For Sway on a pet that lies
  // on its back, `onBack` becomes false, yet the result must be onBack_exit.
  const bool wasOnBack = onBack;
  if (animation == Generic::TurnAround || animation == Generic::Sway) onBack = false;
  if (animation == Generic::OnBackEnterExit) onBack = !wasOnBack;
  switch (animation) {
    case Generic::Idle: return none;
    case Generic::LookAround: return breathe_lookAround;
    case Generic::TappedA: return breathe_tapped_A;
    case Generic::TappedB: return breathe_tapped_B;
    case Generic::TurnAround: return wasOnBack ? onBack_exit : breathe_turnAround;
    case Generic::Sway: return wasOnBack ? onBack_exit : breathe_Sway;
    case Generic::OnBackEnterExit: return wasOnBack ? onBack_exit : onBack_enter;
    case Generic::GoodHit: return shooter_goodHit;
    case Generic::NoseBoop: return shooter_nose_boop;
    case Generic::LookUp: return shooter_look_up;
    case Generic::JumpIn: return shooter_jumpIn;
    case Generic::Wave: return welcomeBack_wave_instant;
    case Generic::ForceTappedA: return force_tapped_A;
    case Generic::ForceTappedB: return force_tapped_B;
    case Generic::Sleeping: return sleeping;
    case Generic::Walk:
    case Generic::Jig: break;
  }
  throw std::logic_error("There is not implementation for " +
                         std::string(Engine::NamesOf<Generic>::Name(animation)));
}

void AnimationParameterExtension::TriggerAnimation(AnimationParameter parameter, Engine::Animator& animator) {
  const bool standsStill = parameter == AnimationParameter::none;
  if (standsStill) return StopSwaying(animator);
  const std::string_view parameterName = NameInAnimator(parameter);
  // The last digit of the parameter's number decides: a number ending in 1 is a bool, one ending
  // in 0 is a trigger, and with another digit nothing happens.
  if (IsBool(parameter))
    animator.Set(parameterName, true);
  else if (IsTrigger(parameter))
    animator.SetTrigger(parameterName);
}

void AnimationParameterExtension::TriggerAnimation(GenericAnimationParameter animation,
                                                   Engine::Animator& animator, bool& onBack) {
  TriggerAnimation(GetAnimationParameter(animation, onBack), animator);
}

void AnimationParameterExtension::TriggerRandomAnimation(
    PetAnimationSettings::PetAnimationProbabilityRange& table, Engine::Animator& animator, bool& onBack) {
  TriggerAnimation(table.GetRandomElement(Engine::Random::Visuals()), animator, onBack);
}

bool IdleAnimationTimer::Due(const Engine::AnimatorState& state) {
  const float fractionBefore = lastFraction;
  Watch(state);  // updates lastFraction: how much of the animation's current round has played
  // A step from 3.95 to 4.02 lowers the fraction from 0.95 to 0.02, which is a restart; from 4.02
  // to 4.10 it rises, which is none. Calls must be less than a round apart: from 3.30 to 4.50 the
  // fraction rises from 0.30 to 0.50, and the restart goes unnoticed.
  const bool hasRestarted = lastFraction < fractionBefore;
  if (!hasRestarted) return false;
  // The animation restarts twice for each motion: when the motion begins, and when it ends.
  const bool hasMotionBegun = skipNextExecution;
  if (hasMotionBegun) {
    skipNextExecution = false;  // the next restart is the motion's end
    return false;
  }
  skipNextExecution = true;  // the caller now triggers a motion, so the next restart is its beginning
  return true;
}

// Takes the new model's time as the starting point, so that a fraction lower than the old model's
// doesn't count as a restart. With `isMotionTriggered`, Due then skips the first restart, as it is
// the motion's beginning.
void IdleAnimationTimer::Restart(const Engine::AnimatorState& state, bool isMotionTriggered) {
  skipNextExecution = isMotionTriggered;
  Watch(state);
}

void IdleAnimationTimer::Watch(const Engine::AnimatorState& state) {
  lastFraction = state.normalisedTime - std::floor(state.normalisedTime);
}

}  // namespace QIV::Metagame
