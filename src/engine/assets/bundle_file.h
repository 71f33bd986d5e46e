// A bundle file holds many assets: a header, a table of entries sorted by path, then their data, each piece
// aligned to 64 bytes. The packer writes it; the game maps it into memory and reads everything in place.
#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

/// The numbers are stored in bundle files, so never change them. Readers skip unknown kinds.
enum class AssetKind : std::uint32_t {
  Text = 1,     // an unchanged file of content/
  Page = 2,     // a texture page, see packed_page.h
  Sprites = 3,  // the pictures of the bundle, see packed_sprites.h
  Font = 4,     // see packed_font.h
  Sound = 5,    // 16-bit stereo samples at 48 kHz, interleaved
  Music = 6,    // Ogg Vorbis
  Mesh = 7,     // see packed_mesh.h
};

using Bytes = std::span<const std::byte>;

struct BundleEntry {
  std::string_view path;    // without extension: "ui/Popup"
  std::string_view source;  // the file to name in errors: "content/game/ui/Popup.tree"; may be empty
  AssetKind kind;
  Bytes data;

  std::string_view Text() const { return {reinterpret_cast<const char*>(data.data()), data.size()}; }
  /// The extension of the source, without the dot: "tree".
  std::string_view Extension() const;
};

class BundleFile {
 public:
  /// Null when the file is missing, damaged or of another version; `fault` says which.
  static std::unique_ptr<BundleFile> Open(const std::string& file, std::string* fault = nullptr);
  /// Opens what BundleWriter::Pack has returned.
  static std::unique_ptr<BundleFile> Open(std::vector<std::byte> packed);
  ~BundleFile();
  BundleFile(const BundleFile&) = delete;
  BundleFile& operator=(const BundleFile&) = delete;

  /// The bytes of the whole file, to check its hash.
  std::string_view Whole() const { return {reinterpret_cast<const char*>(start), size}; }
  /// Sorted by path, then kind, then source. Their texts and data live as long as this object.
  const std::vector<BundleEntry>& Entries() const { return entries; }
  /// Returns the first entry of this path and kind, or null.
  const BundleEntry* Find(std::string_view path, AssetKind kind) const;
  /// Frees the memory that a mapped file takes up. It is read from the disk again when needed.
  void ReleasePages() const;

 private:
  BundleFile(const std::byte* start, std::size_t size) : start(start), size(size) {}
  bool ReadTable(std::string& fault);

  const std::byte* start;
  std::size_t size;
  std::vector<std::byte> packed;  // empty when the file is mapped
  std::vector<BundleEntry> entries;
};

/// Puts a bundle file together. The order of the calls makes no difference to the file.
class BundleWriter {
 public:
  /// The data must live until Pack or Write.
  void Add(std::string path, std::string source, AssetKind kind, Bytes data);
  std::vector<std::byte> Pack();
  /// Returns false if the file can't be written. An older file then stays unchanged.
  bool Write(const std::string& file);

 private:
  struct Piece {
    std::string path, source;
    AssetKind kind;
    Bytes data;
  };
  std::vector<Piece> pieces;
};

}  // namespace Engine
