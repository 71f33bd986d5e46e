// Finds what a moving circle hits, and moves all bodies.
#pragma once
#include "engine/physics/body.h"
#include "engine/physics/collider.h"

namespace Engine {

/// What a moving circle hits first, as found by Physics::Sweep.
struct SweepHit {
  Collider* collider = nullptr;  // null: nothing is in the way
  float distance = endless;      // how far the circle can move
  Vec2 point{0}, normal{0};      // where the circle touches, and the surface normal there

  explicit operator bool() const { return collider; }
};

class Physics {
 public:
  static constexpr float gravity = 9.81f;

  /// Finds the nearest collider or trigger that a moving circle touches. `layers` has a bit for each layer
  /// that counts. By default, colliders that the circle already overlaps at the start are skipped.
  static SweepHit Sweep(Vec2 from, Vec2 direction, float radius, float distance = endless,
                        std::uint32_t layers = ~0u, IfOverlapping ifOverlapping = IfOverlapping::Skip);

  /// Moves all bodies, then reports their contacts. Called after the behaviours' PhysicsStep.
  static void Step(float seconds);
};

}  // namespace Engine
