// Moves an object by its velocity and by gravity.
#pragma once
#include "engine/scene/behaviour.h"

namespace Engine {

class Collider;

/// Without gravity, a dynamic body flies straight and keeps its speed when it bounces. With gravity, it falls
/// and loses speed at each bounce. Even a fast body never tunnels. A body's solid colliders must be circles.
class Body : public Behaviour {
 public:
  static void Describe(Description<Body>& d) {
    d.Base<Behaviour>().Fields<&Body::dynamic, &Body::gravityScale, &Body::mass, &Body::bounce>();
  }

  bool IsDynamic() const { return dynamic; }
  /// A body that isn't dynamic is moved by its transform alone.
  void SetDynamic(bool value);
  float GravityScale() const { return gravityScale; }
  void SetGravityScale(float value) { gravityScale = value; }

  /// In units per second.
  Vec2 Velocity() const { return velocity; }
  void SetVelocity(Vec2 value);
  /// Changes the velocity by impulse / mass. The mass doesn't depend on the colliders.
  void AddImpulse(Vec2 impulse) { SetVelocity(velocity + impulse / mass); }
  /// Changes the angular velocity by torque / mass.
  void AddTorque(float torque);
  /// Stops the body, even under gravity, until it is pushed or becomes dynamic again.
  void Sleep();
  bool Moves() const {
    return dynamic && !asleep && (velocity != Vec2(0) || gravityScale != 0 || angularVelocity != 0);
  }

  void Created() override;
  void Enabled() override;
  void Disabled() override;
  void Destroyed() override;

 private:
  friend class Collider;
  friend class Mover;
  bool dynamic = true, asleep = false;
  float gravityScale = 0, mass = 1;
  float bounce = 0.8f;  // fraction of its speed that a falling body keeps in a bounce
  Vec2 velocity{0};
  float angularVelocity = 0;         // radians per second
  std::vector<Collider*> colliders;  // the enabled ones
};

}  // namespace Engine
