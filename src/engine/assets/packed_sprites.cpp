/*
 * Builds the binary table of sprites and finds sprites in it by name. Write takes over the order
 * of its map, which is sorted by name, and Find relies on that order for a binary search. The
 * constructor copies nothing but the count: it lays views over the records and the names, and
 * leaves `sprites` empty if they don't fit.
 */
#include "engine/assets/packed_sprites.h"

#include <cstring>

namespace Engine {

/// The table holds the number of sprites, then a record for each, then all their names in one text.
PackedSprites::PackedSprites(Bytes table) {
  std::uint32_t count = 0;
  if (table.size() < sizeof count) return;
  std::memcpy(&count, table.data(), sizeof count);
  const Bytes recordsAndNames = table.subspan(sizeof count);
  // Dividing avoids the overflow that count * 72 could cause where std::size_t has 32 bits. With
  // 150 bytes, 150 / 72 gives 2, so a count of 3 is rejected.
  if (recordsAndNames.size() / sizeof(PackedSprite) < count) return;
  sprites = {reinterpret_cast<const PackedSprite*>(recordsAndNames.data()), count};
  const Bytes nameBytes = recordsAndNames.subspan(count * sizeof(PackedSprite));
  names = {reinterpret_cast<const char*>(nameBytes.data()), nameBytes.size()};
  for (const PackedSprite& sprite : sprites) {
    if (sprite.nameStart > names.size()) {  // damaged; a wrong length would do no harm in substr()
      sprites = {};
      return;
    }
  }
}

const PackedSprite* PackedSprites::Find(std::string_view name) const {
  auto found =
      std::lower_bound(sprites.begin(), sprites.end(), name,
                       [this](const PackedSprite& sprite, std::string_view n) { return Name(sprite) < n; });
  return found != sprites.end() && Name(*found) == name ? &*found : nullptr;
}

std::vector<std::byte> PackedSprites::Write(const std::map<std::string, PackedSprite>& sprites) {
  std::vector<PackedSprite> records;
  std::string names;
  for (const auto& [name, sprite] : sprites) {
    records.push_back(sprite);
    // The names follow each other without separators: "a/b" and "a/cd" start at 0 and 3.
    records.back().nameStart = std::uint32_t(names.size());
    records.back().nameLength = std::uint32_t(name.size());
    names += name;
  }
  const auto count = std::uint32_t(records.size());
  std::vector<std::byte> table(sizeof count + records.size() * sizeof(PackedSprite) + names.size());
  std::byte* out = table.data();
  auto append = [&out](const void* data, std::size_t size) {
    // An empty vector may return a null pointer, which memcpy doesn't accept even for a size of 0.
    if (size) std::memcpy(out, data, size);
    out += size;
  };
  append(&count, sizeof count);
  append(records.data(), records.size() * sizeof(PackedSprite));
  append(names.data(), names.size());
  return table;
}

}  // namespace Engine
