/*
 * Both behaviours measure an offset once, in Created, and in LateUpdate add it to the followed
 * object's local position, so the arrangement at creation is kept; the rotation and scale of that
 * object aren't used.
 */
#include "game/core/physics/move_with_transform.h"

namespace Vexo {

ENGINE_REGISTER(MoveColliderOffsetWithTransform, MoveBodyWithTransform);

void MoveColliderOffsetWithTransform::Created() {
  offset = colliderToMove->centre - transformToFollow->GetTransform().LocalPosition();
}
void MoveColliderOffsetWithTransform::LateUpdate() {
  colliderToMove->centre = offset + transformToFollow->GetTransform().LocalPosition();
}

void MoveBodyWithTransform::Created() {
  offset = GetTransform().Position() - transformToFollow->GetTransform().LocalPosition();
}
void MoveBodyWithTransform::LateUpdate() {
  GetTransform().SetPosition(offset + transformToFollow->GetTransform().LocalPosition());
}

}  // namespace Vexo
