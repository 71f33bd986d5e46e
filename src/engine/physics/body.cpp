/*
 * Keeps the links between a body, its colliders and the Mover's list up to date, and decides what
 * wakes a sleeping body.
 */
#include "engine/physics/body.h"

#include "engine/physics/mover.h"

namespace Engine {

ENGINE_REGISTER(Body);

void Body::Created() {
  std::vector<Collider*> existingColliders;  // created before this body
  Object().FindAllInSubtree(existingColliders);
  for (Collider* collider : existingColliders) collider->UpdateBody();
}
void Body::Enabled() { Mover::Current().bodies.push_back(this); }
void Body::Disabled() { std::erase(Mover::Current().bodies, this); }
void Body::Destroyed() {
  // Colliders can outlive the body, and would keep a dangling pointer.
  for (Collider* collider : colliders) collider->body = nullptr;
}

void Body::SetDynamic(bool value) {
  // Only the change to dynamic wakes the body; setting true again lets it sleep.
  if (value && !dynamic) asleep = false;
  dynamic = value;
}
void Body::SetVelocity(Vec2 value) {
  velocity = value;
  if (value != Vec2(0)) asleep = false;
}
void Body::AddTorque(float torque) {
  angularVelocity += torque / mass;
  asleep = false;
}
void Body::Sleep() {
  velocity = Vec2(0);
  angularVelocity = 0;
  asleep = true;
}

}  // namespace Engine
