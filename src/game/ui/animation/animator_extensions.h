// Helpers for state machines and for figures that play clips.
#pragma once
#include "engine/animate/animator.h"

/// A condition for routines: co_await Engine::Until(AnimatorExtensions::WaitForAnimation(figure, "wave", 1)).
/// Takes at least two frames, and ends when the figure is destroyed.
class WaitForAnimation {
 public:
  /// With weight -1, waits until the clip has reached `time` (0 to 1) or stopped. With a weight below 0.5,
  /// waits until the clip has faded out to this weight. With a higher weight, waits until it has faded in to
  /// this weight.
  WaitForAnimation(Engine::SceneObject* figure, std::string clip, float time, float weight);
  const std::string& Name() const { return name; }
  /// Whether the wait is over.
  bool operator()() const;

 private:
  Engine::Ref<Engine::SceneObject> figure;
  std::string name;
  float time, weight;
  std::uint32_t startFrame;
};

namespace AnimatorExtensions {

bool HasParameter(const Engine::Animator& animator, std::string_view name);
bool HasParameterOfType(const Engine::Animator& animator, std::string_view name, Engine::Machine::Kind type);

/// Sets the parameter as soon as the animator runs. Gives up if `host` becomes inactive before that.
void SetAnimationTriggerCachedIfNeeded(Engine::Behaviour& host, Engine::Animator& animator, std::string name);
void SetAnimationFloatCachedIfNeeded(Engine::Behaviour& host, Engine::Animator& animator, std::string name,
                                     float value);

::WaitForAnimation WaitForAnimation(Engine::SceneObject* figure, std::string clip, float time);
::WaitForAnimation WaitForAnimationWeight(Engine::SceneObject* figure, std::string clip, float weight);

}  // namespace AnimatorExtensions
