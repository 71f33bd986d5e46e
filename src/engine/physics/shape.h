// Calculates where circles and boxes touch, even if they move very fast. Colliders are based on this.
#pragma once
#include <limits>

#include "engine/base/math.h"

namespace Engine {

constexpr float endless = std::numeric_limits<float>::infinity();

/// A circle, or a box that may be turned, at its place in the world.
struct Shape {
  Vec2 centre{0};
  float radius = 0;
  Vec2 halfSize{0};  // half the size of a box; 0 for a circle
  Vec2 xAxis{1, 0};  // where the x axis of a box points

  bool IsCircle() const { return halfSize == Vec2(0); }
  Box Bounds() const;
  bool Overlaps(const Shape& other) const;
};

struct Impact {
  float distance = endless;
  Vec2 normal{0};  // points away from the touched surface
};

/// How to treat a shape that the moving circle already overlaps at the start.
enum class IfOverlapping {
  Skip,   // ignores the overlapped shape
  Hit,    // reports a touch with the overlapped shape, at the distance 0
  Block,  // like Hit, but ignores the overlapped shape if the circle is moving out of it
};

/// Finds where a moving circle first touches a shape. The direction must have length 1.
Impact FirstImpact(Vec2 from, Vec2 direction, float radius, const Shape& shape, IfOverlapping ifOverlapping);

}  // namespace Engine
