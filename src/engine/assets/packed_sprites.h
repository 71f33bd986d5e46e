// The pictures of a bundle: where each one is on the texture pages, and how it is drawn.
#pragma once
#include <map>

#include "engine/assets/bundle_file.h"
#include "engine/base/math.h"

namespace Engine {

/// Edges that keep their size when a picture is stretched.
struct Borders {
  float left = 0, bottom = 0, right = 0, top = 0;
  explicit operator bool() const { return left || bottom || right || top; }
};

/// Lengths are in pixels of a screen that is 1080 wide, unless a comment names another unit. Positions are
/// those of lower left corners.
struct PackedSprite {
  std::uint32_t nameStart, nameLength;  // offset and length in the table's block of names
  std::uint32_t page;                   // index among the table's pages
  std::uint16_t x, y, width, height;    // texels on that page
  Vec2 size;                            // of the whole picture
  Box drawn;                            // the part of the picture that has texels; the rest is empty
  Borders borders;                      // a picture with borders isn't trimmed
  Vec2 pivot;                           // 0,0 lower left, 1,1 upper right
  float pixelsPerUnit;
};
static_assert(sizeof(PackedSprite) == 72 && alignof(PackedSprite) == 4);

/// Reads the table in place, so the data must outlive this.
class PackedSprites {
 public:
  static constexpr const char* path = "sprites";

  PackedSprites() = default;
  /// Has no sprites if the data isn't a sprite table.
  explicit PackedSprites(Bytes table);

  std::span<const PackedSprite> All() const { return sprites; }  // sorted by name
  std::string_view Name(const PackedSprite& sprite) const {
    return names.substr(sprite.nameStart, sprite.nameLength);
  }
  /// Finds "ui/panel", or one layer of a picture, such as "ui/button#pressed". Null when there is none.
  const PackedSprite* Find(std::string_view name) const;

  static std::vector<std::byte> Write(const std::map<std::string, PackedSprite>& sprites);

 private:
  std::span<const PackedSprite> sprites;
  std::string_view names;
};

}  // namespace Engine
