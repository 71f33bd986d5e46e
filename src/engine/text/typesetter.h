// Arranges the letters of a text in lines.
#pragma once
#include <span>

#include "engine/render/sprite.h"
#include "engine/text/font.h"

namespace Engine {

struct TextStyle {
  const Font* font = nullptr;
  float size = 42;
  float width = 0;  // longer lines are broken; 0: no limit
  float lineSpacing = 1;
  bool rich = false;        // applies <color=#RRGGBB>…</color>, <br> and <sprite name="coin"> (from icons/)
  bool evenDigits = false;  // all equally wide, so that counters don't jitter
};

struct TextLetter {
  const PackedGlyph* glyph = nullptr;  // null: a sprite
  Asset<Sprite> sprite;
  /// Where the letter starts. x counts from the left end of its line, y from the baseline of the first line.
  Vec2 pen{0};
  std::optional<Colour> colour;  // if a tag sets one
};

/// Reuses its buffers, so that Set rarely allocates memory. Blanks at the end of a line take no width.
class Typesetter {
 public:
  static constexpr float spriteHeight = 1.15f;  // as a fraction of the text's size
  struct Line {
    std::size_t end;  // index after its last letter
    float width;
  };
  void Set(std::string_view text, const TextStyle& style);

  std::span<const TextLetter> Letters() const { return {letters.data(), count}; }
  std::span<const Line> Lines() const { return lines; }
  /// The width of the longest line.
  float Width() const;
  /// The distance from one baseline to the next.
  float Step() const { return step; }
  float Height() const { return step * static_cast<float>(lines.size()); }

 private:
  struct Break {
    std::size_t letter = 0;
    float next = 0, width = 0;  // x of the next word, and the line's width without that word
  };
  TextLetter& Add(float width);
  bool TakeTag(std::string_view& text);
  void EndLine(const Break& at);

  TextStyle style;
  std::vector<TextLetter> letters;  // those beyond `count` are left over from longer texts
  std::size_t count = 0, lineStart = 0;
  std::vector<Line> lines;
  std::vector<Colour> colours;  // of the tags that are open
  std::string path;
  float step = 0, pen = 0, width = 0;  // `pen`: x of the next letter; `width`: of the line so far
  Break lastBreak;
};

}  // namespace Engine
