#include "engine/animate/animation.h"

#include "engine/animate/animator.h"
#include "engine/animate/skeleton.h"
#include "engine/animate/tween.h"
#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace Engine {

namespace {
struct Running {
  std::vector<Ref<Animator>> animators;
  std::vector<Ref<Skeleton>> skeletons;
};
}  // namespace

// Adds an animator or skeleton when it is enabled. Step removes it after it was disabled.
template <class T>
void Animation::Add(std::vector<Ref<T>>& list, T& one) {
  if (!std::exchange(one.listed, true)) list.push_back(&one);
}
void Animation::Add(Animator& one) { Add(State::Part<Running>().animators, one); }
void Animation::Add(Skeleton& one) { Add(State::Part<Running>().skeletons, one); }

template <class T>
void Animation::Step(std::vector<Ref<T>>& list, double seconds) {
  for (std::size_t i = 0; i < list.size(); ++i)  // the list may grow during the loop
    if (T* one = list[i].Get(); one && one->ActiveAndEnabled()) one->Step(seconds);
  std::erase_if(list, [](auto& ref) {
    T* one = ref.Get();
    if (one && !one->ActiveAndEnabled()) one->listed = false;
    return !one || !one->listed;
  });
}

void Animation::Step() {
  const double seconds = static_cast<double>(Frame::Delta());
  Tween::Step();
  auto& running = State::Part<Running>();
  Step(running.animators, seconds);
  Step(running.skeletons, seconds);
}

}  // namespace Engine
