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
  void MarkOutdated() { mustBuild = true; }
  /// Whether Build must run again. Checked in every frame.
  virtual bool IsOutdated() const { return false; }
  /// `extraWeight` makes the letters of a text bolder (see Vertex::uv2).
  void AddQuad(const Material* material, const Texture* texture, const Box& area, const Box& uv, Rgba colour,
               float extraWeight = 0);
  /// Returns the width or height that the object gets if its Rect has none.
  virtual float PreferredLength(int axis) = 0;
  void PreferredLengthChanged();
  virtual bool TakesHitsByDefault() const { return true; }

 private:
  /// Quads in a row that have the same material and texture.
  struct Batch {
    const Material* material;
    Asset<Texture> texture;   // keeps it loaded
    std::uint32_t endVertex;  // index in `vertices` where the next batch begins
  };
  void BuildIfNeeded();
  void AddTo(DrawList& list, DrawItem item, float alpha);

  Colour tint, oldTint;  // a fade changes `oldTint` to `tint`
  double fadeStart = 0;
  float fadeSeconds = 0;
  std::optional<bool> hits;
  Mark mark = Mark::None;

  // The results of the last Build, and what they depend on.
  bool mustBuild = true;
  Box builtArea;
  Colour builtColour;
  Asset<Material> builtMaterial;
  float builtAdditive = 0;
  std::vector<Vertex> vertices;
  std::vector<Batch> batches;
};
Enum<Graphic::Mark::None, Graphic::Mark::Backdrop> Names(Graphic::Mark);

}  // namespace Engine
