// A font. Its letters were already drawn when the content was packed.
#pragma once
#include <array>
#include <set>

#include "engine/assets/packed_font.h"
#include "engine/render/material.h"
#include "engine/render/texture.h"

namespace Engine {

/// All lengths are fractions of the text's size.
class Font : public Resource {
 public:
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);
  /// The font of texts that don't name a font. Null if no bundle has it.
  static Asset<Font> Standard();
  static constexpr const char* standard = "fonts/Quicksand";

  const PackedFontHeader& Header() const { return font.Header(); }
  /// Returns the picture of the character. If the font lacks it, returns a box, and logs that once.
  const PackedGlyph& GlyphFor(char32_t character) const;
  float Kerning(const PackedGlyph& first, char32_t next) const { return font.Kerning(first, next); }
  /// The width of the widest digit.
  float DigitWidth() const { return digitWidth; }
  const Texture& Page(const PackedGlyph& letter) const { return *pages[letter.page]; }

  /// How much to add to a letter's distance field to move its outline outwards by this length.
  float OutlineShift(float by) const { return by / (2 * Header().spread); }

 private:
  explicit Font(Bytes data);
  static constexpr std::size_t firstRareCharacter = 0x180;
  PackedFont font;
  std::array<const PackedGlyph*, firstRareCharacter> frequentGlyphs{};  // found without a search
  std::vector<Asset<Texture>> pages;
  float digitWidth = 0;
  mutable std::set<char32_t> reportedCharacters;
};

}  // namespace Engine
