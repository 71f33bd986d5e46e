// A model that bends with its bones, which are plain objects moved by animation clips.
#pragma once
#include "engine/render/mesh_renderer.h"

namespace Engine {

/// `bones` names an object for each bone of the mesh. There are two ways to use these objects:
/// - Without `parents`, each object stands where its bone is, anywhere in the hierarchy.
/// - With `parents`, an object's local transform is its bone's change from the rest pose. So one clip fits
///   models of different proportions. `parents` has the index of each bone's parent, or -1. Parents come
///   before their children.
class SkinnedRenderer : public MeshRenderer {
 public:
  static void Describe(Description<SkinnedRenderer>& d);

  /// Returns how each bone has moved from its rest pose, in mesh space. Valid until the next call.
  std::span<const Mat4> SkinningMatrices();
  /// Takes a point of the mesh in its rest pose, and returns where `bone` has moved it, in mesh space.
  Vec3 MovedByBone(const SceneObject& bone, Vec3 point);
  const Asset<Engine::Mesh>& CoarseMesh() const { return coarseMesh; }

  void Draw(DrawList& list) override;

 private:
  void CalculateFromWorldTransforms(std::span<const Mat4> inverseRestPoses);
  void CalculateFromLocalTransforms(std::span<const Mat4> inverseRestPoses);

  std::vector<Ref<SceneObject>> bones;
  std::vector<int> parents;
  /// A simpler mesh with the same bones, for models that look small. It is drawn if a length of 1 in mesh
  /// space covers fewer than `coarseBelow` pixels.
  Asset<Engine::Mesh> coarseMesh;
  float coarseBelow = 100;
  std::vector<Mat4> skinningMatrices;
};

}  // namespace Engine
