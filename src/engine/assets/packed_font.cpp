#include "engine/assets/packed_font.h"

#include <cstring>

namespace Engine {

PackedFont::PackedFont(Bytes data) {
  PackedFontHeader read;
  if (data.size() < sizeof read) return;
  std::memcpy(&read, data.data(), sizeof read);
  const Bytes rest = data.subspan(sizeof read);
  const std::size_t glyphsSize = std::size_t(read.glyphs) * sizeof(PackedGlyph);
  if (rest.size() != glyphsSize + std::size_t(read.pairs) * sizeof(PackedPair)) return;
  const std::span all(reinterpret_cast<const PackedGlyph*>(rest.data()), read.glyphs);
  for (const PackedGlyph& glyph : all)
    if (glyph.firstPair > read.pairs || glyph.pairs > read.pairs - glyph.firstPair) return;
  header = read;
  glyphs = all;
  pairs = {reinterpret_cast<const PackedPair*>(rest.data() + glyphsSize), read.pairs};
}

const PackedGlyph* PackedFont::Find(char32_t character) const {
  auto found = std::lower_bound(glyphs.begin(), glyphs.end(), character,
                                [](const PackedGlyph& glyph, char32_t c) { return glyph.code < c; });
  return found != glyphs.end() && found->code == character ? &*found : nullptr;
}

float PackedFont::Kerning(const PackedGlyph& first, char32_t next) const {
  const auto own = pairs.subspan(first.firstPair, first.pairs);
  auto found = std::lower_bound(own.begin(), own.end(), next,
                                [](const PackedPair& pair, char32_t c) { return pair.next < c; });
  return found != own.end() && found->next == next ? found->distance : 0;
}

std::vector<std::byte> PackedFont::Write(PackedFontHeader header, std::span<const PackedGlyph> glyphs,
                                         std::span<const PackedPair> pairs) {
  header.glyphs = std::uint32_t(glyphs.size());
  header.pairs = std::uint32_t(pairs.size());
  std::vector<std::byte> data(sizeof header + glyphs.size_bytes() + pairs.size_bytes());
  std::byte* out = data.data();
  auto put = [&out](const void* from, std::size_t size) {
    if (size) std::memcpy(out, from, size);
    out += size;
  };
  put(&header, sizeof header);
  put(glyphs.data(), glyphs.size_bytes());
  put(pairs.data(), pairs.size_bytes());
  return data;
}

}  // namespace Engine
