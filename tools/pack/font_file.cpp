#include "pack/font_file.h"

#include <ft2build.h>
#include <hb.h>

#include <algorithm>
#include <stdexcept>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace Pack {

struct FontFile::Faces {
  FT_Library library = nullptr;
  FT_Face face = nullptr;
  hb_font_t* font = nullptr;
  hb_buffer_t* buffer = hb_buffer_create();
  float unit = 1;  // size of a font unit in ems

  ~Faces() {
    hb_buffer_destroy(buffer);
    hb_font_destroy(font);
    if (face) FT_Done_Face(face);
    if (library) FT_Done_FreeType(library);
  }
};

namespace {

/// Follows an outline and turns its curves into strokes.
struct Pen {
  float scale;
  Engine::Vec2 at;
  std::vector<Stroke> strokes;

  Engine::Vec2 Scaled(const FT_Vector* to) const { return Engine::Vec2(to->x, to->y) * scale; }
  /// Adds strokes along a curve, from point(0) to point(1). `length` must be at least the curve's length.
  template <class F>
  int Follow(float length, F&& point) {
    const int steps = std::max(1, int(std::ceil(length * 2)));
    for (int i = 1; i <= steps; ++i) {
      const Engine::Vec2 next = point(float(i) / float(steps));
      strokes.push_back({at, next});
      at = next;
    }
    return 0;
  }

  static int Move(const FT_Vector* to, void* user) {
    Pen& pen = *static_cast<Pen*>(user);
    pen.at = pen.Scaled(to);
    return 0;
  }
  static int Line(const FT_Vector* to, void* user) {
    Pen& pen = *static_cast<Pen*>(user);
    const Engine::Vec2 a = pen.at, b = pen.Scaled(to);
    return pen.Follow(glm::distance(a, b), [=](float t) { return glm::mix(a, b, t); });
  }
  static int Conic(const FT_Vector* control, const FT_Vector* to, void* user) {
    Pen& pen = *static_cast<Pen*>(user);
    const Engine::Vec2 a = pen.at, b = pen.Scaled(control), c = pen.Scaled(to);
    return pen.Follow(glm::distance(a, b) + glm::distance(b, c),
                      [=](float t) { return glm::mix(glm::mix(a, b, t), glm::mix(b, c, t), t); });
  }
  static int Cubic(const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* user) {
    Pen& pen = *static_cast<Pen*>(user);
    const Engine::Vec2 a = pen.at, b = pen.Scaled(first), c = pen.Scaled(second), d = pen.Scaled(to);
    return pen.Follow(glm::distance(a, b) + glm::distance(b, c) + glm::distance(c, d), [=](float t) {
      const Engine::Vec2 middle = glm::mix(b, c, t);
      return glm::mix(glm::mix(glm::mix(a, b, t), middle, t), glm::mix(middle, glm::mix(c, d, t), t), t);
    });
  }
};

}  // namespace

FontFile::FontFile(const std::string& file) : faces(new Faces) {
  if (FT_Init_FreeType(&faces->library) || FT_New_Face(faces->library, file.c_str(), 0, &faces->face) ||
      !FT_IS_SCALABLE(faces->face))
    throw std::runtime_error(file + ": not a scalable font");
  hb_blob_t* blob = hb_blob_create_from_file(file.c_str());
  hb_face_t* face = hb_face_create(blob, 0);
  faces->font = hb_font_create(face);
  faces->unit = 1 / float(hb_face_get_upem(face));
  hb_face_destroy(face);
  hb_blob_destroy(blob);
}

FontFile::~FontFile() = default;

std::uint32_t FontFile::Glyph(char32_t character) const { return FT_Get_Char_Index(faces->face, character); }

float FontFile::Advance(std::uint32_t glyph) const {
  return float(hb_font_get_glyph_h_advance(faces->font, glyph)) * faces->unit;
}

float FontFile::Kerning(char32_t first, char32_t second) const {
  // Switch ligatures off, as the game draws a separate glyph for each character.
  static const hb_feature_t features[] = {
      {HB_TAG('l', 'i', 'g', 'a'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
      {HB_TAG('c', 'l', 'i', 'g'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
      {HB_TAG('c', 'a', 'l', 't'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END}};
  const hb_codepoint_t text[] = {first, second};
  hb_buffer_clear_contents(faces->buffer);
  hb_buffer_add_codepoints(faces->buffer, text, 2, 0, 2);
  hb_buffer_guess_segment_properties(faces->buffer);
  hb_buffer_set_direction(faces->buffer, HB_DIRECTION_LTR);
  hb_shape(faces->font, faces->buffer, features, std::size(features));
  unsigned count = 0;
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(faces->buffer, &count);
  if (count != 2) return 0;
  const int apart = places[0].x_advance + places[1].x_offset;
  return float(apart) * faces->unit - Advance(Glyph(first));
}

std::vector<Stroke> FontFile::Outline(std::uint32_t glyph, float size) const {
  if (FT_Load_Glyph(faces->face, glyph, FT_LOAD_NO_SCALE) ||
      faces->face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
    throw std::runtime_error("glyph " + std::to_string(glyph) + " has no outline");
  Pen pen{size * faces->unit, {}, {}};
  const FT_Outline_Funcs moves{Pen::Move, Pen::Line, Pen::Conic, Pen::Cubic, 0, 0};
  FT_Outline_Decompose(&faces->face->glyph->outline, &moves, &pen);
  return pen.strokes;
}

float FontFile::Ascent() const { return float(faces->face->ascender) * faces->unit; }
float FontFile::Descent() const { return -float(faces->face->descender) * faces->unit; }
float FontFile::LineHeight() const { return float(faces->face->height) * faces->unit; }

}  // namespace Pack
