#include "engine/render/skinned_renderer.h"

#include "engine/render/draw_list.h"

#include <glm/gtc/matrix_inverse.hpp>

namespace Engine {

ENGINE_REGISTER(SkinnedRenderer);

namespace {
Mat4 LocalMatrix(const Transform& transform) {
  Mat4 local = glm::mat4_cast(transform.LocalRotation());
  for (int axis = 0; axis < 3; ++axis) local[axis] *= transform.LocalScale()[axis];
  local[3] = Vec4(transform.LocalPosition(), 1);
  return local;
}
}  // namespace

void SkinnedRenderer::Describe(Description<SkinnedRenderer>& d) {
  using S = SkinnedRenderer;
  d.Base<MeshRenderer>().Fields<&S::bones, &S::parents, &S::coarseMesh, &S::coarseBelow>();
}

std::span<const Mat4> SkinnedRenderer::SkinningMatrices() {
  const std::span<const Mat4> inverseRestPoses =
      Mesh() ? Mesh()->InverseRestPoses() : std::span<const Mat4>();
  skinningMatrices.assign(inverseRestPoses.size(), Mat4(1));
  // The objects can move the bones in two ways. Content chooses by setting `parents` or not.
  if (parents.empty())
    CalculateFromWorldTransforms(inverseRestPoses);
  else
    CalculateFromLocalTransforms(inverseRestPoses);
  return skinningMatrices;
}

/// Used if content doesn't set `parents`: each object in `bones` stands where its bone is.
void SkinnedRenderer::CalculateFromWorldTransforms(std::span<const Mat4> inverseRestPoses) {
  const Mat4 worldToMesh = glm::affineInverse(GetTransform().ToWorld());
  for (std::size_t i = 0; i < std::min(inverseRestPoses.size(), bones.size()); ++i) {
    if (!bones[i]) continue;
    const Mat4& meshToBone = inverseRestPoses[i];
    const Mat4& boneToWorld = bones[i]->GetTransform().ToWorld();
    skinningMatrices[i] = worldToMesh * boneToWorld * meshToBone;
  }
}

/// Used if content sets `parents`: the local transform of each object in `bones` is the bone's change from
/// its rest pose. So one clip fits models of different proportions.
void SkinnedRenderer::CalculateFromLocalTransforms(std::span<const Mat4> inverseRestPoses) {
  for (std::size_t i = 0; i < std::min(inverseRestPoses.size(), bones.size()); ++i) {
    if (!bones[i]) continue;
    const Mat4& meshToBone = inverseRestPoses[i];
    const Mat4 boneToMesh = glm::affineInverse(meshToBone);
    const Mat4 changeFromRestPose = LocalMatrix(bones[i]->GetTransform());
    // From right to left: takes a point of the mesh to the bone, moves it there, and takes it back.
    const Mat4 ownMovement = boneToMesh * changeFromRestPose * meshToBone;
    // The bone also moves with its parent, whose matrix is complete, as parents come before their children.
    const int parent = i < parents.size() ? parents[i] : -1;
    const bool hasParent = parent >= 0 && parent < static_cast<int>(i);
    skinningMatrices[i] =
        hasParent ? skinningMatrices[static_cast<std::size_t>(parent)] * ownMovement : ownMovement;
  }
}

Vec3 SkinnedRenderer::MovedByBone(const SceneObject& bone, Vec3 point) {
  const std::span<const Mat4> matrices = SkinningMatrices();
  for (std::size_t i = 0; i < std::min(matrices.size(), bones.size()); ++i)
    if (bones[i].Get() == &bone) return Vec3(matrices[i] * Vec4(point, 1));
  return point;
}

void SkinnedRenderer::Draw(DrawList& list) {
  const Mat4& toWorld = GetTransform().ToWorld();
  const bool isFlat = glm::determinant(glm::mat3(toWorld)) == 0;  // the matrix has no inverse
  if (!Mesh() || isFlat) return;
  // Draws a simpler mesh if a length of 1 in mesh space covers fewer than `coarseBelow` pixels.
  const float scale = glm::length(Vec3(toWorld[1]));
  const bool useCoarseMesh = coarseMesh && scale < coarseBelow * list.View().PixelSizeAt(Vec3(toWorld[3]));
  const std::span<const Mat4> matrices = SkinningMatrices();
  for (int slot = 0; slot < SlotCount(); ++slot) {
    DrawItem item = MakeItem(list, slot);
    item.bones = matrices;
    list.AddMesh(item, useCoarseMesh ? *coarseMesh : *Mesh(), /*part=*/0, toWorld, GetColour(), Additive());
  }
}

}  // namespace Engine
