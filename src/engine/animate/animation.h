// Step 9 of the frame: tweens, animators and skeletons.
#pragma once
#include <vector>

#include "engine/base/tracked.h"

namespace Engine {

class Animator;
class Skeleton;

class Animation {
 public:
  /// Tweens, then state machines, then skeletons, with all that their clips call. Takes the time of the
  /// frame.
  static void Step();

 private:
  friend class Animator;
  friend class Skeleton;
  static void Add(Animator& animator);
  static void Add(Skeleton& skeleton);
  template <class T>
  static void Add(std::vector<Ref<T>>& list, T& one);
  template <class T>
  static void Step(std::vector<Ref<T>>& list, double seconds);
};

}  // namespace Engine
