// A typeface at run time. The game only places letters: how they look was drawn when the content was packed.
#pragma once
#include <array>
#include <set>

#include "engine/assets/packed_font.h"
#include "engine/render/material.h"
#include "engine/render/texture.h"

namespace Engine {

/// All lengths are parts of the size that a text is set in.
class Font : public Resource {
 public:
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);
  /// What texts without another one are set in; none when no bundle has it.
  static Asset<Font> Standard();
  static constexpr const char* standard = "fonts/Quicksand";

  const PackedFontHeader& Header() const { return font.Header(); }
  /// A box stands for what is missing, which is logged once.
  const PackedGlyph& Letter(char32_t character) const;
  /// The kerning between the two.
  float Distance(const PackedGlyph& first, char32_t next) const { return font.Distance(first, next); }
  /// Of the widest digit.
  float DigitWidth() const { return digitWidth; }
  const Texture& Page(const PackedGlyph& letter) const { return *pages[letter.page]; }

  /// How much brighter a letter's field is where its outline lies this far out.
  float Fatter(float by) const { return by / (2 * Header().spread); }

 private:
  explicit Font(Bytes data);
  static constexpr std::size_t usual = 0x180;  // Latin letters are found at once
  PackedFont font;
  std::array<const PackedGlyph*, usual> letters{};
  std::vector<Asset<Texture>> pages;
  float digitWidth = 0;
  mutable std::set<char32_t> missed;
};

}  // namespace Engine
