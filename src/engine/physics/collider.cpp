#include "engine/physics/collider.h"

#include "engine/physics/body.h"
#include "engine/physics/space.h"

namespace Engine {

ENGINE_REGISTER(Collider);

Engine::Shape Collider::Shape() const {
  const Mat4& toWorld = GetTransform().ToWorld();
  const Vec2 xAxis(toWorld[0]), yAxis(toWorld[1]);
  const float scaleX = glm::length(xAxis), scaleY = glm::length(yAxis);
  Engine::Shape shape;
  shape.centre = Vec2(toWorld * Vec4(offset, 0, 1));
  if (size == Vec2(0)) {  // a circle
    shape.radius = radius * std::max(scaleX, scaleY);
  } else {
    shape.halfSize = size * Vec2(scaleX, scaleY) / 2.f;
    if (scaleX > 0) shape.xAxis = xAxis / scaleX;
  }
  return shape;
}

void Collider::SetRadius(float value) {
  radius = value;
  MarkChanged();
}
void Collider::SetSize(Vec2 value) {
  size = value;
  MarkChanged();
}
void Collider::SetTrigger(bool value) {
  trigger = value;
  MarkChanged();
}
void Collider::FieldsChanged() {
  SetEnabled(IsEnabled());  // `enabled` may be one of the changed fields
  MarkChanged();
}
void Collider::MarkChanged() {
  if (IsInSpace()) Space::Current().MarkChanged(*this);
}

// Joins the nearest body, or leaves its body if the collider is disabled.
void Collider::UpdateBody() {
  if (body) std::erase(body->colliders, this);
  body = ActiveAndEnabled() ? Object().FindInSelfOrAncestors<Engine::Body>() : nullptr;
  if (body) body->colliders.push_back(this);
}

void Collider::Enabled() {
  overlapping.reserve(8);  // allocates memory now, not during play
  Space::Current().Add(*this);
  UpdateBody();
}

void Collider::Disabled() {
  UpdateBody();              // leaves the body
  if (!IsInSpace()) return;  // the space was destroyed first
  Space::Current().Remove(*this);
  while (!overlapping.empty()) EndOverlap(*overlapping.back());
}

void Collider::BeginOverlap(Collider& other) {
  overlapping.push_back(&other);
  other.overlapping.push_back(this);
  NotifyListeners(&ITouchListener::TriggerEntered, other, /*whileOverlapping=*/true);
  other.NotifyListeners(&ITouchListener::TriggerEntered, *this, /*whileOverlapping=*/true);
}

void Collider::EndOverlap(Collider& other) {
  std::erase(overlapping, &other);
  std::erase(other.overlapping, this);
  NotifyListeners(&ITouchListener::TriggerLeft, other, /*whileOverlapping=*/false);
  other.NotifyListeners(&ITouchListener::TriggerLeft, *this, /*whileOverlapping=*/false);
}

// Calls `callback` on all ITouchListeners of this collider's object. One of them may disable a collider,
// which ends the overlap, or destroy it. The remaining listeners are only called if both colliders exist, and
// still overlap or don't, as `whileOverlapping` says.
void Collider::NotifyListeners(Callback callback, Collider& other, bool whileOverlapping) {
  const auto& behaviours = Object().Behaviours();
  for (std::size_t i = 0; i < behaviours.size(); ++i) {
    const bool hasChanged = !Alive() || !other.Alive() || IsOverlapping(other) != whileOverlapping;
    if (hasChanged) return;
    Behaviour* behaviour = behaviours[i].get();
    if (!behaviour->Alive()) continue;
    if (auto* listener = dynamic_cast<ITouchListener*>(behaviour))
      CatchAndLog(behaviour, [&] { (listener->*callback)(other); });
  }
}

}  // namespace Engine
