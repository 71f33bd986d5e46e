// A font file opened for packing: FreeType reads the outlines, HarfBuzz the widths and the kerning.
#pragma once
#include <memory>
#include <string>

#include "pack/distance_field.h"

namespace Pack {

/// Lengths are in ems. Used by one thread at a time.
class FontFile {
 public:
  /// Throws if the file isn't a font.
  explicit FontFile(const std::string& file);
  ~FontFile();

  /// Number of the glyph in this file; 0 when it has none.
  std::uint32_t Glyph(char32_t character) const;
  float Advance(std::uint32_t glyph) const;
  float Kerning(char32_t first, char32_t second) const;

  /// Returns the outline with `size` units to the em, in strokes of half a unit at most. The origin is the
  /// pen's place on the baseline. Empty for blanks.
  std::vector<Stroke> Outline(std::uint32_t glyph, float size) const;

  float Ascent() const;
  float Descent() const;
  float LineHeight() const;

 private:
  struct Faces;
  std::unique_ptr<Faces> faces;
};

}  // namespace Pack
