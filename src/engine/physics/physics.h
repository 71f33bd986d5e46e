// Circle sweeps, and the physics step.
#pragma once
#include "engine/physics/body.h"
#include "engine/physics/collider.h"

namespace Engine {

struct SweepHit {
  Collider* collider = nullptr;  // none: nothing is in the way
  float distance = endless;      // that the circle can go
  Vec2 point{0}, normal{0};      // where it touches, and out of what it touches

  explicit operator bool() const { return collider; }
};

class Physics {
 public:
  static constexpr float gravity = 9.81f;

  /// The nearest collider that a circle touches on its way, triggers too. `layers` has a bit for each layer
  /// that counts. One that contains the start is skipped, or hit at distance 0.
  static SweepHit Sweep(Vec2 from, Vec2 direction, float radius, float distance = endless,
                        std::uint32_t layers = ~0u, Holding holding = Holding::Skip);

  /// For the frame, after the behaviours' PhysicsStep: moves all bodies, then reports their contacts.
  static void Step(float seconds);
};

}  // namespace Engine
