// The base of images and texts on a canvas.
#pragma once
#include "engine/render/renderer.h"
#include "engine/render/vertex.h"
#include "engine/ui/rect.h"

namespace Engine {

/// On a canvas, graphics are drawn in the order of the hierarchy, whatever their sorting layer and order.
class Graphic : public Renderer {
 public:
  /// On each canvas, images marked CutOut cut holes into the images marked Backdrop.
  enum class Mark { None, CutOut, Backdrop };

  static void Describe(Description<Graphic>& d);

  /// The colour by which a control shows its state. It is multiplied with GetColour().
  Colour Tint() const;
  void SetTint(Colour value, float fadeSeconds = 0);
  /// Whether taps hit this. By default, they hit only images, and only if no parent is a control.
  std::optional<bool> Hits() const { return hits; }
  Mark GetMark() const { return mark; }

  bool SeenBy(const Camera* camera) const override;
  void Draw(DrawList& list) override;

 protected:
  friend class Canvas;
  friend class HitFinder;
  friend class Rect;
  void Attached() override;

  /// Called before drawing if the graphic has changed. Adds its quads with AddQuad, in the object's
  /// coordinates.
  virtual void Build(const Box& area) = 0;
  void MarkOutdated() { current = false; }
  /// Whether Build must run again. Checked in every frame.
  virtual bool Outdated() const { return false; }
  void AddQuad(const Material* material, const Texture* page, const Box& area, const Box& uv, Rgba colour,
               float fatter = 0);
  /// Returns the width or height that the object gets if its Rect has none.
  virtual float Wanted(int axis) = 0;
  void ChangeLength();
  virtual bool TakesHitsByDefault() const { return true; }

 private:
  struct Part {
    const Material* material;
    Asset<Texture> page;  // keeps it loaded
    std::uint32_t end;    // index in `corners` where the next part begins
  };
  void Show(DrawList& list, DrawItem look, float alpha);

  Colour tint, tintBefore;
  double tintFrom = 0;  // when the fade began
  float tintSeconds = 0;
  std::optional<bool> hits;
  Mark mark = Mark::None;

  bool current = false;
  Box builtFor;
  Colour builtIn;
  Asset<Material> builtWith;
  float builtAdditive = 0;
  std::vector<Vertex> corners;
  std::vector<Part> parts;
};
Enum<Graphic::Mark::None, Graphic::Mark::Backdrop> Names(Graphic::Mark);

}  // namespace Engine
