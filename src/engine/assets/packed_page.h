// A texture page as it lies in a bundle: compressed, or ready to be handed to the graphics card.
#pragma once
#include <string>

#include "engine/assets/bundle_file.h"

namespace Engine {

enum class PageFormat : std::uint32_t {
  Colour = 1,    // red, green, blue, opacity: a byte each, colours multiplied by the opacity
  Distance = 2,  // one byte: how far the outline of a glyph is, see packed_font.h
};

struct PackedPage {
  int width = 0, height = 0;
  PageFormat format = PageFormat::Colour;
  Bytes pixels;           // rows from the bottom, without gaps between them
  Bytes compressed = {};  // in place of the pixels

  /// Sprites and fonts number their own pages from 0; this is where one lies: "fonts/Quicksand/0".
  static std::string Path(std::string_view owner, std::uint32_t number) {
    return std::string(owner) + '/' + std::to_string(number);
  }
  /// An empty page (width 0) when the data is no page.
  static PackedPage Read(Bytes data);
  static std::vector<std::byte> Write(const PackedPage& page);
  /// The page must have its pixels.
  static std::vector<std::byte> WriteCompressed(const PackedPage& page);
  /// The pixels, however they are stored; empty when they are damaged.
  std::vector<std::byte> Unpacked() const;
};

}  // namespace Engine
