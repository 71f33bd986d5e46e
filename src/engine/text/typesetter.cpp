#include "engine/text/typesetter.h"

#include "engine/describe/values.h"
#include "engine/text/characters.h"

namespace Engine {

namespace {

constexpr char32_t firstIdeograph = 0x2e80;  // lines may break after any character from this code on
constexpr bool IsBlank(char32_t c) { return c == ' ' || c == '\t' || c == 0x3000; }
constexpr bool BreaksAfter(char32_t c) {
  return c == '-' || c == 0x2013 || c == 0x2014 || c >= firstIdeograph;
}
constexpr bool IsDigit(char32_t c) { return c >= '0' && c <= '9'; }

}  // namespace

float Typesetter::Width() const {
  float longest = 0;
  for (const Line& line : lines) longest = std::max(longest, line.width);
  return longest;
}

/// Adds an empty letter or sprite to the current line, for the caller to fill. If the line has become too
/// long, ends it at the last possible break.
TextLetter& Typesetter::AddLetter(float advance) {
  if (letterCount == letters.size()) letters.emplace_back();
  TextLetter& letter = letters[letterCount++];
  letter.glyph = nullptr;
  letter.sprite = nullptr;
  letter.pen = {penX, -lineHeight * static_cast<float>(lines.size())};
  letter.colour = openColours.empty() ? std::nullopt : std::optional(openColours.back());
  penX += advance;
  lineWidth = penX;
  const bool isTooLong = style.width > 0 && lineWidth > style.width;
  const bool hasBreak = lastBreak.nextLetter > firstOfLine;
  if (isTooLong && hasBreak) EndLine(lastBreak);
  return letter;
}

/// Ends the current line at the break, and moves the letters that follow the break to the next line.
void Typesetter::EndLine(const Break& lineBreak) {
  // A blank at the break belongs to neither line: `lineWidth` ends before it, and `nextLetterX` is behind it.
  lines.push_back({lineBreak.nextLetter, lineBreak.lineWidth});
  for (std::size_t i = lineBreak.nextLetter; i < letterCount; ++i)
    letters[i].pen += Vec2(-lineBreak.nextLetterX, -lineHeight);
  penX -= lineBreak.nextLetterX;
  lineWidth = std::max(lineWidth - lineBreak.nextLetterX, 0.f);
  firstOfLine = lineBreak.nextLetter;
  lastBreak = {};
}

/// Applies the tag at the start of the text, such as <br>, and removes it from the text. Returns false if the
/// text doesn't start with a valid tag.
bool Typesetter::ApplyTag(std::string_view& text) {
  const auto end = text.find('>');
  if (end == text.npos) return false;
  const std::string_view tag = text.substr(1, end - 1);
  constexpr std::string_view colour = "color=", sprite = "sprite name=";
  if (tag.starts_with(colour)) {
    const auto newColour = ColourFromHex(tag.substr(colour.size()));
    if (!newColour) return false;
    openColours.push_back(*newColour);
  } else if (tag == "br") {
    EndLine({letterCount, penX, lineWidth});
  } else if (tag == "/color") {
    if (!openColours.empty()) openColours.pop_back();
  } else if (tag.starts_with(sprite)) {
    std::string_view name = tag.substr(sprite.size());
    if (name.size() > 1 && name.front() == '"' && name.back() == '"') name = name.substr(1, name.size() - 2);
    spritePath = "icons/";
    spritePath += name;
    const auto picture = Load<Sprite>(spritePath);
    if (!picture) return false;
    const Vec2 size = picture->Size();
    const float widthInText = size.y > 0 ? size.x / size.y * spriteHeight * style.size : 0;
    AddLetter(widthInText).sprite = picture;
  } else {
    return false;
  }
  text.remove_prefix(end + 1);
  return true;
}

/// Removes the previous text.
void Typesetter::Clear() {
  letterCount = firstOfLine = 0;
  lines.clear();
  openColours.clear();
  penX = lineWidth = 0;
  lastBreak = {};
}

void Typesetter::Set(std::string_view text, const TextStyle& newStyle) {
  Clear();
  style = newStyle;
  const Font& font = *style.font;
  lineHeight = font.Header().lineHeight * style.size * style.lineSpacing;
  const PackedGlyph* previous = nullptr;  // null if the next letter has no kerning
  while (!text.empty()) {
    if (style.rich && text[0] == '<' && ApplyTag(text)) {
      previous = nullptr;
      continue;
    }
    const char32_t c = TakeCharacter(text);
    if (c == '\n') {
      EndLine({letterCount, penX, lineWidth});
      previous = nullptr;
      continue;
    }
    if (c == '\r') continue;
    const PackedGlyph& glyph = font.GlyphFor(c == '\t' ? U' ' : c);
    // With evenDigits, all digits are as wide as the widest one, and have no kerning.
    const bool usesDigitWidth = style.evenDigits && IsDigit(c);
    if (previous && !usesDigitWidth) penX += font.Kerning(*previous, c) * style.size;
    previous = usesDigitWidth ? nullptr : &glyph;
    if (IsBlank(c)) {
      penX += glyph.advance * style.size;
      lastBreak = {letterCount, penX, lineWidth};
      continue;
    }
    TextLetter& letter = AddLetter((usesDigitWidth ? font.DigitWidth() : glyph.advance) * style.size);
    letter.glyph = &glyph;
    if (usesDigitWidth)  // centre the digit
      letter.pen.x += (font.DigitWidth() - glyph.advance) / 2 * style.size;
    if (BreaksAfter(c)) lastBreak = {letterCount, penX, lineWidth};
  }
  lines.push_back({letterCount, lineWidth});
}

}  // namespace Engine
