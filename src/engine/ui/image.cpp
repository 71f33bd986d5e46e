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
  PreferredLengthChanged();
  MarkOutdated();
}
void Image::SetOverride(Asset<Engine::Sprite> value) {
  if (overrideSprite == value) return;
  overrideSprite = std::move(value);
  MarkOutdated();
}
void Image::SetFill(float value) {
  if (fill == value) return;
  fill = value;
  MarkOutdated();
}

float Image::PreferredLength(int axis) { return sprite ? sprite->Size()[axis] : 0; }

namespace {

/// Returns a box with the proportions of `size`, in the middle of `area`: as large as fits into the area or,
/// with `covering`, just large enough to cover it.
Box KeepProportions(const Box& area, Vec2 size, bool covering) {
  if (size.x <= 0 || size.y <= 0) return area;
  const Vec2 scales(area.width / size.x, area.height / size.y);
  const float scale = covering ? std::max(scales.x, scales.y) : std::min(scales.x, scales.y);
  const Vec2 centre = area.Centre(), halfSize = size * (scale / 2);
  return {centre.x - halfSize.x, centre.y - halfSize.y, halfSize.x * 2, halfSize.y * 2};
}

/// The part of an image between two points, which are fractions of the image's size.
struct ImagePart {
  Vec2 from{0}, to{1};
  bool IsEmpty() const { return from.x >= to.x || from.y >= to.y; }
  /// Returns the same part of a box.
  Box Of(const Box& whole) const {
    return {whole.left + whole.width * from.x, whole.bottom + whole.height * from.y,
            whole.width * (to.x - from.x), whole.height * (to.y - from.y)};
  }
};

/// Returns the visible part of an image that is filled in this direction, as a progress bar is. `fill` is
/// from 0 to 1.
ImagePart FilledPart(float fill, Way direction) {
  ImagePart part;
  if (direction == Way::Right) part.to.x = fill;
  if (direction == Way::Left) part.from.x = 1 - fill;
  if (direction == Way::Up) part.to.y = fill;
  if (direction == Way::Down) part.from.y = 1 - fill;
  return part;
}

/// Leaves out the sprite's transparent margins, which aren't in the texture.
ImagePart WithoutMargins(const ImagePart& part, const Sprite& sprite) {
  const Vec2 size = sprite.Size();
  const Box& trimmed = sprite.TrimmedArea();
  return {.from = glm::max(part.from, Vec2(trimmed.left, trimmed.bottom) / size),
          .to = glm::min(part.to, Vec2(trimmed.Right(), trimmed.Top()) / size)};
}

/// Returns the scale of a sliced sprite's borders. If only left and right have borders, the sprite is scaled
/// to the area's height; if only top and bottom have them, to its width.
float BorderScale(const Sprite& sprite, const Box& area) {
  const Borders& borders = sprite.SliceBorders();
  const bool hasSides = borders.left || borders.right, hasTopOrBottom = borders.top || borders.bottom;
  if (!hasSides) return area.width / sprite.Size().x;
  if (!hasTopOrBottom) return area.height / sprite.Size().y;
  return 1;
}

/// The four lines that divide a sliced image into three parts along one axis.
struct SliceLines {
  float inArea[4], inSprite[4];
};
/// The outer parts are as long as the borders, times `scale`. If there is no room for both, they shrink.
SliceLines DivideIntoSlices(float areaStart, float areaLength, float spriteLength, float firstBorder,
                            float lastBorder, float scale) {
  const float borders = firstBorder + lastBorder;
  if (borders > 0) scale = std::min(scale, areaLength / borders);
  return {.inArea = {areaStart, areaStart + firstBorder * scale,
                     areaStart + (areaLength - lastBorder * scale), areaStart + areaLength},
          .inSprite = {0, firstBorder, spriteLength - lastBorder, spriteLength}};
}

/// Returns one of the nine parts between four vertical lines (`xs`) and four horizontal ones (`ys`).
Box SliceBetween(const float (&xs)[4], const float (&ys)[4], int column, int row) {
  return {xs[column], ys[row], xs[column + 1] - xs[column], ys[row + 1] - ys[row]};
}

}  // namespace

void Image::Build(const Box& rectangle) {
  const Rgba colour = Premultiplied(GetColour(), Additive());
  if (colour == Rgba{0, 0, 0, 0}) return;
  const Engine::Sprite* shown = ShownSprite();
  const bool covering = type == Type::Covering;
  const Box area =
      shown && (keepAspect || covering) ? KeepProportions(rectangle, shown->Size(), covering) : rectangle;
  if (shown && type == Type::Sliced && shown->SliceBorders()) return BuildSlices(*shown, area);
  ImagePart visible;  // the whole image, unless it is only filled to some point
  if (type == Type::Filled) {
    if (fill <= 0) return;
    visible = FilledPart(std::min(fill, 1.f), fillTo);
  }
  if (!shown) return AddQuad(GetMaterial().Get(), /*texture=*/nullptr, visible.Of(area), {}, colour);
  const ImagePart drawn = WithoutMargins(visible, *shown);
  if (drawn.IsEmpty()) return;
  const Box wholeSprite{0, 0, shown->Size().x, shown->Size().y};
  AddQuad(GetMaterial().Get(), &shown->Page(), drawn.Of(area), shown->UvOf(drawn.Of(wholeSprite)), colour);
}

/// Draws nine parts: the corners keep their size, the edges their thickness, and the rest is stretched.
void Image::BuildSlices(const Engine::Sprite& shown, const Box& area) {
  const Vec2 spriteSize = shown.Size();
  const Borders& borders = shown.SliceBorders();
  const float borderScale = BorderScale(shown, area);
  const SliceLines x =
      DivideIntoSlices(area.left, area.width, spriteSize.x, borders.left, borders.right, borderScale);
  const SliceLines y =
      DivideIntoSlices(area.bottom, area.height, spriteSize.y, borders.bottom, borders.top, borderScale);
  const Rgba colour = Premultiplied(GetColour(), Additive());
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) {
      const Box drawn = SliceBetween(x.inArea, y.inArea, column, row);
      const bool isEmpty = !(drawn.width > 0 && drawn.height > 0);
      if (isEmpty) continue;
      const Box inSprite = SliceBetween(x.inSprite, y.inSprite, column, row);
      AddQuad(GetMaterial().Get(), &shown.Page(), drawn, shown.UvOf(inSprite), colour);
    }
}

float RawImage::PreferredLength(int axis) {
  return texture ? static_cast<float>(axis ? texture->Height() : texture->Width()) : 0;
}

void RawImage::Build(const Box& area) {
  constexpr Box wholeTexture{0, 0, 1, 1};
  AddQuad(GetMaterial().Get(), texture.Get(), area, wholeTexture, Premultiplied(GetColour(), Additive()));
}

}  // namespace Engine
