#include "game/debug/hud/hud_widget.h"

ENGINE_REGISTER(DragComponent);

void DragComponent::Created() {
  Get<Engine::EventTrigger>()->OnDrag.Add(Engine::Listen<&DragComponent::Dragged>(this));
}

// On a canvas without a camera, world positions are pixels.
void DragComponent::Dragged(const Engine::Pointer& pointer) {
  GetTransform().SetPosition(GetTransform().Position() + Engine::Vec3(pointer.movement, 0));
}
