#include "engine/assets/packed_page.h"

#include <cstring>

namespace Engine {

namespace {
struct PageHeader {
  std::uint32_t width, height, format;
  std::uint32_t unused[13];  // so that the pixels are aligned as the entry is
};
static_assert(sizeof(PageHeader) == 64);

std::size_t PixelSize(PageFormat format) {
  return format == PageFormat::Colour ? 4 : format == PageFormat::Distance ? 1 : 0;
}
}  // namespace

PackedPage PackedPage::Read(Bytes data) {
  PageHeader header{};
  if (data.size() < sizeof header) return {};
  std::memcpy(&header, data.data(), sizeof header);
  const auto format = PageFormat(header.format);
  const Bytes pixels = data.subspan(sizeof header);
  if (!PixelSize(format) || header.width > 65536 || header.height > 65536) return {};
  if (pixels.size() != std::size_t(header.width) * header.height * PixelSize(format)) return {};
  return {int(header.width), int(header.height), format, pixels};
}

std::vector<std::byte> PackedPage::Write(const PackedPage& page) {
  const PageHeader header{
      std::uint32_t(page.width), std::uint32_t(page.height), std::uint32_t(page.format), {}};
  std::vector<std::byte> data(sizeof header + page.pixels.size());
  std::memcpy(data.data(), &header, sizeof header);
  if (!page.pixels.empty()) std::memcpy(data.data() + sizeof header, page.pixels.data(), page.pixels.size());
  return data;
}

}  // namespace Engine
