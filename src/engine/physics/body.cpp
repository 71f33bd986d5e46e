#include "engine/physics/body.h"

#include "engine/physics/mover.h"

namespace Engine {

ENGINE_REGISTER(Body);

void Body::Created() {
  std::vector<Collider*> older;  // created before this body
  Object().GetAllBelow(older);
  for (Collider* collider : older) collider->FindBody();
}
void Body::Enabled() { Mover::Current().bodies.push_back(this); }
void Body::Disabled() { std::erase(Mover::Current().bodies, this); }
void Body::Destroyed() {
  for (Collider* collider : colliders) collider->body = nullptr;
}

void Body::SetDynamic(bool value) {
  if (value && !dynamic) asleep = false;
  dynamic = value;
}
void Body::SetVelocity(Vec2 value) {
  velocity = value;
  asleep = asleep && value == Vec2(0);
}
void Body::AddTorque(float torque) {
  spin += torque / mass;
  asleep = false;
}
void Body::Sleep() {
  velocity = Vec2(0);
  spin = 0;
  asleep = true;
}

}  // namespace Engine
