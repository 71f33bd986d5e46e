// A picture in memory, pixel by pixel.
#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/base/math.h"

namespace Engine {

/// Red, green, blue and opacity in a byte each.
struct Rgba {
  std::uint8_t r = 255, g = 255, b = 255, a = 255;
  friend bool operator==(const Rgba&, const Rgba&) = default;
};
/// The nearest bytes.
Rgba ToBytes(Colour colour);
/// As the graphics card wants it: colours multiplied by the opacity. `light` from 0 to 1 is how much of it
/// shines instead of covering what lies below.
Rgba Multiplied(Colour colour, float light = 0);

/// Rows go from the bottom to the top, pixels from left to right. Colours are not multiplied by the opacity.
struct Bitmap {
  int width = 0, height = 0;
  std::vector<Rgba> pixels;

  Bitmap() = default;
  Bitmap(int width, int height, Rgba fill = {});

  Rgba* Row(int y) { return pixels.data() + static_cast<std::ptrdiff_t>(y) * width; }
  const Rgba* Row(int y) const { return const_cast<Bitmap*>(this)->Row(y); }
  Rgba& At(int x, int y) { return Row(y)[x]; }
  Rgba At(int x, int y) const { return Row(y)[x]; }

  /// The bytes of a PNG or JPEG file, told apart by what they hold. None when they are neither.
  static std::optional<Bitmap> Decode(std::string_view file);
  /// At quality 100; without opacity.
  std::string ToJpeg() const;
  std::string ToPng() const;
};

}  // namespace Engine
