// Labels, on a canvas or (without a Rect) in the world.
#pragma once
#include "engine/text/typesetter.h"
#include "engine/ui/graphic.h"

namespace Engine {

/// Stays inside its rectangle: long texts are broken into lines, and then their letters shrink. On a coloured
/// background it needs an edge: a dark outline, slightly below the letters.
class Text : public Graphic {
 public:
  static void Describe(Description<Text>& d);

  /// Copies the text into a buffer, and allocates nothing once that is large enough.
  void Set(std::string_view value);
  /// Shows a term such as "Misc/Cancel" in the current language. An empty key shows the label's own text
  /// again.
  void SetKey(std::string_view value);
  const std::string& Key() const { return key; }
  /// The text that is shown now.
  const std::string& Value() const;

  const Asset<Engine::Font>& Font() const { return font; }
  /// Null for the standard font.
  void SetFont(const Asset<Engine::Font>& value) { font = value, MarkTextChanged(); }
  /// The size of the letters in canvas units, before they shrink to fit.
  float Size() const { return size; }
  void SetSize(float value) { size = value, MarkTextChanged(); }
  void SetShrinks(bool value) { shrink = value, MarkTextChanged(); }
  void SetWraps(bool value) { wrap = value, MarkTextChanged(); }
  void SetLineSpacing(float value) { lineSpacing = value, MarkTextChanged(); }
  /// Whether tags such as <br> are applied. Turn this off for names that players choose.
  bool Rich() const { return rich; }
  /// The outline's colour. Transparent: no outline.
  Colour Edge() const { return edge; }
  void SetEdge(Colour value) { edge = value, MarkOutdated(); }
  /// The size at which the text fits its area now.
  float FittingSize() const;

 protected:
  void Build(const Box& area) override;
  bool IsOutdated() const override;
  float PreferredLength(int axis) override;
  bool TakesHitsByDefault() const override { return false; }

 private:
  void MarkTextChanged();
  void ReadText(std::string_view value, const ReadContext& c);
  Asset<Engine::Font> UsedFont() const { return font ? font : Engine::Font::Standard(); }
  TextStyle MakeStyle(const Engine::Font& usedFont) const;
  bool SetAndCheckFit(const TextStyle& style, const Box& area) const;
  void ShrinkToFit(TextStyle& style, const Box& area) const;
  /// Returns `sameSizeAs` while that label is visible, else null.
  const Text* LabelToMatch() const {
    return sameSizeAs && sameSizeAs->ActiveAndEnabled() ? sameSizeAs.Get() : nullptr;
  }
  void BalanceLines(TextStyle& style) const;
  float FirstBaseline(const TextStyle& style, const Box& area) const;
  /// The text is drawn once for each layer: first its edge, then the letters.
  struct Layer {
    float extraWeight, drop;   // fractions of the letters' size
    const Colour* edgeColour;  // null for the letters, which have their own colours
  };
  void AddLayer(const TextStyle& style, const Box& area, float firstBaseline, const Layer& layer);
  void AddLetter(const TextLetter& letter, const TextStyle& style, Vec2 pen, const Layer& layer);
  void AddSprite(const TextLetter& letter, const TextStyle& style, Vec2 pen);

  std::string text, key;
  Asset<Engine::Font> font;  // null: the standard one
  float size = 42, lineSpacing = 1;
  Spot align;
  bool wrap = true, shrink = true, rich = true, evenDigits = false;
  Colour edge{0, 0, 0, 0};
  float weight = 0.05f, edgeWidth = 0.22f, edgeDrop = 0.05f;  // fractions of the letters' size
  /// Another label, whose letters limit the size of this label's letters. Two labels can name each other to
  /// get the same size.
  Ref<Text> sameSizeAs;

  // What the last Build has used.
  std::uint32_t builtTermsVersion = 0;
  const Text* builtLabelToMatch = nullptr;
};

}  // namespace Engine
