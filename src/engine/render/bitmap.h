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

struct Rgba {
  std::uint8_t r = 255, g = 255, b = 255, a = 255;
  friend bool operator==(const Rgba&, const Rgba&) = default;
};
/// Rounds each channel to the nearest byte.
Rgba ToBytes(Colour colour);
/// Multiplies the colour by its opacity, as the graphics card expects. With `additive` 0 the colour covers
/// the background, with 1 it is added to the background.
Rgba Premultiplied(Colour colour, float additive = 0);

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

  /// Decodes a PNG or JPEG file. Returns nullopt for other formats and for damaged files.
  static std::optional<Bitmap> Decode(std::string_view file);
  /// Quality 100. The opacity is lost.
  std::string ToJpeg() const;
  std::string ToPng() const;
};

}  // namespace Engine
