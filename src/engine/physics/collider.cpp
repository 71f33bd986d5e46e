#include "engine/physics/collider.h"

#include "engine/physics/body.h"
#include "engine/physics/space.h"

namespace Engine {

ENGINE_REGISTER(Collider);

Engine::Shape Collider::Shape() const {
  const Mat4& toWorld = GetTransform().ToWorld();
  const Vec2 x(toWorld[0]), y(toWorld[1]);
  const float wide = glm::length(x), high = glm::length(y);
  Engine::Shape shape;
  shape.centre = Vec2(toWorld * Vec4(offset, 0, 1));
  if (size == Vec2(0)) {
    shape.radius = radius * std::max(wide, high);
  } else {
    shape.half = size * Vec2(wide, high) / 2.f;
    if (wide > 0) shape.right = x / wide;
  }
  return shape;
}

void Collider::SetRadius(float value) {
  radius = value;
  Reshaped();
}
void Collider::SetSize(Vec2 value) {
  size = value;
  Reshaped();
}
void Collider::SetTrigger(bool value) {
  trigger = value;
  Reshaped();
}
void Collider::FieldsChanged() {
  SetEnabled(IsEnabled());
  Reshaped();
}
void Collider::Reshaped() {
  if (place >= 0) Space::Current().Reshaped(*this);
}

void Collider::FindBody() {
  if (body) std::erase(body->colliders, this);
  body = ActiveAndEnabled() ? Object().GetAbove<Engine::Body>() : nullptr;
  if (body) body->colliders.push_back(this);
}

void Collider::Enabled() {
  inside.reserve(8);  // allocates memory now, not during play
  Space::Current().Add(*this);
  FindBody();
}

void Collider::Disabled() {
  FindBody();
  if (place < 0) return;
  Space::Current().Remove(*this);
  while (!inside.empty()) EndOverlap(*inside.back());
}

void Collider::BeginOverlap(Collider& other) {
  inside.push_back(&other);
  other.inside.push_back(this);
  Tell(&ITouchListener::TriggerEntered, other);
  other.Tell(&ITouchListener::TriggerEntered, *this);
}

void Collider::EndOverlap(Collider& other) {
  std::erase(inside, &other);
  std::erase(other.inside, this);
  Tell(&ITouchListener::TriggerLeft, other);
  other.Tell(&ITouchListener::TriggerLeft, *this);
}

void Collider::Tell(Call call, Collider& other) {
  const bool held = call == &ITouchListener::TriggerEntered;
  const auto& behaviours = Object().Behaviours();
  // Skips the remaining listeners if one of them has changed whether the colliders overlap.
  for (std::size_t i = 0; i < behaviours.size() && Alive() && other.Alive() && Holds(other) == held; ++i) {
    Behaviour* behaviour = behaviours[i].get();
    if (!behaviour->Alive()) continue;
    if (auto* listener = dynamic_cast<ITouchListener*>(behaviour))
      Guarded(behaviour, [&] { (listener->*call)(other); });
  }
}

}  // namespace Engine
