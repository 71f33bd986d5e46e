#include "engine/ui/text.h"

#include "engine/base/state.h"
#include "engine/text/terms.h"

namespace Engine {

ENGINE_REGISTER(Text);

namespace {

/// All labels share this typesetter. The lines that it makes are valid until the next call of Set.
Typesetter& Setter() { return State::Part<Typesetter>(); }

struct Look {
  Asset<Material> material = MakeAsset<Material>(Shader::Find("text"));
};

}  // namespace

void Text::Describe(Description<Text>& d) {
  d.Base<Graphic>()
      .Fields<&Text::text, &Text::key, &Text::font, &Text::size, &Text::lineSpacing, &Text::align,
              &Text::wrap, &Text::shrink, &Text::rich, &Text::evenDigits, &Text::edge, &Text::weight,
              &Text::edgeWidth, &Text::edgeDrop, &Text::sameSizeAs>()
      .CustomKey<&Text::ReadText>("text")
      .Changed<&Text::Touch>();
}

/// Called when content sets "text". Clears `key`, as a key from the template would override this text.
void Text::ReadText(std::string_view value, const ReadContext&) {
  text = value;
  key.clear();
}

void Text::Touch() {
  MarkOutdated();
  ChangeLength();
  if (sameSizeAs) sameSizeAs->MarkOutdated();
}

void Text::Set(std::string_view value) {
  if (key.empty() && text == value) return;
  key.clear();
  text.assign(value);
  Touch();
}

void Text::SetKey(std::string_view value) {
  if (key == value) return;
  key = value;
  Touch();
}

const std::string& Text::Value() const { return key.empty() ? text : Terms::Get(key); }
bool Text::Outdated() const {
  return (!key.empty() && builtTerms != Terms::Version()) || builtBeside != Companion();
}

TextStyle Text::Style(const Engine::Font& face) const {
  return {.font = &face, .size = size, .lineSpacing = lineSpacing, .rich = rich, .evenDigits = evenDigits};
}

float Text::Wanted(int axis) {
  const Asset<Engine::Font> face = font ? font : Engine::Font::Standard();
  if (!face) return 0;
  TextStyle style = Style(*face);
  if (axis == 1 && wrap) style.width = Rect::Of(Object())->Width();
  Setter().Set(Value(), style);
  return axis == 0 ? Setter().Width() : Setter().Height();
}

/// Sets the text, and shrinks it until it fits the area.
void Text::Fit(TextStyle& style, const Box& area) const {
  constexpr float closeEnough = 0.01f, smallest = 0.3f;
  Typesetter& setter = Setter();
  auto fits = [&] {
    setter.Set(Value(), style);
    const PackedFontHeader& face = style.font->Header();
    const float height = setter.Height() - setter.Step() + (face.capitalHeight + face.descent) * style.size;
    return setter.Width() <= area.width + closeEnough && height <= area.height + closeEnough;
  };
  if (fits() || !shrink || area.width <= 0 || area.height <= 0) return;
  float small = style.size * smallest, large = style.size;
  for (int i = 0; i < 7; ++i) {
    style.size = (small + large) / 2;
    (fits() ? small : large) = style.size;
  }
  style.size = small;
  fits();
}

float Text::FittingSize() const {
  const Asset<Engine::Font> face = font ? font : Engine::Font::Standard();
  if (!face) return size;
  const Box area = Rect::Of(Object())->Area();
  TextStyle style = Style(*face);
  if (wrap) style.width = area.width;
  Fit(style, area);
  return style.size;
}

/// Makes centred lines about equally long: narrows the text until it would need another line.
void Text::Balance(TextStyle& style) const {
  Typesetter& setter = Setter();
  const std::size_t lines = setter.Lines().size();
  if (lines < 2 || style.width <= 0) return;
  float narrow = style.width / 2, wide = style.width;
  for (int i = 0; i < 6; ++i) {
    style.width = (narrow + wide) / 2;
    setter.Set(Value(), style);
    const bool holds = setter.Lines().size() == lines && setter.Width() <= style.width;
    (holds ? wide : narrow) = style.width;
  }
  style.width = wide;
  setter.Set(Value(), style);
}

void Text::Build(const Box& area) {
  builtTerms = Terms::Version();
  const Asset<Engine::Font> face = font ? font : Engine::Font::Standard();
  if (!face) return;
  TextStyle style = Style(*face);
  if (wrap) style.width = area.width;
  builtBeside = Companion();
  if (builtBeside) style.size = std::min(style.size, builtBeside->FittingSize());
  Fit(style, area);
  if (align.at.x == 0.5f) Balance(style);

  const Typesetter& set = Setter();
  const PackedFontHeader& header = face->Header();
  const float below = set.Height() - set.Step(), capital = header.capitalHeight * style.size;
  // The baseline of the first line for each vertical alignment. `middle` centres the text as if all its
  // letters were capitals.
  const float top = area.Top() - header.ascent * style.size;
  const float middle = area.Centre().y + (below - capital) / 2;
  const float bottom = area.bottom + header.descent * style.size + below;
  const float base = align.at.y == 0.5f ? middle : align.at.y > 0.5f ? top : bottom;

  // Draws the edges of all letters first, so that no edge covers another letter.
  if (edge.a > 0) Write(style, area, base, {edgeWidth, edgeDrop, &edge});
  Write(style, area, base, {weight, 0, nullptr});
}

void Text::Write(const TextStyle& style, const Box& area, float base, const Layer& layer) {
  const Typesetter& set = Setter();
  std::size_t i = 0;
  for (const Typesetter::Line& line : set.Lines()) {
    const Vec2 start(area.left + (area.width - line.width) * align.at.x, base - layer.lower * style.size);
    for (; i < line.end; ++i) {
      const TextLetter& letter = set.Letters()[i];
      if (letter.sprite && !layer.only) PutPicture(letter, style, start + letter.pen);
      if (letter.glyph && letter.glyph->width) PutLetter(letter, style, start + letter.pen, layer);
    }
  }
}

void Text::PutLetter(const TextLetter& letter, const TextStyle& style, Vec2 pen, const Layer& layer) {
  const PackedGlyph& glyph = *letter.glyph;
  const Engine::Texture& page = style.font->Page(glyph);
  const Vec2 texel(1.f / float(page.Width()), 1.f / float(page.Height()));
  const Colour colour = layer.only ? *layer.only : letter.colour.value_or(GetColour());
  const Material* material = GetMaterial() ? GetMaterial().Get() : State::Part<Look>().material.Get();
  AddQuad(material, &page,
          {pen.x + glyph.drawn.left * style.size, pen.y + glyph.drawn.bottom * style.size,
           glyph.drawn.width * style.size, glyph.drawn.height * style.size},
          {float(glyph.x) * texel.x, float(glyph.y) * texel.y, float(glyph.width) * texel.x,
           float(glyph.height) * texel.y},
          Premultiplied(colour, Additive()), style.font->OutlineShift(layer.fatter / 2));
}

/// Draws a sprite in the text. Its centre is at half the height of a capital letter.
void Text::PutPicture(const TextLetter& letter, const TextStyle& style, Vec2 pen) {
  const Sprite& sprite = *letter.sprite;
  const float height = Typesetter::spriteHeight * style.size, scale = height / sprite.Size().y;
  const float bottom = pen.y + (style.font->Header().capitalHeight * style.size - height) / 2;
  const Box& drawn = sprite.TrimmedArea();
  AddQuad(
      nullptr, &sprite.Page(),
      {pen.x + drawn.left * scale, bottom + drawn.bottom * scale, drawn.width * scale, drawn.height * scale},
      sprite.Uv(), Premultiplied({1, 1, 1, GetColour().a}, Additive()));
}

}  // namespace Engine
