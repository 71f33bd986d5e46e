#include "pack/draw_svg.h"

#include <cairo.h>
#include <librsvg/rsvg.h>

#include <cstring>
#include <stdexcept>

namespace Pack {

struct Svg::Handle {
  RsvgHandle* rsvg = nullptr;
  ~Handle() {
    if (rsvg) g_object_unref(rsvg);
  }
};

namespace {

/// Returns "file:line: what is wrong" for an error of librsvg or libxml, and frees the error. Leaves out the
/// line if the error names none.
std::string ErrorText(const std::string& file, GError* error) {
  std::string message = error ? error->message : "can't be drawn";
  if (error) g_error_free(error);
  std::string line;
  // A message is, for example, "XML parse error: … on line 3 column 7 of data: Premature end of data".
  constexpr std::string_view beforeLine = " on line ", beforeReason = "data: ";
  if (const std::size_t at = message.find(beforeLine); at != message.npos) {
    line = ':' + std::to_string(std::atoi(message.c_str() + at + beforeLine.size()));
    if (const std::size_t reason = message.find(beforeReason, at); reason != message.npos)
      message = message.substr(reason + beforeReason.size());
  }
  while (message.ends_with('\n')) message.pop_back();
  return file + line + ": " + message;
}

/// An empty picture in memory, and the context that draws on it.
class Surface {
 public:
  Surface(int width, int height)
      : surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height)),
        context(cairo_create(surface)) {
    if (cairo_status(context) != CAIRO_STATUS_SUCCESS)
      throw std::runtime_error(cairo_status_to_string(cairo_status(context)));
  }
  ~Surface() {
    cairo_destroy(context);
    cairo_surface_destroy(surface);
  }
  Surface(const Surface&) = delete;
  Surface& operator=(const Surface&) = delete;

  cairo_surface_t* const surface;
  cairo_t* const context;
};

/// Calls `call` with each of Cairo's pixels, and with the offset of this pixel in Pixels::bytes. Cairo's
/// pixels are 32-bit numbers with the opacity in the highest byte, in rows from the top. The rows of
/// Pixels::bytes begin at the bottom.
template <class F>
void ForEachPixel(Surface& surface, std::size_t width, std::size_t height, F&& call) {
  cairo_surface_flush(surface.surface);
  unsigned char* topRow = cairo_image_surface_get_data(surface.surface);
  const auto stride = std::size_t(cairo_image_surface_get_stride(surface.surface));
  for (std::size_t y = 0; y < height; ++y)
    for (std::size_t x = 0; x < width; ++x)
      call(*reinterpret_cast<std::uint32_t*>(topRow + (height - 1 - y) * stride + x * 4),
           (y * width + x) * 4);
  cairo_surface_mark_dirty(surface.surface);
}

}  // namespace

Svg::Svg(const std::string& file, std::string_view text) : handle(new Handle), file(file) {
  GError* error = nullptr;
  handle->rsvg = rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text.data()), text.size(), &error);
  if (!handle->rsvg) throw std::runtime_error(ErrorText(file, error));
  if (const Engine::Vec2 size = Size(); size.x <= 0 || size.y <= 0)
    throw std::runtime_error(file + ": missing viewBox");
}

Svg::~Svg() = default;

Engine::Vec2 Svg::Size() const {
  gboolean hasWidth, hasHeight, hasBox;
  RsvgLength width, height;
  RsvgRectangle box;
  rsvg_handle_get_intrinsic_dimensions(handle->rsvg, &hasWidth, &width, &hasHeight, &height, &hasBox, &box);
  return hasBox ? Engine::Vec2(box.width, box.height) : Engine::Vec2(0);
}

bool Svg::HasId(const std::string& id) const { return rsvg_handle_has_sub(handle->rsvg, ('#' + id).c_str()); }

Pixels Svg::Draw(int width, int height, const std::vector<std::string>& ids) const {
  Surface surface(width, height);
  const Engine::Vec2 size = Size();
  cairo_scale(surface.context, width / double(size.x), height / double(size.y));
  const RsvgRectangle viewport{0, 0, size.x, size.y};
  GError* error = nullptr;
  bool succeeded = true;
  if (ids.empty()) succeeded = rsvg_handle_render_document(handle->rsvg, surface.context, &viewport, &error);
  for (const std::string& id : ids)
    succeeded = succeeded && rsvg_handle_render_layer(handle->rsvg, surface.context, ('#' + id).c_str(),
                                                      &viewport, &error);
  if (!succeeded) throw std::runtime_error(ErrorText(file, error));

  Pixels pixels{width, height, std::vector<std::byte>(std::size_t(width) * std::size_t(height) * 4)};
  ForEachPixel(surface, std::size_t(width), std::size_t(height),
               [&](std::uint32_t& pixel, std::size_t offset) {
                 // Cairo's order, from the highest byte: opacity, red, green, blue.
                 pixels.bytes[offset] = std::byte(pixel >> 16);
                 pixels.bytes[offset + 1] = std::byte(pixel >> 8);
                 pixels.bytes[offset + 2] = std::byte(pixel);
                 pixels.bytes[offset + 3] = std::byte(pixel >> 24);
               });
  return pixels;
}

void WritePng(const std::string& file, const Pixels& pixels) {
  Surface surface(pixels.width, pixels.height);
  ForEachPixel(surface, std::size_t(pixels.width), std::size_t(pixels.height),
               [&](std::uint32_t& pixel, std::size_t offset) {
                 auto channel = [&](std::size_t i) { return std::uint32_t(pixels.bytes[offset + i]); };
                 // Cairo's order, from the highest byte: opacity, red, green, blue.
                 pixel = channel(3) << 24 | channel(0) << 16 | channel(1) << 8 | channel(2);
               });
  const cairo_status_t status = cairo_surface_write_to_png(surface.surface, file.c_str());
  if (status != CAIRO_STATUS_SUCCESS) throw std::runtime_error(file + ": " + cairo_status_to_string(status));
}

}  // namespace Pack
