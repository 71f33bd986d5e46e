/*
 * Turns a texture page into bytes, a 64-byte header followed by the pixels or by one zstd frame,
 * and back. Read compares the header with the length of the data but copies no pixels: the page it
 * returns points into `data`, which must outlive it. Decompression is left to Unpacked, so damage
 * inside a frame shows up there and not in Read.
 */
#include "engine/assets/packed_page.h"

#include <zstd.h>

#include <cstring>
#include <stdexcept>

namespace Engine {

namespace {
struct PageHeader {
  std::uint32_t width, height, format, compressed;
  std::uint32_t unused[12];  // keeps the pixels aligned to 64 bytes
};
static_assert(sizeof(PageHeader) == 64);

// Zero marks an unknown format, which Read rejects.
std::size_t PixelSize(PageFormat format) {
  return format == PageFormat::Colour ? 4 : format == PageFormat::Distance ? 1 : 0;
}
// The factors are widened first, as 65536 * 65536 would overflow an int.
std::size_t SizeOfPixels(const PackedPage& page) {
  return std::size_t(page.width) * std::size_t(page.height) * PixelSize(page.format);
}

constexpr int compressionLevel = 7;  // higher levels save little, and slow the packer down
}  // namespace

PackedPage PackedPage::Read(Bytes data) {
  PageHeader header{};
  if (data.size() < sizeof header) return {};
  std::memcpy(&header, data.data(), sizeof header);
  const auto format = PageFormat(header.format);
  const Bytes pixels = data.subspan(sizeof header);
  // An unknown format or a huge size means that the data is damaged.
  if (!PixelSize(format) || header.width > 65536 || header.height > 65536) return {};
  PackedPage page{int(header.width), int(header.height), format, /*pixels=*/{}};
  (header.compressed ? page.compressed : page.pixels) = pixels;
  // For a frame, zstd returns the size noted in it, or a huge error value that no accepted width
  // and height can match. A Colour page of 2 x 3 texels needs 2 * 3 * 4 = 24 bytes.
  const auto size =
      header.compressed ? ZSTD_getFrameContentSize(pixels.data(), pixels.size()) : pixels.size();
  return size == SizeOfPixels(page) ? page : PackedPage{};
}

std::vector<std::byte> PackedPage::Write(const PackedPage& page) {
  const bool compressed = !page.compressed.empty();
  const Bytes stored = compressed ? page.compressed : page.pixels;
  const PageHeader header{
      std::uint32_t(page.width), std::uint32_t(page.height), std::uint32_t(page.format), compressed, {}};
  std::vector<std::byte> data(sizeof header + stored.size());
  std::memcpy(data.data(), &header, sizeof header);
  if (!stored.empty()) std::memcpy(data.data() + sizeof header, stored.data(), stored.size());
  return data;
}

std::vector<std::byte> PackedPage::WriteCompressed(const PackedPage& page) {
  // This is the worst case, so the compressor can't run out of room. Write then copies just the
  // first `size` bytes.
  std::vector<std::byte> compressedBytes(ZSTD_compressBound(page.pixels.size()));
  const std::size_t size = ZSTD_compress(compressedBytes.data(), compressedBytes.size(), page.pixels.data(),
                                         page.pixels.size(), compressionLevel);
  if (ZSTD_isError(size)) throw std::runtime_error(ZSTD_getErrorName(size));
  return Write({page.width, page.height, page.format, {}, Bytes(compressedBytes).first(size)});
}

std::vector<std::byte> PackedPage::Unpacked() const {
  if (compressed.empty()) return {pixels.begin(), pixels.end()};
  std::vector<std::byte> pixelBytes(SizeOfPixels(*this));
  // An error code from zstd is a huge number, so this comparison catches errors as well as a short
  // result.
  if (ZSTD_decompress(pixelBytes.data(), pixelBytes.size(), compressed.data(), compressed.size()) !=
      pixelBytes.size())
    return {};
  return pixelBytes;
}

}  // namespace Engine
