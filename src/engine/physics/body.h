// Moves an object by its velocity and by gravity.
#pragma once
#include "engine/scene/behaviour.h"

namespace Engine {

class Collider;

/// Without gravity a dynamic body flies straight and is reflected by solid colliders; with it, it falls and
/// loses speed at each bounce. It never tunnels, at any speed. Its own solid colliders have to be circles.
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

  /// In units a second.
  Vec2 Velocity() const { return velocity; }
  void SetVelocity(Vec2 value);
  /// Changes the velocity by impulse / mass. The mass doesn't depend on the colliders.
  void AddImpulse(Vec2 impulse) { SetVelocity(velocity + impulse / mass); }
  /// The same for the angular velocity.
  void AddTorque(float torque);
  /// Stops the body, even under gravity, until it is pushed or becomes dynamic again.
  void Sleep();
  bool Moves() const { return dynamic && !asleep && (velocity != Vec2(0) || gravityScale != 0 || spin != 0); }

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
  float spin = 0;                    // radians a second
  std::vector<Collider*> colliders;  // the enabled ones
};

}  // namespace Engine
