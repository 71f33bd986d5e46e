/*
 * Converts colours to bytes, and pictures to and from PNG and JPEG files by means of SDL. Both
 * directions pass through an SDL surface with four bytes per pixel in the order of Rgba, so that
 * whole rows can be copied. ForEachRow reconciles the opposite row orders. For saving, Encode lets
 * SDL write to a stream that appends to a string, so no file on disk is involved.
 */
#include "engine/render/bitmap.h"

#include <SDL2/SDL_image.h>

#include <cstring>
#include <memory>
#include <stdexcept>

namespace Engine {

namespace {

std::uint8_t ToByte(float channel) {
  // Adding 0.5 makes the cast round instead of cutting off: 0.5 becomes 127.5 + 0.5 = 128, while 1
  // becomes 255.5 and thus 255.
  return static_cast<std::uint8_t>(std::clamp(channel, 0.f, 1.f) * 255 + 0.5f);
}

struct FreeSurface {
  void operator()(SDL_Surface* surface) const { SDL_FreeSurface(surface); }
};
using Surface = std::unique_ptr<SDL_Surface, FreeSurface>;

/// Visits the rows from the bottom up; SDL stores them from the top down.
template <class Visit>
void ForEachRow(SDL_Surface& surface, Visit&& visit) {
  // In a picture with three rows, row 0 is the surface's row 2. Rows are `pitch` bytes apart,
  // which may be more than their pixels need, so the picture can't be copied in one piece.
  for (int y = 0; y < surface.h; ++y)
    visit(y, static_cast<std::uint8_t*>(surface.pixels) + (surface.h - 1 - y) * surface.pitch);
}

std::size_t RowBytes(const Bitmap& bitmap) { return static_cast<std::size_t>(bitmap.width) * sizeof(Rgba); }

/// Makes `stream` append everything that SDL writes to it to `file`.
void RedirectToString(std::string& file, SDL_RWops& stream) {
  stream.type = SDL_RWOPS_UNKNOWN;
  stream.hidden.unknown.data1 = &file;
  // The stream can only be appended to: size and seek report failure, and read delivers nothing.
  stream.size = [](SDL_RWops*) -> Sint64 { return -1; };
  stream.seek = [](SDL_RWops*, Sint64, int) -> Sint64 { return -1; };
  stream.read = [](SDL_RWops*, void*, std::size_t, std::size_t) -> std::size_t { return 0; };
  stream.write = [](SDL_RWops* self, const void* data, std::size_t size, std::size_t count) {
    static_cast<std::string*>(self->hidden.unknown.data1)
        ->append(static_cast<const char*>(data), size * count);
    // SDL expects the number of items written, not of bytes.
    return count;
  };
  stream.close = [](SDL_RWops*) { return 0; };
}

/// Returns the contents of the image file that `save` makes from the bitmap.
template <class Save>
std::string Encode(const Bitmap& bitmap, SDL_PixelFormatEnum format, Save&& save) {
  Surface surface(SDL_CreateRGBSurfaceWithFormat(0, bitmap.width, bitmap.height, 32, SDL_PIXELFORMAT_RGBA32));
  SDL_RWops* stream = SDL_AllocRW();
  if (!surface || !stream) throw std::bad_alloc();
  ForEachRow(*surface, [&](int y, void* row) { std::memcpy(row, bitmap.Row(y), RowBytes(bitmap)); });
  // The converted surface is made before reset() frees the old one.
  if (format != SDL_PIXELFORMAT_RGBA32) surface.reset(SDL_ConvertSurfaceFormat(surface.get(), format, 0));

  std::string file;
  RedirectToString(file, *stream);  // from now on, `file` gets what SDL writes to the stream
  const bool saved = save(surface.get(), stream) == 0;
  // Comes before the check, so that the stream is also freed if saving has failed. `save` must
  // leave the stream open.
  SDL_FreeRW(stream);
  if (!saved) throw std::runtime_error(std::string("can't save the picture: ") + SDL_GetError());
  return file;
}

}  // namespace

Rgba ToBytes(Colour c) { return {ToByte(c.r), ToByte(c.g), ToByte(c.b), ToByte(c.a)}; }

Rgba Premultiplied(Colour c, float additive) {
  // White with an opacity of 0.5 gives 128 in all channels. With `additive` 1 the colours stay at
  // 128, but the opacity becomes 0, so nothing of the background is covered.
  return {ToByte(c.r * c.a), ToByte(c.g * c.a), ToByte(c.b * c.a), ToByte(c.a * (1 - additive))};
}

// The sizes are widened before they are multiplied, so that the product can't overflow an int.
// Neither may be negative.
Bitmap::Bitmap(int width, int height, Rgba fill)
    : width(width),
      height(height),
      pixels(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), fill) {}

std::optional<Bitmap> Bitmap::Decode(std::string_view file) {
  // The stream reads straight from `file` without copying it, so it is closed before this method
  // returns.
  SDL_RWops* stream = SDL_RWFromConstMem(file.data(), static_cast<int>(file.size()));
  if (!stream) return {};  // an empty file
  const bool supported = IMG_isPNG(stream) || IMG_isJPG(stream);
  Surface surface(supported ? IMG_Load_RW(stream, /*freesrc=*/0) : nullptr);
  SDL_RWclose(stream);
  // Files may hold other pixel formats, such as JPEG without opacity, but the rows copied below
  // must match Rgba.
  if (surface) surface.reset(SDL_ConvertSurfaceFormat(surface.get(), SDL_PIXELFORMAT_RGBA32, 0));
  // Reached with null for an unsupported format, a damaged file or a failed conversion.
  if (!surface) return {};
  Bitmap bitmap(surface->w, surface->h);
  ForEachRow(*surface, [&](int y, const void* row) { std::memcpy(bitmap.Row(y), row, RowBytes(bitmap)); });
  return bitmap;
}

std::string Bitmap::ToJpeg() const {
  return Encode(*this, SDL_PIXELFORMAT_RGB24, [](auto* surface, auto* stream) {
    return IMG_SaveJPG_RW(surface, stream, /*freedst=*/0, /*quality=*/100);
  });
}

std::string Bitmap::ToPng() const {
  return Encode(*this, SDL_PIXELFORMAT_RGBA32,
                [](auto* surface, auto* stream) { return IMG_SavePNG_RW(surface, stream, /*freedst=*/0); });
}

}  // namespace Engine
