/*
 * Loads a packed font with its texture pages, and finds glyphs by character. FromBundle returns a
 * font only if it has all its pages, so Page can index them directly. GlyphFor looks up common
 * characters in an array and searches for the others.
 */
#include "engine/text/font.h"

#include <cstdio>

#include "engine/assets/bundle.h"
#include "engine/assets/packed_page.h"
#include "engine/base/log.h"

namespace Engine {

Font::Font(Bytes data) : font(data) {
  for (char32_t c = 0; c < firstRareCharacter; ++c) frequentGlyphs[c] = font.Find(c);
  for (char32_t c = '0'; c <= '9'; ++c)
    if (frequentGlyphs[c]) digitWidth = std::max(digitWidth, frequentGlyphs[c]->advance);
}

/// Returns null if the bundle lacks the font, or any of the textures with its glyphs (pages).
std::unique_ptr<Resource> Font::FromBundle(Bundle& bundle, std::string_view path) {
  const BundleEntry* entry = bundle.File().Find(path, AssetKind::Font);
  if (!entry) return nullptr;
  std::unique_ptr<Font> newFont(new Font(entry->data));
  // GlyphFor needs at least glyph 0, the box.
  if (newFont->font.Glyphs().empty()) return nullptr;
  std::uint32_t pageCount = 0;
  // Pages count from 0: if the highest page used is 2, three textures are loaded.
  for (const PackedGlyph& glyph : newFont->font.Glyphs()) pageCount = std::max(pageCount, glyph.page + 1);
  for (std::uint32_t i = 0; i < pageCount; ++i) {
    newFont->pages.push_back(bundle.Load<Texture>(PackedPage::Path(path, i)));
    if (!newFont->pages.back()) return nullptr;
  }
  return newFont;
}

Asset<Font> Font::Standard() { return Load<Font>(standard); }

const PackedGlyph& Font::GlyphFor(char32_t character) const {
  const PackedGlyph* found =
      character < firstRareCharacter ? frequentGlyphs[character] : font.Find(character);
  if (found) return *found;
  // The insertion succeeds only the first time, so text drawn repeatedly doesn't flood the log.
  if (reportedCharacters.insert(character).second) {
    char code[16];
    std::snprintf(code, sizeof code, "U+%04X", static_cast<unsigned>(character));
    Log::Warning(LogName() + " has no glyph for " + code);
  }
  return font.Glyphs()[0];  // the box
}

}  // namespace Engine
