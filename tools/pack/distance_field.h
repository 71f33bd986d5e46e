// Computes how far every texel is from the outline of a shape.
#pragma once
#include <cstddef>
#include <vector>

#include "engine/base/math.h"

namespace Pack {

/// A short straight piece of an outline, in texels, with y up. The non-zero winding rule decides what is
/// inside the outline.
struct Stroke {
  Engine::Vec2 from, to;
};

/// Returns a number for each texel, in rows from the bottom: 127 on the outline, 255 if the texel is `reach`
/// texels inside the shape, and 0 if it is as far outside.
std::vector<std::byte> MakeDistanceField(const std::vector<Stroke>& outline, int width, int height,
                                         float reach);

}  // namespace Pack
