// A model that bends with its bones, which are plain objects that clips move.
#pragma once
#include "engine/render/mesh_renderer.h"

namespace Engine {

/// `bones` names an object for each bone of the mesh. They mean one of two things:
/// - Without `parents` each object stands where its bone is, anywhere in the hierarchy.
/// - With `parents` (the number of each bone's parent, which comes before it; -1 for none) an object's local
///   values say how far its bone has left its rest. So one clip fits models of different proportions.
class SkinnedRenderer : public MeshRenderer {
 public:
  static void Describe(Description<SkinnedRenderer>& d);

  /// How each bone has moved from its rest now, in the mesh's space. Good until the next call.
  std::span<const Mat4> Pose();
  /// Where a point of the mesh at rest is now, in the mesh's space, if it hangs on this bone.
  Vec3 Carried(const SceneObject& bone, Vec3 point);
  const Asset<Engine::Mesh>& CoarseMesh() const { return coarseMesh; }

  void Draw(DrawList& list) override;

 private:
  std::vector<Ref<SceneObject>> bones;
  std::vector<int> parents;
  /// With the same bones; drawn instead while a unit of the mesh covers fewer pixels than coarseBelow.
  Asset<Engine::Mesh> coarseMesh;
  float coarseBelow = 100;
  std::vector<Mat4> pose;
};

}  // namespace Engine
