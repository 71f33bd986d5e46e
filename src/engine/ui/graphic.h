// The base of images and texts on a canvas.
#pragma once
#include "engine/render/renderer.h"
#include "engine/render/vertex.h"
#include "engine/ui/rect.h"

namespace Engine {

/// On a canvas its place in the hierarchy counts, and sorting layer and order mean nothing.
class Graphic : public Renderer {
 public:
  /// Before a canvas is drawn, its images marked CutOut cut holes into its panels marked Backdrop.
  enum class Mark { None, CutOut, Backdrop };

  static void Describe(Description<Graphic>& d);

  /// From a control: multiplied with the colour.
  Colour Tint() const;
  void SetTint(Colour value, float fadeSeconds = 0);
  /// By default images take hits and texts don't; those below a control leave them to it.
  std::optional<bool> Hits() const { return hits; }
  Mark GetMark() const { return mark; }

  bool SeenBy(const Camera* camera) const override;
  void Draw(DrawList& list) override;

 protected:
  friend class Canvas;
  friend class HitFinder;
  friend class Rect;
  void Attached() override;

  /// Adds what it shows in its own coordinates, with AddQuad. Kept until the area, the colour or something of
  /// its own has changed.
  virtual void Build(const Box& area) = 0;
  void Change() { current = false; }
  /// Asked before every picture.
  virtual bool Outdated() const { return false; }
  void AddQuad(const Material* material, const Texture* page, const Box& area, const Box& uv, Rgba colour,
               float fatter = 0);
  /// Its preferred length, when the Rect has no size.
  virtual float Wanted(int axis) = 0;
  void ChangeLength();
  virtual bool TakesHitsUnasked() const { return true; }

 private:
  struct Part {
    const Material* material;
    Asset<Texture> page;  // its other users may be gone
    std::uint32_t end;    // of its corners
  };
  void Show(DrawList& list, DrawItem look, float alpha);

  Colour tint, tintBefore;
  double tintFrom = 0;  // when it began to change
  float tintSeconds = 0;
  std::optional<bool> hits;
  Mark mark = Mark::None;

  bool current = false;
  Box builtFor;
  Colour builtIn;
  Asset<Material> builtWith;
  float builtLight = 0;
  std::vector<Vertex> corners;
  std::vector<Part> parts;
};
Enum<Graphic::Mark::None, Graphic::Mark::Backdrop> Names(Graphic::Mark);

}  // namespace Engine
