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
  float emsPerUnit = 1;  // converts the file's lengths

  ~Faces() {
    hb_buffer_destroy(buffer);
    hb_font_destroy(font);
    if (face) FT_Done_Face(face);
    if (library) FT_Done_FreeType(library);
  }
};

namespace {

/// Follows an outline and turns its curves into strokes. FreeType calls LineTo() and the others with the
/// pen as `user`. They return 0 to go on.
struct Pen {
  float scale;
  Engine::Vec2 at;  // the end of the last stroke
  std::vector<Stroke> strokes;

  Engine::Vec2 Scaled(const FT_Vector* to) const { return Engine::Vec2(to->x, to->y) * scale; }
  /// Adds strokes along a curve, from point(0) to point(1). `length` must be at least the curve's length.
  template <class F>
  void AddCurve(float length, F&& point) {
    const int steps = std::max(1, int(std::ceil(length * 2)));
    for (int i = 1; i <= steps; ++i) {
      const Engine::Vec2 next = point(float(i) / float(steps));
      strokes.push_back({at, next});
      at = next;
    }
  }

  static int MoveTo(const FT_Vector* to, void* user) {
    Pen& pen = *static_cast<Pen*>(user);
    pen.at = pen.Scaled(to);
    return 0;
  }
  static int LineTo(const FT_Vector* to, void* user) {
    Pen& pen = *static_cast<Pen*>(user);
    const Engine::Vec2 a = pen.at, b = pen.Scaled(to);
    pen.AddCurve(glm::distance(a, b), [=](float t) { return glm::mix(a, b, t); });
    return 0;
  }
  static int ConicTo(const FT_Vector* control, const FT_Vector* to, void* user) {
    Pen& pen = *static_cast<Pen*>(user);
    const Engine::Vec2 a = pen.at, b = pen.Scaled(control), c = pen.Scaled(to);
    pen.AddCurve(glm::distance(a, b) + glm::distance(b, c),
                 [=](float t) { return glm::mix(glm::mix(a, b, t), glm::mix(b, c, t), t); });
    return 0;
  }
  static int CubicTo(const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* user) {
    Pen& pen = *static_cast<Pen*>(user);
    const Engine::Vec2 a = pen.at, b = pen.Scaled(control1), c = pen.Scaled(control2), d = pen.Scaled(to);
    pen.AddCurve(glm::distance(a, b) + glm::distance(b, c) + glm::distance(c, d), [=](float t) {
      const Engine::Vec2 middle = glm::mix(b, c, t);
      return glm::mix(glm::mix(glm::mix(a, b, t), middle, t), glm::mix(middle, glm::mix(c, d, t), t), t);
    });
    return 0;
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
  faces->emsPerUnit = 1 / float(hb_face_get_upem(face));
  hb_face_destroy(face);
  hb_blob_destroy(blob);
}

FontFile::~FontFile() = default;

std::uint32_t FontFile::FindGlyph(char32_t character) const {
  return FT_Get_Char_Index(faces->face, character);
}

float FontFile::Advance(std::uint32_t glyph) const {
  return float(hb_font_get_glyph_h_advance(faces->font, glyph)) * faces->emsPerUnit;
}

/// Returns how much farther apart than usual the font sets these two characters, in ems; negative if closer.
/// Lets HarfBuzz set both, and compares their distance with the width of the first.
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
  const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(faces->buffer, &count);
  if (count != 2) return 0;  // the font merges or splits these glyphs
  const int distance = positions[0].x_advance + positions[1].x_offset;
  return float(distance) * faces->emsPerUnit - Advance(FindGlyph(first));
}

std::vector<Stroke> FontFile::Outline(std::uint32_t glyph, float size) const {
  if (FT_Load_Glyph(faces->face, glyph, FT_LOAD_NO_SCALE) ||
      faces->face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
    throw std::runtime_error("glyph " + std::to_string(glyph) + " has no outline");
  Pen pen{size * faces->emsPerUnit, {}, {}};
  const FT_Outline_Funcs callbacks{Pen::MoveTo, Pen::LineTo, Pen::ConicTo, Pen::CubicTo, 0, 0};
  FT_Outline_Decompose(&faces->face->glyph->outline, &callbacks, &pen);
  return pen.strokes;
}

float FontFile::Ascent() const { return float(faces->face->ascender) * faces->emsPerUnit; }
float FontFile::Descent() const { return -float(faces->face->descender) * faces->emsPerUnit; }
float FontFile::LineHeight() const { return float(faces->face->height) * faces->emsPerUnit; }

}  // namespace Pack
