#include "engine/text/typesetter.h"

#include <charconv>

#include "engine/text/characters.h"

namespace Engine {

namespace {

constexpr char32_t firstIdeograph = 0x2e80;  // lines may break after any character from this code on
constexpr bool IsBlank(char32_t c) { return c == ' ' || c == '\t' || c == 0x3000; }
constexpr bool BreaksAfter(char32_t c) {
  return c == '-' || c == 0x2013 || c == 0x2014 || c >= firstIdeograph;
}
constexpr bool IsDigit(char32_t c) { return c >= '0' && c <= '9'; }

std::optional<Colour> ReadHex(std::string_view text) {
  std::uint32_t bits = 0;
  if (text.size() != 7 && text.size() != 9) return {};
  auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), bits, 16);
  if (text[0] != '#' || error != std::errc() || end != text.data() + text.size()) return {};
  return text.size() == 7 ? Colour::Hex(bits) : Colour::Hex(bits >> 8, float(bits & 255) / 255);
}

}  // namespace

float Typesetter::Width() const {
  float most = 0;
  for (const Line& line : lines) most = std::max(most, line.width);
  return most;
}

TextLetter& Typesetter::Add(float advance) {
  if (count == letters.size()) letters.emplace_back();
  TextLetter& letter = letters[count++];
  letter.glyph = nullptr;
  letter.sprite = nullptr;
  letter.pen = {pen, -step * static_cast<float>(lines.size())};
  letter.colour = colours.empty() ? std::nullopt : std::optional(colours.back());
  pen += advance;
  width = pen;
  if (style.width > 0 && width > style.width && lastBreak.letter > lineStart) EndLine(lastBreak);
  return letters[count - 1];
}

void Typesetter::EndLine(const Break& at) {
  lines.push_back({at.letter, at.width});
  for (std::size_t i = at.letter; i < count; ++i) letters[i].pen += Vec2(-at.next, -step);
  pen -= at.next;
  width = std::max(width - at.next, 0.f);
  lineStart = at.letter;
  lastBreak = {};
}

/// Applies a valid tag at the start of the text, and removes it. Returns false if there is none.
bool Typesetter::TakeTag(std::string_view& text) {
  const auto end = text.find('>');
  if (end == text.npos) return false;
  const std::string_view tag = text.substr(1, end - 1);
  constexpr std::string_view colour = "color=", sprite = "sprite name=";
  if (tag.starts_with(colour)) {
    const auto read = ReadHex(tag.substr(colour.size()));
    if (!read) return false;
    colours.push_back(*read);
  } else if (tag == "br") {
    EndLine({count, pen, width});
  } else if (tag == "/color") {
    if (!colours.empty()) colours.pop_back();
  } else if (tag.starts_with(sprite)) {
    std::string_view name = tag.substr(sprite.size());
    if (name.size() > 1 && name.front() == '"' && name.back() == '"') name = name.substr(1, name.size() - 2);
    path = "icons/";
    path += name;
    const auto picture = Load<Sprite>(path);
    if (!picture) return false;
    const Vec2 size = picture->Size();
    Add(size.y > 0 ? size.x / size.y * spriteHeight * style.size : 0).sprite = picture;
  } else {
    return false;
  }
  text.remove_prefix(end + 1);
  return true;
}

void Typesetter::Set(std::string_view text, const TextStyle& wanted) {
  style = wanted;
  const Font& font = *style.font;
  count = lineStart = 0;
  lines.clear();
  colours.clear();
  step = font.Header().lineHeight * style.size * style.lineSpacing;
  pen = width = 0;
  lastBreak = {};
  const PackedGlyph* before = nullptr;
  while (!text.empty()) {
    if (style.rich && text[0] == '<' && TakeTag(text)) {
      before = nullptr;
      continue;
    }
    const char32_t c = TakeCharacter(text);
    if (c == '\n') {
      EndLine({count, pen, width});
      before = nullptr;
      continue;
    }
    if (c == '\r') continue;
    const PackedGlyph& glyph = font.Letter(c == '\t' ? U' ' : c);
    const bool even = style.evenDigits && IsDigit(c);
    if (before && !even) pen += font.Kerning(*before, c) * style.size;
    before = even ? nullptr : &glyph;
    if (IsBlank(c)) {
      pen += glyph.advance * style.size;
      lastBreak = {count, pen, width};
      continue;
    }
    TextLetter& letter = Add((even ? font.DigitWidth() : glyph.advance) * style.size);
    letter.glyph = &glyph;
    if (even) letter.pen.x += (font.DigitWidth() - glyph.advance) / 2 * style.size;
    if (BreaksAfter(c)) lastBreak = {count, pen, width};
  }
  lines.push_back({count, width});
}

}  // namespace Engine
