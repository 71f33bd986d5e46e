/*
 * Shrinks pictures and measures how far two of them differ. Averaging blocks first evens out small
 * deviations of single pixels, and Compare then ignores slight differences in colour, returning
 * the share of pixels that differ visibly and a picture of where they are.
 */
#include "gallery/picture_check.h"

#include <cstdlib>

namespace Gallery {

using Engine::Bitmap;
using Engine::Rgba;

constexpr int smaller = 4;
constexpr int visibleDifference = 24;  // of 255, in one channel

Bitmap Quarter(const Bitmap& picture) {
  // Rounds down, so a rest of fewer than 4 columns or rows is dropped: 1080 x 1920 becomes 270 x
  // 480.
  Bitmap small(picture.width / smaller, picture.height / smaller);
  for (int y = 0; y < small.height; ++y)
    for (int x = 0; x < small.width; ++x) {
      int r = 0, g = 0, b = 0;
      for (int i = 0; i < smaller * smaller; ++i) {
        // One counter walks the whole block: i = 6 is column 2 of row 1.
        const Rgba pixel = picture.At(x * smaller + i % smaller, y * smaller + i / smaller);
        r += pixel.r, g += pixel.g, b += pixel.b;
      }
      const auto mean = [](int sum) { return static_cast<std::uint8_t>(sum / (smaller * smaller)); };
      small.At(x, y) = {mean(r), mean(g), mean(b)};
    }
  return small;
}

Difference Compare(const Bitmap& a, const Bitmap& b) {
  // Pictures of different sizes count as wholly different.
  if (a.width != b.width || a.height != b.height) return {1, a};
  Difference result{0, Bitmap(a.width, a.height, {0, 0, 0})};
  int count = 0;
  for (std::size_t i = 0; i < a.pixels.size(); ++i) {
    const Rgba x = a.pixels[i], y = b.pixels[i];
    // The channel that differs most decides: 24 still passes, 25 counts.
    if (std::max({std::abs(x.r - y.r), std::abs(x.g - y.g), std::abs(x.b - y.b)}) <= visibleDifference)
      continue;
    result.where.pixels[i] = {};
    ++count;
  }
  result.fraction = static_cast<float>(count) / static_cast<float>(a.pixels.size());
  return result;
}

}  // namespace Gallery
