/*
 * Sets one animator parameter, and remembers whether it was set as a bool or a trigger. When the
 * clip reports its end, that state decides which value the listeners get.
 */
#include "game/ui/animation/ui_animation_helper.h"

#include "game/util/string_extension.h"

namespace Vexo {

ENGINE_REGISTER(UIAnimationHelper);

void UIAnimationHelper::Describe(Engine::Description<UIAnimationHelper>& d) {
  d.Base<SceneBehaviour>()
      .Fields<&UIAnimationHelper::animationParameterName>()
      .FieldsFromSameObject<&UIAnimationHelper::animator>()
      .Operations<&UIAnimationHelper::OnAnimationEnded>();
}

void UIAnimationHelper::SetAnimationParameterValue(bool value) {
  currentState = State::SetBool;
  animator->Set(animationParameterName, value);
}

void UIAnimationHelper::SetAnimationTrigger() {
  currentState = State::SetTrigger;
  animator->SetTrigger(animationParameterName);
}

void UIAnimationHelper::OnAnimationEnded() {
  // Returns to Idle before the listeners run, so a listener can start the next animation without
  // its state being overwritten. A second end event finds Idle and calls nobody.
  const State ended = std::exchange(currentState, State::Idle);
  if (ended == State::SetTrigger) AnimationEnded.CallListeners(false);
  if (ended == State::SetBool) AnimationEnded.CallListeners(animator->Get<bool>(animationParameterName));
}

std::string UIAnimationHelper::ToString() const {
  return StringExtension::ToText(currentState) + ' ' + animationParameterName + ' ' +
         std::to_string(AnimationEnded.ListenerCount());
}

}  // namespace Vexo
