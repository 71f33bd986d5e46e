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
    Distance,  // one byte: the distance from a glyph's outline
  };
  /// `pixels` are not copied, so they must outlive the texture. The rows go from the bottom up, without gaps.
  Texture(int width, int height, Format format, const std::byte* pixels);
  explicit Texture(Bitmap pixels);
  ~Texture() override;
  /// Loads a page, which is a packed texture with many sprites or with the letters of a font.
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);

  int Width() const { return width; }
  int Height() const { return height; }

  /// The bitmap from which the texture was made. Empty if it was made from anything else.
  const Bitmap& Pixels() const { return bitmap; }
  /// Returns a copy of a page's picture; empty for other textures.
  Bitmap Unpacked() const;

  /// Returns the texture's OpenGL name. Uploads the texture to the GPU first, if necessary.
  std::uint32_t UploadedName() const;
  /// Frees the GPU memory of a texture from a bundle. Drawing the texture uploads it again.
  void Evict() const;
  /// Evicts textures that have not been drawn for a minute. Called once a frame.
  static void EvictIdle();

 private:
  friend class RenderTarget;
  Texture(int width, int height) : width(width), height(height) {}
  void Upload() const;
  void UploadCompressedPage() const;
  void UploadWithMipmaps(const std::byte* pixels) const;
  void UploadPixels(const void* pixels) const;

  int width, height;
  Format format = Format::Colour;
  const std::byte* borrowedPixels = nullptr;
  std::span<const std::byte> packedPage;  // a compressed page; its pixels exist only on the GPU
  Bitmap bitmap;
  mutable GpuObject handle;
  mutable double lastDrawn = 0;  // in game time
};

}  // namespace Engine
