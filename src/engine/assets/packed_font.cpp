/*
 * Reads a packed font straight from its bytes, and writes such bytes. The constructor checks the
 * sizes and each glyph's range of pairs once, so that Find and Kerning needn't check them again.
 * Both use binary search, so Write must be given glyphs sorted by `code` and, within each glyph's
 * range, pairs sorted by `next`: it copies them in the given order.
 */
#include "engine/assets/packed_font.h"

#include <cstring>

namespace Engine {

/// Sets the members only after all checks, so that damaged data gives an empty font.
PackedFont::PackedFont(Bytes data) {
  PackedFontHeader newHeader;
  if (data.size() < sizeof newHeader) return;
  std::memcpy(&newHeader, data.data(), sizeof newHeader);
  const Bytes tables = data.subspan(sizeof newHeader);
  const std::size_t glyphsSize = std::size_t(newHeader.glyphs) * sizeof(PackedGlyph);
  // The size must match exactly: 2 glyphs and 3 pairs take 2 * 44 + 3 * 8 = 112 bytes after the
  // header.
  if (tables.size() != glyphsSize + std::size_t(newHeader.pairs) * sizeof(PackedPair)) return;
  const std::span newGlyphs(reinterpret_cast<const PackedGlyph*>(tables.data()), newHeader.glyphs);
  // The subspan in Kerning relies on this. Of 10 pairs, a glyph may take 2 from index 8 on, but
  // not 3.
  for (const PackedGlyph& glyph : newGlyphs)
    if (glyph.firstPair > newHeader.pairs || glyph.pairs > newHeader.pairs - glyph.firstPair) return;
  header = newHeader;
  glyphs = newGlyphs;
  pairs = {reinterpret_cast<const PackedPair*>(tables.data() + glyphsSize), newHeader.pairs};
}

const PackedGlyph* PackedFont::Find(char32_t character) const {
  auto found = std::lower_bound(glyphs.begin(), glyphs.end(), character,
                                [](const PackedGlyph& glyph, char32_t c) { return glyph.code < c; });
  return found != glyphs.end() && found->code == character ? &*found : nullptr;
}

float PackedFont::Kerning(const PackedGlyph& first, char32_t next) const {
  // `first` must be a glyph of this font, as its range is an index into these pairs.
  const auto kerningPairs = pairs.subspan(first.firstPair, first.pairs);
  auto found = std::lower_bound(kerningPairs.begin(), kerningPairs.end(), next,
                                [](const PackedPair& pair, char32_t c) { return pair.next < c; });
  return found != kerningPairs.end() && found->next == next ? found->distance : 0;
}

std::vector<std::byte> PackedFont::Write(PackedFontHeader header, std::span<const PackedGlyph> glyphs,
                                         std::span<const PackedPair> pairs) {
  // The counts are taken from the spans, whatever the caller's header says.
  header.glyphs = std::uint32_t(glyphs.size());
  header.pairs = std::uint32_t(pairs.size());
  std::vector<std::byte> data(sizeof header + glyphs.size_bytes() + pairs.size_bytes());
  std::byte* out = data.data();
  auto append = [&out](const void* from, std::size_t size) {
    if (size) std::memcpy(out, from, size);
    out += size;
  };
  append(&header, sizeof header);
  append(glyphs.data(), glyphs.size_bytes());
  append(pairs.data(), pairs.size_bytes());
  return data;
}

}  // namespace Engine
