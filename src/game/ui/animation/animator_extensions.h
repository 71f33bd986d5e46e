// What screens often want from state machines and from figures that play clips.
#pragma once
#include "engine/animate/animator.h"

/// To be waited for: co_await Engine::Until(AnimatorExtensions::WaitForAnimation(figure, "wave", 1)).
/// It takes two frames at least, and ends when the figure is gone.
class WaitForAnimation {
 public:
  /// With weight -1 it waits until the clip has come to `time` (from 0 to 1) or plays no more; else until the
  /// clip's weight has risen to `weight`, or fallen to it when that is below 0.5.
  WaitForAnimation(Engine::SceneObject* figure, std::string clip, float time, float weight);
  const std::string& Name() const { return name; }
  /// Whether it is over.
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

/// At once, or in the first frame in which the animator runs, as long as the host is active.
void SetAnimationTriggerCachedIfNeeded(Engine::Behaviour& host, Engine::Animator& animator, std::string name);
void SetAnimationFloatCachedIfNeeded(Engine::Behaviour& host, Engine::Animator& animator, std::string name,
                                     float value);

::WaitForAnimation WaitForAnimation(Engine::SceneObject* figure, std::string clip, float time);
::WaitForAnimation WaitForAnimationWeight(Engine::SceneObject* figure, std::string clip, float weight);

}  // namespace AnimatorExtensions
