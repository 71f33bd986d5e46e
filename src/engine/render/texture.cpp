#include "engine/render/texture.h"

#include <GLES3/gl3.h>

#include <cstring>

#include "engine/assets/bundle.h"
#include "engine/assets/packed_page.h"
#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace Engine {

namespace {
constexpr double idlePageSeconds = 60;

struct UploadedPages {
  UploadedPages() { pages.reserve(64); }
  std::vector<Ref<const Texture>> pages;
};

/// Multiplies the colours by the opacity, as the graphics card expects.
std::vector<Rgba> PremultiplyAll(std::vector<Rgba> pixels) {
  for (Rgba& p : pixels) {
    if (p.a == 255) continue;
    auto multiply = [a = p.a](std::uint8_t c) { return static_cast<std::uint8_t>((c * a + 127) / 255); };
    p = {multiply(p.r), multiply(p.g), multiply(p.b), p.a};
  }
  return pixels;
}

/// Adds mipmaps to the texture that is bound, so that its pictures don't flicker when they are drawn small.
void AddMipmaps() {
  constexpr int levels = 2;  // pages leave enough room between their pictures for these
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, levels);
  glGenerateMipmap(GL_TEXTURE_2D);
}
}  // namespace

Texture::Texture(int width, int height, Format format, const std::byte* pixels)
    : width(width), height(height), format(format), borrowedPixels(pixels) {}

Texture::Texture(Bitmap pixels) : width(pixels.width), height(pixels.height), bitmap(std::move(pixels)) {}

std::unique_ptr<Resource> Texture::FromBundle(Bundle& bundle, std::string_view path) {
  const BundleEntry* entry = bundle.File().Find(path, AssetKind::Page);
  const PackedPage page = entry ? PackedPage::Read(entry->data) : PackedPage{};
  if (!page.width) return nullptr;
  auto texture = std::make_unique<Texture>(
      page.width, page.height, page.format == PageFormat::Distance ? Format::Distance : Format::Colour,
      page.pixels.data());
  if (!page.compressed.empty()) texture->packedPage = entry->data;  // Upload decompresses it
  return texture;
}

Bitmap Texture::Unpacked() const {
  const std::vector<std::byte> bytes = PackedPage::Read(packedPage).Unpacked();
  if (bytes.empty() || format != Format::Colour) return {};
  Bitmap picture(width, height);
  std::memcpy(picture.pixels.data(), bytes.data(), bytes.size());
  // The colours of a page are multiplied by the opacity, those of a Bitmap aren't.
  for (Rgba& p : picture.pixels) {
    if (p.a == 0) continue;
    auto divide = [a = p.a](std::uint8_t c) {
      return static_cast<std::uint8_t>(std::min(255, (c * 255 + a / 2) / a));
    };
    p = {divide(p.r), divide(p.g), divide(p.b), p.a};
  }
  return picture;
}

Texture::~Texture() {
  if (const GLuint name = handle.Name()) glDeleteTextures(1, &name);
}

void Texture::Evict() const {
  const GLuint name = handle.Name();
  if (!name || (!borrowedPixels && packedPage.empty())) return;
  glDeleteTextures(1, &name);
  handle.Set(0);
}

void Texture::EvictIdle() {
  auto& pages = State::Get<UploadedPages>().pages;
  for (const Ref<const Texture>& page : pages)
    if (page && Frame::Time() - page->lastDrawn > idlePageSeconds) page->Evict();
  std::erase_if(pages, [](const Ref<const Texture>& page) { return !page || !page->handle; });
}

std::uint32_t Texture::UploadedName() const {
  if (!Graphics::Drawing()) return handle.Name();
  lastDrawn = Frame::Time();
  if (!handle) Upload();
  return handle.Name();
}

/// Copies the texture to the GPU. Each texture has only one source of pixels.
void Texture::Upload() const {
  if (!bitmap.pixels.empty())
    UploadPixels(PremultiplyAll(bitmap.pixels).data());
  else if (!packedPage.empty())
    UploadCompressedPage();
  else
    UploadWithMipmaps(borrowedPixels);  // null for a texture that a camera draws into
}

/// Uploads a page that is compressed in its bundle.
void Texture::UploadCompressedPage() const {
  const std::vector<std::byte> pixels = PackedPage::Read(packedPage).Unpacked();
  if (pixels.empty()) Log::Error(LogName() + ": the texture is damaged");
  // From this list, EvictIdle frees pages that are no longer drawn.
  State::Get<UploadedPages>().pages.emplace_back(this);
  UploadWithMipmaps(pixels.empty() ? nullptr : pixels.data());
}

/// Adds mipmaps if the pixels are colours.
void Texture::UploadWithMipmaps(const std::byte* pixels) const {
  UploadPixels(pixels);
  if (pixels && format == Format::Colour) AddMipmaps();
}

/// Creates and binds the OpenGL texture. If `pixels` is null, its content is undefined.
void Texture::UploadPixels(const void* pixels) const {
  GLuint name = 0;
  glGenTextures(1, &name);
  handle.Set(name);
  glBindTexture(GL_TEXTURE_2D, name);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  if (format == Format::Distance)
    glTexImage2D(GL_TEXTURE_2D, 0, GL_R8, width, height, 0, GL_RED, GL_UNSIGNED_BYTE, pixels);
  else
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
}

}  // namespace Engine
