// A picture on the graphics card: a page of a bundle, a bitmap, or what a camera draws into.
#pragma once
#include <span>

#include "engine/assets/asset.h"
#include "engine/render/bitmap.h"
#include "engine/render/graphics.h"

namespace Engine {

class Texture : public Resource {
 public:
  enum class Format : std::uint8_t {
    Colour,    // multiplied by the opacity
    Distance,  // one byte: how far the outline of a glyph is
  };
  /// The pixels are borrowed and stay where they are: rows from the bottom, without gaps.
  Texture(int width, int height, Format format, const std::byte* pixels);
  explicit Texture(Bitmap pixels);
  ~Texture() override;
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);

  int Width() const { return width; }
  int Height() const { return height; }

  /// Of a texture that was made of a bitmap; empty for others.
  const Bitmap& Pixels() const { return bitmap; }

  /// Its OpenGL name. It is uploaded at the first call.
  std::uint32_t Name() const;
  /// Frees the card's copy of a page that won't be drawn for long; it is uploaded again when it is.
  void Evict() const;
  /// Evicts the pages that have not been drawn for a minute; once a frame.
  static void EvictIdle();

 private:
  friend class RenderTarget;
  Texture(int width, int height) : width(width), height(height) {}

  int width, height;
  Format format = Format::Colour;
  const std::byte* borrowed = nullptr;
  std::span<const std::byte> packed;  // a compressed page; its pixels live on the card alone
  Bitmap bitmap;
  mutable OnCard card;
  mutable double lastDrawn = 0;  // in game time
};

}  // namespace Engine
