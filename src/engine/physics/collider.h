// A shape that others can hit or overlap.
#pragma once
#include "engine/physics/shape.h"
#include "engine/scene/behaviour.h"

namespace Engine {

class Body;
class Collider;

/// Tells behaviours, even disabled ones, about collisions of their object's colliders. The functions are
/// called after a physics step has moved all bodies, so they may move or destroy any object.
class ITouchListener {
 public:
  virtual ~ITouchListener() = default;
  /// Two colliders overlap, and at least one is a trigger. Also called when either is enabled while they
  /// overlap.
  virtual void TriggerEntered(Collider&) {}
  /// Two colliders no longer overlap. Also called immediately when one of them is disabled or destroyed.
  virtual void TriggerLeft(Collider&) {}
  /// Two solid colliders have bounced off each other.
  virtual void Contact(Collider&) {}
};

/// A box or, if `size` is 0, a circle. It belongs to the nearest body: on its own object, or else on an
/// ancestor. The layer of its own object decides what it collides with.
class Collider : public Behaviour {
 public:
  static void Describe(Description<Collider>& d) {
    d.Base<Behaviour>()
        .Fields<&Collider::radius, &Collider::size, &Collider::offset, &Collider::trigger>()
        .Changed<&Collider::FieldsChanged>();
  }

  float Radius() const { return radius; }
  void SetRadius(float value);
  Vec2 Size() const { return size; }
  void SetSize(Vec2 value);
  Vec2 Offset() const { return offset; }
  bool IsTrigger() const { return trigger; }
  void SetTrigger(bool value);

  /// The current shape, in world space.
  Engine::Shape Shape() const;
  Vec2 Centre() const { return Shape().centre; }
  Box Bounds() const { return Shape().Bounds(); }
  Engine::Body* Body() const { return body; }
  /// The colliders that TriggerEntered has reported and TriggerLeft hasn't.
  const std::vector<Collider*>& Overlapping() const { return overlapping; }

  void Enabled() override;
  void Disabled() override;

 private:
  friend class Body;
  friend class Mover;
  friend class Space;
  using Callback = void (ITouchListener::*)(Collider&);
  void FieldsChanged();
  void MarkChanged();
  void UpdateBody();
  bool IsOverlapping(const Collider& other) const {
    return std::find(overlapping.begin(), overlapping.end(), &other) != overlapping.end();
  }
  bool IsInSpace() const { return cacheIndex >= 0; }
  void BeginOverlap(Collider& other);
  void EndOverlap(Collider& other);
  void NotifyListeners(Callback callback, Collider& other, bool whileOverlapping);

  float radius = 0.5f;
  Vec2 size{0}, offset{0};
  bool trigger = false;

  Engine::Body* body = nullptr;
  int cacheIndex = -1;           // index in Space; -1 while disabled
  std::uint32_t activation = 0;  // a new number each time the collider is enabled; 0 while disabled
  std::vector<Collider*> overlapping;
};

}  // namespace Engine
