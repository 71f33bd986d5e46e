#include "game/ui/animation/anim_parameter_setter.h"

#include "engine/base/random.h"
#include "engine/scene/world.h"
#include "engine/ui/rect.h"
#include "game/ui/animation/animator_extensions.h"

namespace Vexo::Animation {

ENGINE_REGISTER(AnimParameterSetter, RandomizeInitialAnimationTime, AnimationEventHelper);

namespace {
/// Gives the object the size and position of its parent.
void FillParent(Engine::SceneObject& object) {
  Engine::Rect* rect = Engine::Rect::Of(object);
  if (!rect) rect = &object.Add<Engine::Rect>();
  object.GetTransform().SetLocalPosition({0, 0, 0});
  object.GetTransform().SetLocalScale({1, 1, 1});
  rect->SetAnchors({0, 0}, {1, 1});
  rect->SetOffsets({0, 0}, {0, 0});
}
}  // namespace

void AnimParameterSetter::Describe(Engine::Description<AnimParameterSetter>& d) {
  using A = AnimParameterSetter;
  // Unless content sets `animator`, it is the Animator of the same object. If content sets the flag
  // CreateHolderForAnim, the next update calls the operation CreateHolderForAnimation.
  d.Base<SceneBehaviour>()
      .FieldsFromSameObject<&A::animator>()
      .Fields<&A::parameterName, &A::value, &A::hasRestartFeature, &A::CreateHolderForAnim, &A::onAnimEnded,
              &A::onAnimEndedDetailed>()
      .Operations<&A::SetTrigger, &A::SetValue, &A::ClearValue, &A::AnimationEnded,
                  &A::AnimationEndedForFadeIn, &A::CreateHolderForAnimation>();
}

void AnimParameterSetter::Enabled() {
  ClearValue();  // disabling the animator has cleared its parameters
  if (hasRestartFeature)
    StartRoutine(RestartAnimator());
  else if (animator)
    AnimationEnded();
}

// Writes `value` to the animator if it has changed, and fires the triggers that have waited for this update.
void AnimParameterSetter::Update() {
  hasUpdatedSinceEnabled = true;
  WriteValueIfChanged();
  CreateHolderIfRequested();  // a trigger may start a clip that moves this holder
  for (const std::string& trigger : triggerQueue) animator->SetTrigger(trigger);
  triggerQueue.clear();
}

void AnimParameterSetter::WriteValueIfChanged() {
  if (hasHandledValue && previousValue == value) return;
  hasHandledValue = true;
  // If the parameter is a trigger, there is no value to write: only SetTrigger fires it.
  using AnimatorExtensions::HasParameterOfType;
  const bool isTrigger = HasParameterOfType(*animator, parameterName, Engine::Machine::Kind::Trigger);
  if (!isTrigger) animator->Set(parameterName, value);
  previousValue = value;
}

void AnimParameterSetter::CreateHolderIfRequested() {
  if (CreateHolderForAnim) CreateHolderForAnimation();  // clears the flag
}

void AnimParameterSetter::SetTrigger(std::string_view triggerName) {
  if (triggerName.empty()) triggerName = parameterName;
  if (!hasUpdatedSinceEnabled) {
    triggerQueue.emplace_back(triggerName);  // the next update fires the trigger
    return;
  }
  CreateHolderIfRequested();  // the trigger may start a clip that moves this holder
  animator->SetTrigger(triggerName);
}

void AnimParameterSetter::CreateHolderForAnimation() {
  CreateHolderForAnim = false;  // makes the holder only once
  if (Object().Children().size() != 1) return Engine::Log::Warning("Wrong child count for holder!");
  if (Object().Child("Content")) return Engine::Log::Warning("Content already exists!");
  Engine::SceneObject& child = *Object().Children().front();
  Engine::SceneObject& holder = Engine::World::Current().Make("Content", &Object());
  FillParent(holder);
  child.SetParent(&holder, /*keepWorld=*/false);
  FillParent(child);
}

void AnimParameterSetter::AnimationEnded() {
  onAnimEnded();
  onAnimEndedDetailed(value);
}

Engine::Routine AnimParameterSetter::RestartAnimator() {
  static const auto isRestarted = Engine::Animator::Id("IsRestarted");
  co_await Engine::Until([this] { return animator->Ready(); });
  if (!AnimatorExtensions::HasParameter(*animator, "IsRestarted")) {
    Engine::Log::Warning(LogName() + ": IsRestarted does not exist on this animatror");
    co_return;
  }
  animator->Set(isRestarted, true);
  // Wait two frames: if the state machine has already run in this one, it only sees the parameter in the
  // next.
  co_await Engine::NextFrame();
  co_await Engine::NextFrame();
  co_await Engine::Until([this] { return animator->Ready(); });  // it may have been disabled meanwhile
  animator->Set(isRestarted, false);
}

void RandomizeInitialAnimationTime::Describe(Engine::Description<RandomizeInitialAnimationTime>& d) {
  d.Base<SceneBehaviour>()
      .FieldsFromSameObject<&RandomizeInitialAnimationTime::animator>()
      .Fields<&RandomizeInitialAnimationTime::nameOfInitialState>()
      .Operations<&RandomizeInitialAnimationTime::RandomizeInitialAnimation>();
}

void RandomizeInitialAnimationTime::RandomizeInitialAnimation() {
  animator->Play(nameOfInitialState, Engine::Random::Visuals().Float());
}

void AnimationEventHelper::Describe(Engine::Description<AnimationEventHelper>& d) {
  d.Base<SceneBehaviour>()
      .Fields<&AnimationEventHelper::eventsToBeTriggered>()
      .Operations<&AnimationEventHelper::TriggerEvents>();
}

}  // namespace Vexo::Animation
