// How far every texel is from the outline of a shape.
#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

namespace Pack {

/// A shape drawn several times larger than its field will be: 0 outside, 255 inside.
struct Shape {
  int width = 0, height = 0;
  std::vector<std::uint8_t> cover;  // rows from the bottom
};

/// The field has a texel for each square of `scale` x `scale` pixels; `scale` is even and divides the sides.
/// 127 is on the outline, 255 `reach` texels inside, 0 as far outside.
std::vector<std::byte> DistanceField(const Shape& shape, int scale, float reach);

}  // namespace Pack
