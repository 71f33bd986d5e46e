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

/// The numbers stand in the files: new kinds get new ones. A reader passes over kinds that it doesn't know.
enum class AssetKind : std::uint32_t {
  Text = 1,     // a file of content/ as it stands
  Page = 2,     // a texture page, see packed_page.h
  Sprites = 3,  // the pictures of the bundle, see packed_sprites.h
  Font = 4,     // see packed_font.h
  Sound = 5,    // samples of 16 bits, left and right in turn, 48,000 of each a second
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
  /// Of the source, without its point: "tree".
  std::string_view Extension() const;
};

class BundleFile {
 public:
  /// None when the file is missing, damaged or of another version; `fault` says which.
  static std::unique_ptr<BundleFile> Open(const std::string& file, std::string* fault = nullptr);
  /// One that was never a file: what a writer has packed.
  static std::unique_ptr<BundleFile> Open(std::vector<std::byte> packed);
  ~BundleFile();
  BundleFile(const BundleFile&) = delete;
  BundleFile& operator=(const BundleFile&) = delete;

  /// The file as it stands, to check its hash.
  std::string_view Whole() const { return {reinterpret_cast<const char*>(start), size}; }
  /// By path, then kind, then source. Views and data live as long as the file is open.
  const std::vector<BundleEntry>& Entries() const { return entries; }
  /// The first one of this path and kind; none when there is none.
  const BundleEntry* Find(std::string_view path, AssetKind kind) const;
  /// What has been read of a mapped file leaves the memory of the process; it comes back when it is read
  /// again.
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
  /// The data is borrowed until Write.
  void Add(std::string path, std::string source, AssetKind kind, Bytes data);
  std::vector<std::byte> Pack();
  /// False when the disk refuses; then no new file is there.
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
