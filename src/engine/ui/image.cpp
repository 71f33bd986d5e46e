#include "engine/ui/image.h"

namespace Engine {

ENGINE_REGISTER(Image, RawImage);

void Image::Describe(Description<Image>& d) {
  d.Base<Graphic>()
      .Needs<Rect>()
      .Fields<&Image::sprite, &Image::type, &Image::keepAspect, &Image::fill, &Image::fillTo>();
}
void RawImage::Describe(Description<RawImage>& d) {
  d.Base<Graphic>().Needs<Rect>().Fields<&RawImage::texture>();
}

void Image::SetSprite(Asset<Engine::Sprite> value) {
  if (sprite == value) return;
  sprite = std::move(value);
  ChangeLength();
  MarkOutdated();
}
void Image::SetOverride(Asset<Engine::Sprite> value) {
  if (other == value) return;
  other = std::move(value);
  MarkOutdated();
}
void Image::SetFill(float value) {
  if (fill == value) return;
  fill = value;
  MarkOutdated();
}

float Image::Wanted(int axis) { return sprite ? sprite->Size()[axis] : 0; }

namespace {

/// Returns a box in the middle of the area, scaled to fit into it or to cover it.
Box Fitted(const Box& area, Vec2 size, bool covering) {
  if (size.x <= 0 || size.y <= 0) return area;
  const Vec2 scales(area.width / size.x, area.height / size.y);
  const float scale = covering ? std::max(scales.x, scales.y) : std::min(scales.x, scales.y);
  const Vec2 middle = area.Centre(), half = size * (scale / 2);
  return {middle.x - half.x, middle.y - half.y, half.x * 2, half.y * 2};
}

/// Returns the part of a box between two points, which are given as fractions of its size.
Box PartOf(const Box& whole, Vec2 from, Vec2 to) {
  return {whole.left + whole.width * from.x, whole.bottom + whole.height * from.y,
          whole.width * (to.x - from.x), whole.height * (to.y - from.y)};
}

}  // namespace

void Image::Build(const Box& given) {
  const Rgba tone = Premultiplied(GetColour(), Additive());
  if (tone == Rgba{0, 0, 0, 0}) return;
  const Engine::Sprite* shown = Shown();
  const bool covering = type == Type::Covering;
  const Box area = shown && (keepAspect || covering) ? Fitted(given, shown->Size(), covering) : given;
  if (shown && type == Type::Sliced && shown->SliceBorders()) return BuildSlices(*shown, area);
  Vec2 from(0), to(1);
  if (type == Type::Filled) {
    const float part = std::clamp(fill, 0.f, 1.f);
    if (part == 0) return;
    if (fillTo == Way::Right) to.x = part;
    if (fillTo == Way::Left) from.x = 1 - part;
    if (fillTo == Way::Up) to.y = part;
    if (fillTo == Way::Down) from.y = 1 - part;
  }
  if (!shown) return AddQuad(GetMaterial().Get(), nullptr, PartOf(area, from, to), {}, tone);
  const Vec2 size = shown->Size();
  const Box& drawn = shown->TrimmedArea();
  from = glm::max(from, Vec2(drawn.left, drawn.bottom) / size);
  to = glm::min(to, Vec2(drawn.Right(), drawn.Top()) / size);
  if (from.x >= to.x || from.y >= to.y) return;
  AddQuad(GetMaterial().Get(), &shown->Page(), PartOf(area, from, to),
          shown->UvOf(PartOf({0, 0, size.x, size.y}, from, to)), tone);
}

/// Draws nine parts: the corners keep their size, the edges their thickness. If only left and right have
/// borders, the sprite is scaled to the area's height; if only top and bottom have them, to its width.
void Image::BuildSlices(const Engine::Sprite& shown, const Box& area) {
  const Vec2 size = shown.Size(), room(area.width, area.height);
  const Borders& edge = shown.SliceBorders();
  float scale = 1;
  if (!edge.bottom && !edge.top) scale = room.y / size.y;
  if (!edge.left && !edge.right) scale = room.x / size.x;
  float cuts[2][4], uvCuts[2][4];
  for (int axis = 0; axis < 2; ++axis) {
    const float first = axis ? edge.bottom : edge.left, last = axis ? edge.top : edge.right;
    // If there is no room for both edges, they shrink.
    const float fit = std::min(scale, first + last > 0 ? room[axis] / (first + last) : scale);
    const float start = axis ? area.bottom : area.left;
    const float places[] = {0, first * fit, room[axis] - last * fit, room[axis]};
    const float uvs[] = {0, first, size[axis] - last, size[axis]};
    for (int i = 0; i < 4; ++i) cuts[axis][i] = start + places[i], uvCuts[axis][i] = uvs[i];
  }
  const Rgba tone = Premultiplied(GetColour(), Additive());
  for (int y = 0; y < 3; ++y)
    for (int x = 0; x < 3; ++x) {
      const auto box = [x, y](const float(&c)[2][4]) {
        return Box{c[0][x], c[1][y], c[0][x + 1] - c[0][x], c[1][y + 1] - c[1][y]};
      };
      const Box part = box(cuts);
      if (part.width > 0 && part.height > 0)
        AddQuad(GetMaterial().Get(), &shown.Page(), part, shown.UvOf(box(uvCuts)), tone);
    }
}

float RawImage::Wanted(int axis) {
  return texture ? static_cast<float>(axis ? texture->Height() : texture->Width()) : 0;
}

void RawImage::Build(const Box& area) {
  AddQuad(GetMaterial().Get(), texture.Get(), area, {0, 0, 1, 1}, Premultiplied(GetColour(), Additive()));
}

}  // namespace Engine
