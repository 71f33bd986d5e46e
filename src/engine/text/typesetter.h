// Puts the letters of a text in lines.
#pragma once
#include <span>

#include "engine/render/sprite.h"
#include "engine/text/font.h"

namespace Engine {

/// Everything but the place and the look of a text.
struct TextStyle {
  const Font* font = nullptr;
  float size = 42;
  float width = 0;  // lines break before they get longer; 0: only where the text says so
  float lineSpacing = 1;
  bool rich = false;        // <color=#RRGGBB>…</color>, <br>, <sprite name="coin">: a picture of icons/
  bool evenDigits = false;  // so that a counter does not tremble
};

struct TextLetter {
  const PackedGlyph* glyph = nullptr;  // none: a picture
  Asset<Sprite> sprite;
  Vec2 pen{0};  // on the base line, from the left end of its line; the first line lies at 0, others below
  std::optional<Colour> colour;  // when the text says one
};

/// Reuses its buffers: setting a text anew allocates nothing once they are large enough. Blanks at the end of
/// a line take no width.
class Typesetter {
 public:
  static constexpr float pictureHeight = 1.15f;  // as part of the letters' size
  struct Line {
    std::size_t end;  // of its letters
    float width;
  };
  void Set(std::string_view text, const TextStyle& style);

  std::span<const TextLetter> Letters() const { return {letters.data(), count}; }
  std::span<const Line> Lines() const { return lines; }
  /// Of the longest line.
  float Width() const;
  /// From one base line to the next.
  float Step() const { return step; }
  float Height() const { return step * static_cast<float>(lines.size()); }

 private:
  struct Break {
    std::size_t letter = 0;
    float next = 0, width = 0;  // where the next word starts, and where the last one ends
  };
  TextLetter& Add(float width);
  bool TakeTag(std::string_view& text);
  void EndLine(const Break& at);

  TextStyle style;
  std::vector<TextLetter> letters;  // those beyond `count` are left of longer texts
  std::size_t count = 0, lineStart = 0;
  std::vector<Line> lines;
  std::vector<Colour> colours;  // of the tags that are open
  std::string path;
  float step = 0, pen = 0, width = 0;  // of the line in work
  Break lastBreak;
};

}  // namespace Engine
