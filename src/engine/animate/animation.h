// Runs tweens, animators and skeletons once a frame.
#pragma once
#include <vector>

#include "engine/base/tracked.h"

namespace Engine {

class Animator;
class Skeleton;

class Animation {
 public:
  /// Advances tweens, then animators, then skeletons by the frame's time.
  static void Step();

 private:
  friend class Animator;
  friend class Skeleton;
  static void Add(Animator& animator);
  static void Add(Skeleton& skeleton);
  template <class T>
  static void AddOnce(std::vector<Ref<T>>& list, T& added);
  template <class T>
  static void StepAll(std::vector<Ref<T>>& list, double seconds);
};

}  // namespace Engine
