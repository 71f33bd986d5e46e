#pragma once
#include <algorithm>

#include "game/core/scene_behaviour.h"

namespace Vexo {

/// Follows the parent's position at a fixed offset in the world, even if the parent turns or is scaled.
class KeepRelativePositionToParent : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<KeepRelativePositionToParent>& d) {
    d.Base<SceneBehaviour>().Fields<&KeepRelativePositionToParent::noRotationInWorldspace>();
  }
  void Started() override;
  void LateUpdate() override;

 private:
  bool noRotationInWorldspace = false;  // if true, Started sets the world rotation to 0
  Engine::Ref<Engine::SceneObject> target;
  Engine::Vec3 offset{0};
};

/// Activates and deactivates `target` together with the object that this component belongs to.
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
/// Whether there is at least one object, and each has a T.
template <class T, class Objects>
bool AreSharingTheSameComponent(const Objects& objects) {
  return !objects.empty() && std::all_of(objects.begin(), objects.end(), [](const auto& object) {
    return object && object->template Get<T>();
  });
}
}  // namespace ComponentUtilities

}  // namespace Vexo
