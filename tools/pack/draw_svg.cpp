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

/// Extracts the text and, if there is one, the line from a message of librsvg or libxml.
std::string Fault(const std::string& file, GError* error) {
  std::string text = error ? error->message : "can't be drawn";
  if (error) g_error_free(error);
  std::string line;
  if (const std::size_t at = text.find(" on line "); at != text.npos) {
    line = ':' + std::to_string(std::atoi(text.c_str() + at + 9));
    if (const std::size_t what = text.find("data: ", at); what != text.npos) text = text.substr(what + 6);
  }
  while (text.ends_with('\n')) text.pop_back();
  return file + line + ": " + text;
}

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

/// Cairo's pixels are 32-bit numbers with the opacity in the highest byte, in rows from the top.
template <class F>
void ForEachPixel(Surface& surface, std::size_t width, std::size_t height, F&& call) {
  cairo_surface_flush(surface.surface);
  unsigned char* top = cairo_image_surface_get_data(surface.surface);
  const auto stride = std::size_t(cairo_image_surface_get_stride(surface.surface));
  for (std::size_t y = 0; y < height; ++y)
    for (std::size_t x = 0; x < width; ++x)
      call(*reinterpret_cast<std::uint32_t*>(top + (height - 1 - y) * stride + x * 4), (y * width + x) * 4);
  cairo_surface_mark_dirty(surface.surface);
}

}  // namespace

Svg::Svg(const std::string& file, std::string_view text) : handle(new Handle), file(file) {
  GError* error = nullptr;
  handle->rsvg = rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text.data()), text.size(), &error);
  if (!handle->rsvg) throw std::runtime_error(Fault(file, error));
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

bool Svg::Has(const std::string& id) const { return rsvg_handle_has_sub(handle->rsvg, ('#' + id).c_str()); }

Pixels Svg::Draw(int width, int height, const std::vector<std::string>& ids) const {
  Surface surface(width, height);
  const Engine::Vec2 size = Size();
  cairo_scale(surface.context, width / double(size.x), height / double(size.y));
  const RsvgRectangle all{0, 0, size.x, size.y};
  GError* error = nullptr;
  bool sound = true;
  if (ids.empty()) sound = rsvg_handle_render_document(handle->rsvg, surface.context, &all, &error);
  for (const std::string& id : ids)
    sound =
        sound && rsvg_handle_render_layer(handle->rsvg, surface.context, ('#' + id).c_str(), &all, &error);
  if (!sound) throw std::runtime_error(Fault(file, error));

  Pixels pixels{width, height, std::vector<std::byte>(std::size_t(width) * std::size_t(height) * 4)};
  ForEachPixel(surface, std::size_t(width), std::size_t(height), [&](std::uint32_t& pixel, std::size_t at) {
    pixels.bytes[at] = std::byte(pixel >> 16);
    pixels.bytes[at + 1] = std::byte(pixel >> 8);
    pixels.bytes[at + 2] = std::byte(pixel);
    pixels.bytes[at + 3] = std::byte(pixel >> 24);
  });
  return pixels;
}

void WritePng(const std::string& file, const Pixels& pixels) {
  Surface surface(pixels.width, pixels.height);
  ForEachPixel(surface, std::size_t(pixels.width), std::size_t(pixels.height),
               [&](std::uint32_t& pixel, std::size_t at) {
                 auto byte = [&](std::size_t i) { return std::uint32_t(pixels.bytes[at + i]); };
                 pixel = byte(3) << 24 | byte(0) << 16 | byte(1) << 8 | byte(2);
               });
  const cairo_status_t status = cairo_surface_write_to_png(surface.surface, file.c_str());
  if (status != CAIRO_STATUS_SUCCESS) throw std::runtime_error(file + ": " + cairo_status_to_string(status));
}

}  // namespace Pack
