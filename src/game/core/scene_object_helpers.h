// Small chores on scene objects.
#pragma once
#include <algorithm>

#include "game/core/scene_behaviour.h"

namespace Vexo {

/// Stays at its distance from the parent, however that turns or grows.
class KeepRelativePositionToParent : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<KeepRelativePositionToParent>& d) {
    d.Base<SceneBehaviour>().Fields<&KeepRelativePositionToParent::noRotationInWorldspace>();
  }
  void Started() override;
  void LateUpdate() override;

 private:
  bool noRotationInWorldspace = false;  // sets it upright once, at its start
  Engine::Ref<Engine::SceneObject> target;
  Engine::Vec3 offset{0};
};

/// Switches another object on and off with itself.
class MirrorActiveState : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<MirrorActiveState>& d) {
    d.Base<SceneBehaviour>().Fields<&MirrorActiveState::target>();
  }
  void Enabled() override;
  void Disabled() override;

 private:
  Engine::Ref<Engine::SceneObject> target;
};

namespace ComponentUtilities {
/// There is at least one object, and each has a T.
template <class T, class Objects>
bool AreSharingTheSameComponent(const Objects& objects) {
  return !objects.empty() && std::all_of(objects.begin(), objects.end(), [](const auto& object) {
    return object && object->template Get<T>();
  });
}
}  // namespace ComponentUtilities

}  // namespace Vexo
