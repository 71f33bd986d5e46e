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

std::span<const Mat4> SkinnedRenderer::Pose() {
  const std::span<const Mat4> rests = Mesh() ? Mesh()->Bones() : std::span<const Mat4>();
  pose.assign(rests.size(), Mat4(1));
  const Mat4 fromWorld = parents.empty() ? glm::affineInverse(GetTransform().ToWorld()) : Mat4(1);
  for (std::size_t i = 0; i < std::min(rests.size(), bones.size()); ++i) {
    if (!bones[i]) continue;
    const Transform& bone = bones[i]->GetTransform();
    if (parents.empty()) {
      pose[i] = fromWorld * bone.ToWorld() * rests[i];
      continue;
    }
    pose[i] = glm::affineInverse(rests[i]) * LocalMatrix(bone) * rests[i];
    if (i < parents.size() && static_cast<std::size_t>(parents[i]) < i)
      pose[i] = pose[static_cast<std::size_t>(parents[i])] * pose[i];
  }
  return pose;
}

Vec3 SkinnedRenderer::Carried(const SceneObject& bone, Vec3 point) {
  const std::span<const Mat4> moved = Pose();
  for (std::size_t i = 0; i < std::min(moved.size(), bones.size()); ++i)
    if (bones[i].Get() == &bone) return Vec3(moved[i] * Vec4(point, 1));
  return point;
}

void SkinnedRenderer::Draw(DrawList& list) {
  const Mat4& toWorld = GetTransform().ToWorld();
  if (!Mesh() || glm::determinant(glm::mat3(toWorld)) == 0) return;
  const float unit = glm::length(Vec3(toWorld[1]));
  const bool small = coarseMesh && unit < coarseBelow * list.View().PixelAt(Vec3(toWorld[3]));
  const std::span<const Mat4> moved = Pose();
  for (int slot = 0; slot < Slots(); ++slot) {
    DrawItem item = Item(list, slot);
    item.bones = moved;
    list.Add(item, small ? *coarseMesh : *Mesh(), 0, toWorld, GetColour(), Light());
  }
}

}  // namespace Engine
