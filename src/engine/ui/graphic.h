// Whatever shows something on a canvas: pictures and texts.
#pragma once
#include "engine/render/drawable.h"
#include "engine/ui/rect.h"

namespace Engine {

class Graphic : public Drawable {
 public:
  /// Before a canvas is drawn, its images marked CutOut cut a hole into its panels marked Backdrop.
  enum class Mark { None, CutOut, Backdrop };

  static void Describe(Description<Graphic>& d);

  Colour GetColour() const { return colour; }
  void SetColour(Colour value);
  /// From its control: multiplied with the colour.
  void SetTint(Colour value) { tint = value; }
  /// Unless somebody says otherwise, pictures take hits and texts don't; what lies below a control leaves
  /// them to it.
  std::optional<bool> Hits() const { return hits; }
  void SetHits(std::optional<bool> value) { hits = value; }
  virtual bool TakesHits() const { return hits.value_or(true); }
  Mark GetMark() const { return mark; }
  void SetMark(Mark value) { mark = value; }

  /// Outside of canvases it stands in the world by itself.
  bool SeenBy(const Camera* camera) const override;
  void Draw(DrawList& list) override;

 protected:
  friend class Canvas;
  friend class Rect;
  void Attached() override;

  /// What it looks like is out of date.
  void Change() { current = false; }
  /// Adds what it shows, in its own coordinates, with Quads.
  virtual void Build(const Box& area) = 0;
  Vertex* Quads(const Material* material, const Texture* page, int count);
  /// Its length when nobody gives it one.
  virtual float Wanted(int axis) = 0;

  Colour colour;

 private:
  struct Part {
    const Material* material;
    const Texture* page;
    std::uint32_t end;  // of its corners
  };
  void Show(DrawList& list, DrawItem look, float alpha);

  Colour tint;
  std::optional<bool> hits;
  Mark mark = Mark::None;
  // Kept until something changes.
  bool current = false;
  Box builtFor;
  std::vector<Vertex> corners;
  std::vector<Part> parts;
};
Enum<Graphic::Mark::None, Graphic::Mark::CutOut, Graphic::Mark::Backdrop> Names(Graphic::Mark);

}  // namespace Engine
