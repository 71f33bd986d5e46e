// Pictures drawn from SVG.
#pragma once
#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/math.h"

namespace Pack {

/// Red, green, blue and opacity, a byte each; colours multiplied by the opacity, rows from the bottom.
struct Pixels {
  int width = 0, height = 0;
  std::vector<std::byte> bytes;
};

/// One drawing; used by one thread at a time.
class Svg {
 public:
  /// Throws with file and line if the text isn't a valid drawing.
  Svg(const std::string& file, std::string_view text);
  ~Svg();

  /// The size of the view box.
  Engine::Vec2 Size() const;
  bool HasId(const std::string& id) const;
  /// Draws everything, or only the elements with these ids, in the order of `ids`.
  Pixels Draw(int width, int height, const std::vector<std::string>& ids = {}) const;

 private:
  struct Handle;
  std::unique_ptr<Handle> handle;
  std::string file;
};

void WritePng(const std::string& file, const Pixels& pixels);

}  // namespace Pack
