// How far every texel is from the outline of a shape.
#pragma once
#include <cstddef>
#include <vector>

#include "engine/base/math.h"

namespace Pack {

/// A short straight piece of an outline, in texels, with y up. What is inside follows the non-zero winding
/// rule.
struct Stroke {
  Engine::Vec2 from, to;
};

/// 127 is on the outline, 255 lies `reach` texels inside, 0 as far outside. Rows from the bottom.
std::vector<std::byte> DistanceField(const std::vector<Stroke>& outline, int width, int height, float reach);

}  // namespace Pack
