#include "engine/ui/text.h"

#include "engine/base/state.h"
#include "engine/text/terms.h"

namespace Engine {

ENGINE_REGISTER(Text);

namespace {

/// All labels share this typesetter. The lines that it makes are valid until the next call of Set.
Typesetter& SharedTypesetter() { return State::Get<Typesetter>(); }

/// Used by labels without a material of their own.
struct StandardTextMaterial {
  Asset<Material> material = MakeAsset<Material>(Shader::Find("text"));
};

}  // namespace

void Text::Describe(Description<Text>& d) {
  d.Base<Graphic>()
      .Fields<&Text::text, &Text::key, &Text::font, &Text::size, &Text::lineSpacing, &Text::align,
              &Text::wrap, &Text::shrink, &Text::rich, &Text::evenDigits, &Text::edge, &Text::weight,
              &Text::edgeWidth, &Text::edgeDrop, &Text::sameSizeAs>()
      .ContentReader<&Text::ReadText>("text")  // content calls ReadText instead of setting the field
      .Changed<&Text::MarkTextChanged>();
}

/// Called when content sets "text". Clears `key`, as a key from the template would override this text.
void Text::ReadText(std::string_view value, const ReadContext&) {
  text = value;
  key.clear();
}

/// Called after any change that affects the letters or their size.
void Text::MarkTextChanged() {
  MarkOutdated();
  PreferredLengthChanged();
  if (sameSizeAs) sameSizeAs->MarkOutdated();  // the other label may depend on this one, too
}

void Text::Set(std::string_view value) {
  if (key.empty() && text == value) return;
  key.clear();
  text.assign(value);
  MarkTextChanged();
}

void Text::SetKey(std::string_view value) {
  if (key == value) return;
  key = value;
  MarkTextChanged();
}

const std::string& Text::Value() const { return key.empty() ? text : Terms::Get(key); }
bool Text::IsOutdated() const {
  return (!key.empty() && builtTermsVersion != Terms::Version()) || builtLabelToMatch != LabelToMatch();
}

TextStyle Text::MakeStyle(const Engine::Font& usedFont) const {
  return {
      .font = &usedFont, .size = size, .lineSpacing = lineSpacing, .rich = rich, .evenDigits = evenDigits};
}

float Text::PreferredLength(int axis) {
  const Asset<Engine::Font> usedFont = UsedFont();
  if (!usedFont) return 0;
  TextStyle style = MakeStyle(*usedFont);
  // The height depends on where the lines are broken.
  if (axis == 1 && wrap) style.width = Rect::Of(Object())->Width();
  SharedTypesetter().Set(Value(), style);
  return axis == 0 ? SharedTypesetter().Width() : SharedTypesetter().Height();
}

/// Sets the text in the shared typesetter. Returns whether it fits into the area.
bool Text::SetAndCheckFit(const TextStyle& style, const Box& area) const {
  constexpr float closeEnough = 0.01f;
  Typesetter& typesetter = SharedTypesetter();
  typesetter.Set(Value(), style);
  const PackedFontHeader& header = style.font->Header();
  // From the top of the first line's capital letters to the bottom of the last line.
  const float height =
      typesetter.Height() - typesetter.LineHeight() + (header.capitalHeight + header.descent) * style.size;
  return typesetter.Width() <= area.width + closeEnough && height <= area.height + closeEnough;
}

/// Sets the text in the shared typesetter, and reduces `style.size` until it fits into the area.
void Text::ShrinkToFit(TextStyle& style, const Box& area) const {
  if (SetAndCheckFit(style, area)) return;
  if (!shrink || area.width <= 0 || area.height <= 0) return;
  constexpr float smallestFactor = 0.3f;
  float fittingSize = style.size * smallestFactor, tooLargeSize = style.size;
  for (int i = 0; i < 7; ++i) {  // each round halves the range
    style.size = (fittingSize + tooLargeSize) / 2;
    if (SetAndCheckFit(style, area))
      fittingSize = style.size;
    else
      tooLargeSize = style.size;
  }
  style.size = fittingSize;
  SharedTypesetter().Set(Value(), style);
}

float Text::FittingSize() const {
  const Asset<Engine::Font> usedFont = UsedFont();
  if (!usedFont) return size;
  const Box area = Rect::Of(Object())->Area();
  TextStyle style = MakeStyle(*usedFont);
  if (wrap) style.width = area.width;
  ShrinkToFit(style, area);
  return style.size;
}

/// Makes centred lines about equally long: narrows the text until it would need another line. Called after
/// ShrinkToFit, which has set the text in the shared typesetter.
void Text::BalanceLines(TextStyle& style) const {
  Typesetter& typesetter = SharedTypesetter();
  const std::size_t lineCount = typesetter.Lines().size();
  if (lineCount < 2 || style.width <= 0) return;
  float tooNarrow = style.width / 2, wideEnough = style.width;
  for (int i = 0; i < 6; ++i) {  // each round halves the range
    style.width = (tooNarrow + wideEnough) / 2;
    typesetter.Set(Value(), style);
    const bool fits = typesetter.Lines().size() == lineCount && typesetter.Width() <= style.width;
    if (fits)
      wideEnough = style.width;
    else
      tooNarrow = style.width;
  }
  style.width = wideEnough;
  typesetter.Set(Value(), style);
}

void Text::Build(const Box& area) {
  builtTermsVersion = Terms::Version();  // so that IsOutdated notices when translated texts change
  const Asset<Engine::Font> usedFont = UsedFont();
  if (!usedFont) return;
  TextStyle style = MakeStyle(*usedFont);
  if (wrap) style.width = area.width;
  // Uses the size of the label that this one must match, and remembers that label for IsOutdated.
  builtLabelToMatch = LabelToMatch();
  if (builtLabelToMatch) style.size = std::min(style.size, builtLabelToMatch->FittingSize());
  ShrinkToFit(style, area);
  if (align.point.x == 0.5f) BalanceLines(style);

  const float firstBaseline = FirstBaseline(style, area);
  // Draws the edges of all letters first, so that no edge covers another letter.
  if (edge.a > 0)
    AddLayer(style, area, firstBaseline, {.extraWeight = edgeWidth, .drop = edgeDrop, .edgeColour = &edge});
  AddLayer(style, area, firstBaseline, {.extraWeight = weight, .drop = 0, .edgeColour = nullptr});
}

/// Returns the height of the first line's baseline, which depends on the vertical alignment.
float Text::FirstBaseline(const TextStyle& style, const Box& area) const {
  const PackedFontHeader& header = style.font->Header();
  const float heightOfOtherLines = SharedTypesetter().Height() - SharedTypesetter().LineHeight();
  if (align.point.y > 0.5f) return area.Top() - header.ascent * style.size;  // at the top
  if (align.point.y < 0.5f) return area.bottom + header.descent * style.size + heightOfOtherLines;
  // Centres the text as if all its letters were capitals.
  return area.Centre().y + (heightOfOtherLines - header.capitalHeight * style.size) / 2;
}

/// Adds the quads of all letters for one layer, and those of the sprites between them.
void Text::AddLayer(const TextStyle& style, const Box& area, float firstBaseline, const Layer& layer) {
  const Typesetter& typesetter = SharedTypesetter();
  // The edge lies a little lower than the letters.
  const float baseline = firstBaseline - layer.drop * style.size;
  std::size_t i = 0;  // in the list of letters, which all lines share
  for (const Typesetter::Line& line : typesetter.Lines()) {
    // Each letter's pen contains how far its line is below the first one. So all lines start at one height.
    const Vec2 lineStart(area.left + (area.width - line.width) * align.point.x, baseline);
    for (; i < line.end; ++i) {
      const TextLetter& letter = typesetter.Letters()[i];
      const bool isEdge = layer.edgeColour != nullptr;
      if (letter.sprite && !isEdge) AddSprite(letter, style, lineStart + letter.pen);
      if (letter.glyph && letter.glyph->width) AddLetter(letter, style, lineStart + letter.pen, layer);
    }
  }
}

/// Adds the quad of one letter. `pen` is where the letter begins on its baseline.
void Text::AddLetter(const TextLetter& letter, const TextStyle& style, Vec2 pen, const Layer& layer) {
  const PackedGlyph& glyph = *letter.glyph;
  const Engine::Texture& texture = style.font->Page(glyph);
  const Vec2 texel(1.f / float(texture.Width()), 1.f / float(texture.Height()));
  const Colour colour = layer.edgeColour ? *layer.edgeColour : letter.colour.value_or(GetColour());
  const Material* material =
      GetMaterial() ? GetMaterial().Get() : State::Get<StandardTextMaterial>().material.Get();
  const Box area{pen.x + glyph.drawn.left * style.size, pen.y + glyph.drawn.bottom * style.size,
                 glyph.drawn.width * style.size, glyph.drawn.height * style.size};
  const Box uv{float(glyph.x) * texel.x, float(glyph.y) * texel.y, float(glyph.width) * texel.x,
               float(glyph.height) * texel.y};
  // Makes each stroke heavier: moves its outline outwards on both sides, by half of the extra weight.
  const float outlineShift = style.font->OutlineShift(layer.extraWeight / 2);
  AddQuad(material, &texture, area, uv, Premultiplied(colour, Additive()), outlineShift);
}

/// Draws a sprite in the text. Its centre is at half the height of a capital letter.
void Text::AddSprite(const TextLetter& letter, const TextStyle& style, Vec2 pen) {
  const Sprite& sprite = *letter.sprite;
  const float height = Typesetter::spriteHeight * style.size, scale = height / sprite.Size().y;
  const float bottom = pen.y + (style.font->Header().capitalHeight * style.size - height) / 2;
  const Box& trimmed = sprite.TrimmedArea();
  AddQuad(/*material=*/nullptr, &sprite.Page(),
          {pen.x + trimmed.left * scale, bottom + trimmed.bottom * scale, trimmed.width * scale,
           trimmed.height * scale},
          sprite.Uv(), Premultiplied({1, 1, 1, GetColour().a}, Additive()));
}

}  // namespace Engine
