#include "game/debug/hud/hud_widget.h"

ENGINE_REGISTER(DragComponent);

void DragComponent::Created() {
  Get<Engine::EventTrigger>()->OnDrag.Add(Engine::Listen<&DragComponent::MoveWithFinger>(this));
}

// Position and movement are both in pixels, as the canvas of the debug menu has no camera.
void DragComponent::MoveWithFinger(const Engine::Pointer& pointer) {
  GetTransform().SetPosition(GetTransform().Position() + Engine::Vec3(pointer.movement, 0));
}
