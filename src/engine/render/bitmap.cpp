#include "engine/render/bitmap.h"

#include <SDL2/SDL_image.h>

#include <cstring>
#include <memory>
#include <stdexcept>

namespace Engine {

namespace {

std::uint8_t Byte(float part) { return static_cast<std::uint8_t>(std::clamp(part, 0.f, 1.f) * 255 + 0.5f); }

struct FreeSurface {
  void operator()(SDL_Surface* surface) const { SDL_FreeSurface(surface); }
};
using Surface = std::unique_ptr<SDL_Surface, FreeSurface>;

/// Visits the rows from the bottom up; SDL stores them from the top down.
template <class Row>
void ForEachRow(SDL_Surface& surface, Row&& row) {
  for (int y = 0; y < surface.h; ++y)
    row(y, static_cast<std::uint8_t*>(surface.pixels) + (surface.h - 1 - y) * surface.pitch);
}

/// Returns the contents of the image file that `write` makes from the bitmap.
template <class Write>
std::string Encode(const Bitmap& bitmap, SDL_PixelFormatEnum format, Write&& write) {
  Surface surface(SDL_CreateRGBSurfaceWithFormat(0, bitmap.width, bitmap.height, 32, SDL_PIXELFORMAT_RGBA32));
  SDL_RWops* out = SDL_AllocRW();
  if (!surface || !out) throw std::bad_alloc();
  const std::size_t length = static_cast<std::size_t>(bitmap.width) * sizeof(Rgba);
  ForEachRow(*surface, [&](int y, void* to) { std::memcpy(to, bitmap.Row(y), length); });
  if (format != SDL_PIXELFORMAT_RGBA32) surface.reset(SDL_ConvertSurfaceFormat(surface.get(), format, 0));

  std::string file;
  out->type = SDL_RWOPS_UNKNOWN;
  out->hidden.unknown.data1 = &file;
  out->size = [](SDL_RWops*) -> Sint64 { return -1; };
  out->seek = [](SDL_RWops*, Sint64, int) -> Sint64 { return -1; };
  out->read = [](SDL_RWops*, void*, std::size_t, std::size_t) -> std::size_t { return 0; };
  out->write = [](SDL_RWops* to, const void* data, std::size_t size, std::size_t count) {
    static_cast<std::string*>(to->hidden.unknown.data1)->append(static_cast<const char*>(data), size * count);
    return count;
  };
  out->close = [](SDL_RWops*) { return 0; };
  const bool written = write(surface.get(), out) == 0;
  SDL_FreeRW(out);
  if (!written) throw std::runtime_error(std::string("can't save the picture: ") + SDL_GetError());
  return file;
}

}  // namespace

Rgba ToBytes(Colour c) { return {Byte(c.r), Byte(c.g), Byte(c.b), Byte(c.a)}; }

Rgba Multiplied(Colour c, float light) {
  return {Byte(c.r * c.a), Byte(c.g * c.a), Byte(c.b * c.a), Byte(c.a * (1 - light))};
}

Bitmap::Bitmap(int width, int height, Rgba fill)
    : width(width),
      height(height),
      pixels(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), fill) {}

std::optional<Bitmap> Bitmap::Decode(std::string_view file) {
  SDL_RWops* in = SDL_RWFromConstMem(file.data(), static_cast<int>(file.size()));
  if (!in) return {};  // an empty file
  const bool known = IMG_isPNG(in) || IMG_isJPG(in);
  Surface surface(known ? IMG_Load_RW(in, 0) : nullptr);
  SDL_RWclose(in);
  if (surface) surface.reset(SDL_ConvertSurfaceFormat(surface.get(), SDL_PIXELFORMAT_RGBA32, 0));
  if (!surface) return {};
  Bitmap bitmap(surface->w, surface->h);
  const std::size_t length = static_cast<std::size_t>(bitmap.width) * sizeof(Rgba);
  ForEachRow(*surface, [&](int y, const void* from) { std::memcpy(bitmap.Row(y), from, length); });
  return bitmap;
}

std::string Bitmap::ToJpeg() const {
  return Encode(*this, SDL_PIXELFORMAT_RGB24,
                [](auto* surface, auto* to) { return IMG_SaveJPG_RW(surface, to, 0, 100); });
}

std::string Bitmap::ToPng() const {
  return Encode(*this, SDL_PIXELFORMAT_RGBA32,
                [](auto* surface, auto* to) { return IMG_SavePNG_RW(surface, to, 0); });
}

}  // namespace Engine
