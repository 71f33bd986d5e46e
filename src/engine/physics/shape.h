// Where circles and boxes touch: the geometry under colliders, exact at any speed.
#pragma once
#include <limits>

#include "engine/base/math.h"

namespace Engine {

constexpr float endless = std::numeric_limits<float>::infinity();

/// A circle, or a box that may be turned, at its place in the world.
struct Shape {
  Vec2 centre{0};
  float radius = 0;
  Vec2 half{0};      // of a box; 0 for a circle
  Vec2 right{1, 0};  // where the x axis of a box points

  bool Round() const { return half == Vec2(0); }
  Box Bounds() const;
  bool Overlaps(const Shape& other) const;
};

struct Impact {
  float distance = endless;
  Vec2 normal{0};  // out of what is touched
};

/// How a shape that contains the start counts.
enum class Holding {
  Skip,   // not at all
  Hit,    // a touch at distance 0
  Block,  // the same, but only for what moves further in: how bodies get out of each other
};

/// When a circle on its way first touches a shape. The direction has length 1.
Impact FirstImpact(Vec2 from, Vec2 direction, float radius, const Shape& shape, Holding holding);

}  // namespace Engine
