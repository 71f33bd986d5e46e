// A font in a bundle. Each glyph is stored once, as a distance field. This serves all sizes, outlines and
// shadows.
#pragma once
#include "engine/assets/bundle_file.h"
#include "engine/base/math.h"

namespace Engine {

/// All lengths are fractions of the font's size.
struct PackedGlyph {
  std::uint32_t code;                 // the character; 0 is the box that replaces missing characters
  std::uint32_t page;                 // index among the font's pages
  std::uint16_t x, y, width, height;  // texels on that page; 0 wide when there is nothing to draw
  Box drawn;                          // where to draw the texels; the pen is at 0,0 on the base line, y up
  float advance;                      // from this pen position to the next
  std::uint32_t firstPair, pairs;
};
static_assert(sizeof(PackedGlyph) == 44);

/// Kerning: extra distance between a glyph and the next character, often below 0.
struct PackedPair {
  std::uint32_t next;  // code of the next character
  float distance;
};

struct PackedFontHeader {
  /// Texels are 0.5 on a glyph's outline. At the distance `spread` from it, they are 0 outside the glyph,
  /// and 1 inside.
  float spread;
  float ascent, descent;  // above and below the base line; both positive
  float lineHeight;
  float capitalHeight;  // the height of an H, for centring a line
  std::uint32_t glyphs, pairs;
};

/// Reads the font in place, so the data must outlive this.
class PackedFont {
 public:
  PackedFont() = default;
  /// Has no glyphs if the data isn't a font.
  explicit PackedFont(Bytes data);

  const PackedFontHeader& Header() const { return header; }
  std::span<const PackedGlyph> Glyphs() const { return glyphs; }  // sorted by character
  /// Null if the font lacks the character.
  const PackedGlyph* Find(char32_t character) const;
  float Kerning(const PackedGlyph& first, char32_t next) const;

  static std::vector<std::byte> Write(PackedFontHeader header, std::span<const PackedGlyph> glyphs,
                                      std::span<const PackedPair> pairs);

 private:
  PackedFontHeader header{};
  std::span<const PackedGlyph> glyphs;
  std::span<const PackedPair> pairs;
};

}  // namespace Engine
