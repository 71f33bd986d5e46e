// Behaviours that keep a constant offset from another object's local position.
#pragma once
#include "engine/ui/volume.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

/// Makes the centre of a collider (an Engine::Volume) follow another object.
class MoveColliderOffsetWithTransform : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<MoveColliderOffsetWithTransform>& d) {
    using M = MoveColliderOffsetWithTransform;
    d.Base<SceneBehaviour>().Fields<&M::colliderToMove, &M::transformToFollow>();
  }
  void Created() override;
  void LateUpdate() override;

 private:
  Engine::Ref<Engine::Volume> colliderToMove;
  Engine::Ref<Engine::SceneObject> transformToFollow;
  Engine::Vec3 offset{0};
};

/// Makes its own object follow another one.
class MoveBodyWithTransform : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<MoveBodyWithTransform>& d) {
    d.Base<SceneBehaviour>().Fields<&MoveBodyWithTransform::transformToFollow>();
  }
  void Created() override;
  void LateUpdate() override;

 private:
  Engine::Ref<Engine::SceneObject> transformToFollow;
  Engine::Vec3 offset{0};
};

}  // namespace Vexo
