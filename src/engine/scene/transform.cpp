/*
 * Keeps local values and derives world values from them on demand. Setters store a local value and
 * call MarkMoved(), which marks the matrices of the whole subtree. ToWorld() later rebuilds a
 * marked matrix, going up through the parents first, and world setters convert their value to the
 * parent's space before they use the local setters.
 */
#include "engine/scene/transform.h"

#include <glm/gtc/matrix_inverse.hpp>

#include "engine/scene/scene_object.h"

namespace Engine {

const Transform* Transform::Parent() const {
  const SceneObject* parent = object.Parent();
  return parent ? &parent->GetTransform() : nullptr;
}

// Writing through these references marks no matrix, and new angles don't reach `rotation`.
Vec3& Transform::PositionField(SceneObject& o) { return o.GetTransform().position; }
Vec3& Transform::AnglesField(SceneObject& o) { return o.GetTransform().angles; }
Vec3& Transform::ScaleField(SceneObject& o) { return o.GetTransform().scale; }

void Transform::MarkMoved() {
  ++version;
  // This holds because ToWorld() on a descendant updates its ancestors first, so no matrix is
  // current below an outdated one.
  if (matrixOutdated) return;  // then the descendants' matrices are marked, too
  matrixOutdated = true;
  for (auto& child : object.Children()) child->GetTransform().MarkMoved();
}

void Transform::SetLocalPosition(Vec3 value) {
  if (layout) return layout->SetLocalPosition(value);
  position = value;
  MarkMoved();
}
void Transform::PlaceByLayout(Vec3 localPosition) {
  if (position == localPosition) return;
  position = localPosition;
  MarkMoved();
}
void Transform::PlaceByLayout(Vec3 localPosition, Quat localRotation, Vec3 localScale) {
  if (position == localPosition && rotation == localRotation && scale == localScale) return;
  position = localPosition;
  rotation = localRotation;
  angles = ToEuler(rotation);
  scale = localScale;
  MarkMoved();
}
void Transform::SetLocalRotation(Quat value) {
  rotation = glm::normalize(value);
  angles = ToEuler(rotation);
  MarkMoved();
}
void Transform::SetLocalAngles(Vec3 degrees) {
  // Kept as given: 370 stays 370, though `rotation` is the same as for 10.
  angles = degrees;
  rotation = FromEuler(degrees);
  MarkMoved();
}
void Transform::SetLocalScale(Vec3 value) {
  scale = value;
  MarkMoved();
}

const Mat4& Transform::ToWorld() const {
  UpdateLayout();  // may move the object, and so make the matrix outdated
  if (!matrixOutdated) return toWorld;
  Mat4 local = glm::mat4_cast(rotation);
  // Scaling the columns applies the scale before the rotation, along the object's own axes.
  local[0] *= scale.x;
  local[1] *= scale.y;
  local[2] *= scale.z;
  local[3] = Vec4(position, 1);
  const Transform* parent = Parent();
  toWorld = parent ? parent->ToWorld() * local : local;
  matrixOutdated = false;
  return toWorld;
}

Vec3 Transform::PointToLocal(Vec3 world) const {
  // Needs a scale other than 0 on each axis, here and in all parents, or there is no inverse.
  return Vec3(glm::affineInverse(ToWorld()) * Vec4(world, 1));
}

void Transform::SetPosition(Vec3 value) {
  const Transform* parent = Parent();
  // With an unrotated parent at x = 10 and scale 2, a world x of 14 becomes a local x of 2.
  SetLocalPosition(parent ? parent->PointToLocal(value) : value);
}

Quat Transform::Rotation() const {
  const Transform* parent = Parent();
  return parent ? parent->Rotation() * rotation : rotation;
}

void Transform::SetRotation(Quat value) {
  const Transform* parent = Parent();
  SetLocalRotation(parent ? glm::inverse(parent->Rotation()) * value : value);
}

Vec3 Transform::Scale() const {
  const Transform* parent = Parent();
  return parent ? parent->Scale() * scale : scale;
}

void Transform::LookAt(Vec3 point, Vec3 up) {
  const Vec3 toPoint = point - Position();
  // Closer than about 1e-6 there is no usable direction, so the rotation stays.
  if (glm::dot(toPoint, toPoint) < 1e-12f) return;
  const Vec3 forward = glm::normalize(toPoint);
  if (glm::length(glm::cross(up, forward)) < 1e-5f)  // parallel: any other direction will do
    up = std::fabs(forward.z) < 0.9f ? Vec3(0, 0, 1) : Vec3(0, 1, 0);
  SetRotation(glm::quatLookAtLH(forward, up));
}

}  // namespace Engine
