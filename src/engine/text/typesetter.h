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

  std::span<const TextLetter> Letters() const { return {letters.data(), letterCount}; }
  std::span<const Line> Lines() const { return lines; }
  /// The width of the longest line.
  float Width() const;
  /// The distance from one baseline to the next.
  float LineHeight() const { return lineHeight; }
  float Height() const { return lineHeight * static_cast<float>(lines.size()); }

 private:
  /// A place where the current line can end.
  struct Break {
    std::size_t nextLetter = 0;  // index of the first letter after the break
    float nextLetterX = 0;       // where this letter starts
    float lineWidth = 0;         // of the line that ends here, without the blank at its end
  };
  void Clear();
  TextLetter& AddLetter(float advance);
  bool ApplyTag(std::string_view& text);
  void EndLine(const Break& lineBreak);

  TextStyle style;
  std::vector<TextLetter> letters;  // those beyond `letterCount` are left over from longer texts
  std::size_t letterCount = 0, firstOfLine = 0;
  std::vector<Line> lines;
  std::vector<Colour> openColours;  // of the colour tags that aren't closed yet
  std::string spritePath;
  float lineHeight = 0;
  float penX = 0;       // where the next letter of the current line starts
  float lineWidth = 0;  // of the current line so far
  Break lastBreak;
};

}  // namespace Engine
