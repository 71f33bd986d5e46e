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
  Require(!rect->graphic, "an object can have only one picture or text: add the other one to a child");
  rect->graphic = this;
}

Colour Graphic::Tint() const {
  if (tintSeconds <= 0) return tint;
  const auto passed = static_cast<float>(Frame::Time() - tintFrom);
  return passed >= tintSeconds ? tint : Lerp(tintBefore, tint, passed / tintSeconds);
}

void Graphic::SetTint(Colour value, float fadeSeconds) {
  tintBefore = Tint();
  tint = value;
  tintFrom = Frame::Time();
  tintSeconds = fadeSeconds;
}

void Graphic::ChangeLength() {
  const Rect* rect = Rect::Of(Object());
  if (rect && !(rect->place.sized[0] && rect->place.sized[1])) ILayout::MarkChanged();
}

void Graphic::AddQuad(const Material* material, const Texture* page, const Box& area, const Box& uv,
                      Rgba colour, float fatter) {
  if (parts.empty() || parts.back().material != material || parts.back().page.Get() != page)
    parts.push_back({material, const_cast<Texture*>(page), 0});
  for (int i = 0; i < 4; ++i)  // lower left, lower right, upper left, upper right
    corners.push_back({{i & 1 ? area.Right() : area.left, i & 2 ? area.Top() : area.bottom, 0},
                       {i & 1 ? uv.Right() : uv.left, i & 2 ? uv.Top() : uv.bottom},
                       colour,
                       {fatter, 0},
                       colour});
  parts.back().end = static_cast<std::uint32_t>(corners.size());
}

bool Graphic::SeenBy(const Camera* camera) const {
  Rect* rect = Rect::Of(Object());
  return !(rect && rect->GetCanvas()) && Drawable::SeenBy(camera);
}

void Graphic::Draw(DrawList& list) { Show(list, MakeItem(list), 1); }

namespace {

Rgba Times(Rgba c, Rgba light) {
  auto part = [](int a, int b) { return static_cast<std::uint8_t>((a * b + 127) / 255); };
  return {part(c.r, light.r), part(c.g, light.g), part(c.b, light.b), part(c.a, light.a)};
}

}  // namespace

void Graphic::Show(DrawList& list, DrawItem look, float alpha) {
  Rect* rect = Rect::Of(Object());
  const Box area = rect ? rect->Area() : Box{};
  if (!current || area != builtFor || GetColour() != builtIn || GetMaterial() != builtWith ||
      Additive() != builtAdditive || Outdated()) {
    corners.clear();
    parts.clear();
    builtFor = area;
    builtIn = GetColour();
    builtWith = GetMaterial();
    builtAdditive = Additive();
    current = true;
    Build(area);
  }
  const Colour now = Tint();
  const Rgba light = Premultiplied(now.WithAlpha(now.a * alpha));
  const bool plain = light == Rgba{};
  const Mat4& toWorld = GetTransform().ToWorld();
  const Vec3 right(toWorld[0]), up(toWorld[1]), middle(toWorld[3]);
  look.overrides = Overrides().Empty() ? nullptr : &Overrides();
  std::size_t next = 0;
  for (const Part& part : parts) {
    look.material = part.material;
    look.texture = part.page.Get();
    Vertex* to = list.AddQuads(look, static_cast<int>(part.end - next) / 4);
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
