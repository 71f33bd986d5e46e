/*
 * Ties one object to another: one behaviour copies a position, the other an active state.
 */
#include "game/core/scene_object_helpers.h"

namespace Vexo {

ENGINE_REGISTER(KeepRelativePositionToParent, MirrorActiveState);

void KeepRelativePositionToParent::Started() {
  target = Object().Parent();
  // Uses world positions: a parent at (1, 0, 0) and a child at (3, 0, 0) give (2, 0, 0).
  if (target) offset = GetTransform().Position() - target->GetTransform().Position();
  if (noRotationInWorldspace) GetTransform().SetRotation({1, 0, 0, 0});
}

void KeepRelativePositionToParent::LateUpdate() {
  if (target) GetTransform().SetPosition(target->GetTransform().Position() + offset);
}

void MirrorActiveState::Enabled() {
  if (target) target->SetActive(true);
}

void MirrorActiveState::Disabled() {
  if (target) target->SetActive(false);
}

}  // namespace Vexo
