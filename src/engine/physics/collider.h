// What can be touched.
#pragma once
#include "engine/physics/shape.h"
#include "engine/scene/behaviour.h"

namespace Engine {

class Body;
class Collider;

/// For behaviours: the collisions of their object's colliders. Calls come after the movement of a physics
/// step, also to a disabled behaviour; they may change anything.
class ITouchListener {
 public:
  virtual ~ITouchListener() = default;
  /// Two overlap, and at least one is a trigger. Also for what lies inside when either is switched on.
  virtual void TriggerEntered(Collider&) {}
  /// Also when either is switched off or destroyed, inside that call.
  virtual void TriggerLeft(Collider&) {}
  /// Two solid ones have bounced off each other.
  virtual void Contact(Collider&) {}
};

/// A circle, or with a size a box. It belongs to the body on its object or the nearest one above. Its
/// object's layer decides what it collides with.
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

  /// In the world, as it is now.
  Engine::Shape Shape() const;
  Vec2 Centre() const { return Shape().centre; }
  Box Bounds() const { return Shape().Bounds(); }
  Engine::Body* Body() const { return body; }
  /// What it overlaps, if either is a trigger, as its listeners have heard.
  const std::vector<Collider*>& Inside() const { return inside; }

  void Enabled() override;
  void Disabled() override;

 private:
  friend class Body;
  friend class Mover;
  friend class Space;
  using Call = void (ITouchListener::*)(Collider&);
  void FieldsChanged();
  void Reshaped();
  void FindBody();
  bool Holds(const Collider& other) const {
    return std::find(inside.begin(), inside.end(), &other) != inside.end();
  }
  void Meet(Collider& other);
  void Part(Collider& other);
  void Tell(Call call, Collider& other);

  float radius = 0.5f;
  Vec2 size{0}, offset{0};
  bool trigger = false;

  Engine::Body* body = nullptr;
  int place = -1;           // in space, while it is on
  std::uint32_t since = 0;  // a new number each time it is switched on
  std::vector<Collider*> inside;
};

}  // namespace Engine
