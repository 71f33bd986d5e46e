#include "engine/ui/graphic.h"

#include "engine/ui/canvas.h"

namespace Engine {

static const Registered<Graphic> registered;

void Graphic::Describe(Description<Graphic>& d) {
  d.Base<Drawable>().Fields<&Graphic::colour, &Graphic::hits, &Graphic::mark>().Changed<&Graphic::Change>();
}

void Graphic::Attached() {
  Rect* rect = Rect::Of(Object());
  if (!rect) return;
  Require(!rect->graphic, "an object shows one picture or text: put the other one on a child");
  rect->graphic = this;
}

void Graphic::SetColour(Colour value) {
  if (colour == value) return;
  colour = value;
  Change();
}

Vertex* Graphic::Quads(const Material* material, const Texture* page, int count) {
  const std::size_t first = corners.size();
  corners.resize(first + static_cast<std::size_t>(count) * 4);
  if (parts.empty() || parts.back().material != material || parts.back().page != page)
    parts.push_back({material, page, 0});
  parts.back().end = static_cast<std::uint32_t>(corners.size());
  return corners.data() + first;
}

bool Graphic::SeenBy(const Camera* camera) const {
  Rect* rect = Rect::Of(Object());
  return !(rect && rect->GetCanvas()) && Drawable::SeenBy(camera);
}

void Graphic::Draw(DrawList& list) {
  DrawItem look;
  look.sorting.distance = list.View().Distance(GetTransform().Position());
  look.sorting.place = Object().PlaceInOrder() * 2 + 1;
  Show(list, look, 1);
}

namespace {

Rgba Times(Rgba c, Rgba light) {
  auto part = [](int a, int b) { return static_cast<std::uint8_t>((a * b + 127) / 255); };
  return {part(c.r, light.r), part(c.g, light.g), part(c.b, light.b), part(c.a, light.a)};
}

}  // namespace

void Graphic::Show(DrawList& list, DrawItem look, float alpha) {
  Rect* rect = Rect::Of(Object());
  const Box area = rect ? rect->Area() : Box{};
  if (!current || area != builtFor) {
    corners.clear();
    parts.clear();
    Build(area);
    builtFor = area;
    current = true;
  }
  const Rgba light = Multiplied(tint.WithAlpha(tint.a * alpha));
  const bool plain = light == Rgba{};
  const Mat4& toWorld = GetTransform().ToWorld();
  const Vec3 right(toWorld[0]), up(toWorld[1]), middle(toWorld[3]);
  std::size_t next = 0;
  for (const Part& part : parts) {
    look.material = part.material;
    look.page = part.page;
    Vertex* to = list.Quads(look, static_cast<int>(part.end - next) / 4);
    for (; next < part.end; ++next, ++to) {
      *to = corners[next];
      to->at = middle + right * to->at.x + up * to->at.y;
      if (plain) continue;
      to->colour = Times(to->colour, light);
      to->edge = Times(to->edge, light);
    }
  }
}

}  // namespace Engine
