// A font file opened for packing: FreeType reads the outlines, HarfBuzz the widths and the kerning.
#pragma once
#include <memory>
#include <string>

#include "pack/distance_field.h"

namespace Pack {

/// Lengths are in ems. Not thread-safe.
class FontFile {
 public:
  /// Throws if the file isn't a font.
  explicit FontFile(const std::string& file);
  ~FontFile();

  /// Returns the number of the character's glyph, or 0 if the font lacks this character.
  std::uint32_t FindGlyph(char32_t character) const;
  float Advance(std::uint32_t glyph) const;
  float Kerning(char32_t first, char32_t second) const;

  /// Returns the glyph's outline, scaled so that an em is `size` units long. Each stroke is at most half a
  /// unit long. The origin is the pen's position on the baseline. Empty for blanks.
  std::vector<Stroke> Outline(std::uint32_t glyph, float size) const;

  float Ascent() const;
  float Descent() const;
  float LineHeight() const;

 private:
  struct Faces;
  std::unique_ptr<Faces> faces;
};

}  // namespace Pack
