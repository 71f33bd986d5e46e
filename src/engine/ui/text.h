// Labels: on a canvas, or without a rectangle somewhere in the world.
#pragma once
#include "engine/text/typesetter.h"
#include "engine/ui/graphic.h"

namespace Engine {

/// Stays inside its rectangle: a text that is too long breaks, and then its letters shrink. On colour it
/// wants an edge, a dark outline that lies a little below the letters.
class Text : public Graphic {
 public:
  static void Describe(Description<Text>& d);

  /// Copied into its own buffer. Allocates nothing once that is large enough.
  void Set(std::string_view value);
  /// A term such as "Misc/Cancel": follows the language. Empty: back to the text that was set.
  void SetKey(std::string_view value);
  const std::string& Key() const { return key; }
  /// What it says now.
  const std::string& Value() const;

  const Asset<Engine::Font>& Font() const { return font; }
  /// None: the standard one.
  void SetFont(const Asset<Engine::Font>& value) { font = value, Touch(); }
  /// The largest that the letters get, in units of the canvas.
  float Size() const { return size; }
  void SetSize(float value) { size = value, Touch(); }
  void SetShrinks(bool value) { shrink = value, Touch(); }
  void SetWraps(bool value) { wrap = value, Touch(); }
  void SetLineSpacing(float value) { lineSpacing = value, Touch(); }
  /// Switched off, tags are letters like all others: for names that players give themselves.
  bool Rich() const { return rich; }
  /// Clear for none.
  Colour Edge() const { return edge; }
  void SetEdge(Colour value) { edge = value, Change(); }
  /// How large its letters are in its area now.
  float FittingSize() const;

 protected:
  void Build(const Box& area) override;
  bool Outdated() const override;
  float Wanted(int axis) override;
  bool TakesHitsUnasked() const override { return false; }

 private:
  void Touch();
  void ReadText(std::string_view value, const ReadContext& c);
  TextStyle Style(const Engine::Font& face) const;
  void Fit(TextStyle& style, const Box& area) const;
  /// The text that it keeps to, while that can be seen.
  const Text* Companion() const {
    return sameSizeAs && sameSizeAs->ActiveAndEnabled() ? sameSizeAs.Get() : nullptr;
  }
  void Balance(TextStyle& style) const;
  /// The text is written once for each of these, one above the other.
  struct Layer {
    float fatter, lower;  // parts of the size
    const Colour* only;   // none: the letters' own
  };
  void Write(const TextStyle& style, const Box& area, float base, const Layer& layer);
  void PutLetter(const TextLetter& letter, const TextStyle& style, Vec2 pen, const Layer& layer);
  void PutPicture(const TextLetter& letter, const TextStyle& style, Vec2 pen);

  std::string text, key;
  Asset<Engine::Font> font;  // none: the standard one
  float size = 42, lineSpacing = 1;
  Spot align;
  bool wrap = true, shrink = true, rich = true, evenDigits = false;
  Colour edge{0, 0, 0, 0};
  float weight = 0.05f, edgeWidth = 0.22f, edgeDrop = 0.05f;  // parts of the size
  Ref<Text> sameSizeAs;  // labels side by side name each other, so that a long one shrinks both

  std::uint32_t builtTerms = 0;
  const Text* builtBeside = nullptr;
};

}  // namespace Engine
