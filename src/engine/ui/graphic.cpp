/*
 * Keeps the quads that a subclass builds in the object's coordinates, and copies them into a draw
 * list for drawing. BuildIfNeeded calls Build again only if the area, colour, material or another
 * input has changed. AddTo then applies the transform and the tint to the copies, so moving an
 * object or fading its tint needs no new quads.
 */
#include "engine/ui/graphic.h"

#include "engine/render/draw_list.h"
#include "engine/scene/frame.h"
#include "engine/ui/canvas.h"

namespace Engine {

ENGINE_REGISTER(Graphic);

void Graphic::Describe(Description<Graphic>& d) {
  d.Base<Renderer>().Fields<&Graphic::hits, &Graphic::mark>().Changed<&Graphic::MarkOutdated>();
}

void Graphic::Attached() {
  Rect* rect = Rect::Of(Object());
  if (!rect) return;
  // The Rect holds a single pointer to its graphic, so a second one would replace the first.
  Require(!rect->graphic, "an object can have only one picture or text: add the other one to a child");
  rect->graphic = this;
}

Colour Graphic::Tint() const {
  if (fadeSeconds <= 0) return tint;
  const auto passed = static_cast<float>(Frame::Time() - fadeStart);
  // With a fade of 0.1 seconds, 0.025 seconds after its start the result is a quarter of the way
  // from `oldTint` to `tint`.
  return passed >= fadeSeconds ? tint : Lerp(oldTint, tint, passed / fadeSeconds);
}

void Graphic::SetTint(Colour value, float fadeSeconds) {
  // Must come before the fields change, as Tint() reads them. A fade that is interrupted thus goes
  // on from the colour now visible.
  oldTint = Tint();
  tint = value;
  fadeStart = Frame::Time();
  this->fadeSeconds = fadeSeconds;
}

/// Must be called when the result of PreferredLength may have changed.
void Graphic::PreferredLengthChanged() {
  const Rect* rect = Rect::Of(Object());
  // With a fixed width and height, the preferred length isn't used, so the layout can stay.
  if (rect && !(rect->place.hasSize[0] && rect->place.hasSize[1])) ILayout::MarkChanged();
}

void Graphic::AddQuad(const Material* material, const Texture* texture, const Box& area, const Box& uv,
                      Rgba colour, float extraWeight) {
  // Only the last batch is compared, which keeps the quads in drawing order: textures A, B, A give
  // three batches.
  if (batches.empty() || batches.back().material != material || batches.back().texture.Get() != texture)
    batches.push_back({material, const_cast<Texture*>(texture), 0});
  // Bit 0 of `i` chooses the right side, bit 1 the top.
  for (int i = 0; i < 4; ++i)  // lower left, lower right, upper left, upper right
    vertices.push_back({{i & 1 ? area.Right() : area.left, i & 2 ? area.Top() : area.bottom, 0},
                        {i & 1 ? uv.Right() : uv.left, i & 2 ? uv.Top() : uv.bottom},
                        colour,
                        {extraWeight, 0},
                        colour});
  batches.back().endVertex = static_cast<std::uint32_t>(vertices.size());
}

/// On a canvas, the canvas draws the graphic, so no camera draws it separately.
bool Graphic::SeenBy(const Camera* camera) const {
  Rect* rect = Rect::Of(Object());
  return !(rect && rect->GetCanvas()) && Drawable::SeenBy(camera);
}

void Graphic::Draw(DrawList& list) { AddTo(list, MakeItem(list), /*alpha=*/1); }

namespace {

Rgba MultiplyColours(Rgba a, Rgba b) {
  // Adding 127 rounds to the nearest number: 100 * 130 / 255 is 50.98 and gives 51, not 50.
  auto multiply = [](int x, int y) { return static_cast<std::uint8_t>((x * y + 127) / 255); };
  return {multiply(a.r, b.r), multiply(a.g, b.g), multiply(a.b, b.b), multiply(a.a, b.a)};
}

}  // namespace

/// Fills `vertices` and `batches` again if anything that they depend on has changed.
void Graphic::BuildIfNeeded() {
  Rect* rect = Rect::Of(Object());
  const Box area = rect ? rect->Area() : Box{};
  if (!mustBuild && area == builtArea && GetColour() == builtColour && GetMaterial() == builtMaterial &&
      Additive() == builtAdditive && !IsOutdated())
    return;
  vertices.clear();
  batches.clear();
  builtArea = area;
  builtColour = GetColour();
  builtMaterial = GetMaterial();
  builtAdditive = Additive();
  // Cleared before Build, so that a MarkOutdated during Build still causes another one.
  mustBuild = false;
  Build(area);
}

/// Adds the quads to the list, in world coordinates and with the tint. `item` says how to draw them.
void Graphic::AddTo(DrawList& list, DrawItem item, float alpha) {
  BuildIfNeeded();
  const Colour currentTint = Tint();
  const Rgba factor = Premultiplied(currentTint.WithAlpha(currentTint.a * alpha));
  const bool keepsColours = factor == Rgba{};  // white
  const Mat4& toWorld = GetTransform().ToWorld();
  const Vec3 right(toWorld[0]), up(toWorld[1]), origin(toWorld[3]);
  item.overrides = Overrides().Empty() ? nullptr : &Overrides();
  std::size_t nextVertex = 0;
  for (const Batch& batch : batches) {
    item.material = batch.material;
    item.texture = batch.texture.Get();
    // `endVertex` counts from the start of `vertices`, not of the batch: ends of 8 and 12 mean two
    // quads, then one.
    const int quadCount = static_cast<int>(batch.endVertex - nextVertex) / 4;
    Vertex* vertex = list.AddQuads(item, quadCount);
    for (; nextVertex < batch.endVertex; ++nextVertex, ++vertex) {
      *vertex = vertices[nextVertex];
      // Built vertices have z = 0, so the matrix's third column isn't needed.
      vertex->at = origin + right * vertex->at.x + up * vertex->at.y;
      if (keepsColours) continue;
      vertex->colour = MultiplyColours(vertex->colour, factor);
      vertex->edge = MultiplyColours(vertex->edge, factor);
    }
  }
}

}  // namespace Engine
