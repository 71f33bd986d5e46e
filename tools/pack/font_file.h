// A font file opened for packing: FreeType gives the outlines, HarfBuzz sets them side by side.
#pragma once
#include <memory>
#include <string>

#include "pack/distance_field.h"

namespace Pack {

/// Lengths are parts of the font's size. Used by one thread at a time.
class FontFile {
 public:
  /// Throws when the file is no font.
  explicit FontFile(const std::string& file);
  ~FontFile();

  /// Number of the glyph in this file; 0 when it has none.
  std::uint32_t Glyph(char32_t character) const;
  float Advance(std::uint32_t glyph) const;
  /// The kerning between the two.
  float Distance(char32_t first, char32_t second) const;

  /// In ems times `size`, from the pen on the base line, in strokes of half a unit at most. Empty for blanks.
  std::vector<Stroke> Outline(std::uint32_t glyph, float size) const;

  float Ascent() const;
  float Descent() const;
  float LineHeight() const;

 private:
  struct Faces;
  std::unique_ptr<Faces> faces;
};

}  // namespace Pack
