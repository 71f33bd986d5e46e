// A texture page in a bundle: compressed, or ready for upload to the GPU.
#pragma once
#include <string>

#include "engine/assets/bundle_file.h"

namespace Engine {

enum class PageFormat : std::uint32_t {
  Colour = 1,    // RGBA, a byte each, premultiplied
  Distance = 2,  // one byte: the distance to a glyph's outline, see packed_font.h
};

struct PackedPage {
  int width = 0, height = 0;
  PageFormat format = PageFormat::Colour;
  Bytes pixels;           // rows from the bottom, without gaps between them
  Bytes compressed = {};  // replaces `pixels` in a compressed page

  /// The path of a page, such as "fonts/Quicksand/0". Sprites and fonts number their own pages from 0.
  static std::string Path(std::string_view owner, std::uint32_t number) {
    return std::string(owner) + '/' + std::to_string(number);
  }
  /// Returns an empty page (width 0) if the data isn't a page.
  static PackedPage Read(Bytes data);
  static std::vector<std::byte> Write(const PackedPage& page);
  /// Compresses `page.pixels`, which must be set.
  static std::vector<std::byte> WriteCompressed(const PackedPage& page);
  /// Returns the pixels, decompressed if necessary; empty when they are damaged.
  std::vector<std::byte> Unpacked() const;
};

}  // namespace Engine
