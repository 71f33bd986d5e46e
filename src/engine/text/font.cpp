#include "engine/text/font.h"

#include <cstdio>

#include "engine/assets/bundle.h"
#include "engine/assets/packed_page.h"
#include "engine/base/log.h"

namespace Engine {

Font::Font(Bytes data) : font(data) {
  for (char32_t c = 0; c < usual; ++c) letters[c] = font.Find(c);
  for (char32_t c = '0'; c <= '9'; ++c)
    if (letters[c]) digitWidth = std::max(digitWidth, letters[c]->advance);
}

std::unique_ptr<Resource> Font::FromBundle(Bundle& bundle, std::string_view path) {
  const BundleEntry* entry = bundle.File().Find(path, AssetKind::Font);
  if (!entry) return nullptr;
  std::unique_ptr<Font> made(new Font(entry->data));
  if (made->font.Glyphs().empty()) return nullptr;
  std::uint32_t pages = 0;
  for (const PackedGlyph& glyph : made->font.Glyphs()) pages = std::max(pages, glyph.page + 1);
  for (std::uint32_t i = 0; i < pages; ++i) {
    made->pages.push_back(bundle.Load<Texture>(PackedPage::Path(path, i)));
    if (!made->pages.back()) return nullptr;
  }
  return made;
}

Asset<Font> Font::Standard() { return Load<Font>(standard); }

const PackedGlyph& Font::Letter(char32_t character) const {
  const PackedGlyph* found = character < usual ? letters[character] : font.Find(character);
  if (found) return *found;
  if (missed.insert(character).second) {
    char code[16];
    std::snprintf(code, sizeof code, "U+%04X", static_cast<unsigned>(character));
    Log::Warning(LogName() + " has no glyph for " + code);
  }
  return font.Glyphs()[0];
}

}  // namespace Engine
