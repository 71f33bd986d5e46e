#include "engine/animate/animation.h"

#include "engine/animate/animator.h"
#include "engine/animate/skeleton.h"
#include "engine/animate/tween.h"
#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace Engine {

namespace {
struct ActiveAnimations {
  std::vector<Ref<Animator>> animators;
  std::vector<Ref<Skeleton>> skeletons;
};
}  // namespace

// Adds an animator or skeleton when it is enabled. StepAll removes it after it was disabled.
template <class T>
void Animation::AddOnce(std::vector<Ref<T>>& list, T& added) {
  if (added.isListed) return;
  added.isListed = true;
  list.push_back(&added);
}
void Animation::Add(Animator& animator) { AddOnce(State::Get<ActiveAnimations>().animators, animator); }
void Animation::Add(Skeleton& skeleton) { AddOnce(State::Get<ActiveAnimations>().skeletons, skeleton); }

template <class T>
void Animation::StepAll(std::vector<Ref<T>>& list, double seconds) {
  for (std::size_t i = 0; i < list.size(); ++i)  // the list may grow during the loop
    if (T* animation = list[i].Get(); animation && animation->ActiveAndEnabled()) animation->Step(seconds);
  // Drops those that are disabled by now. AddOnce lists them again when they are enabled.
  std::erase_if(list, [](auto& ref) {
    T* animation = ref.Get();
    if (!animation) return true;
    animation->isListed = animation->ActiveAndEnabled();
    return !animation->isListed;
  });
}

void Animation::Step() {
  const double seconds = static_cast<double>(Frame::Delta());
  Tween::Step();
  auto& active = State::Get<ActiveAnimations>();
  StepAll(active.animators, seconds);
  StepAll(active.skeletons, seconds);
}

}  // namespace Engine
