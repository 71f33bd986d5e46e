/*
 * Makes sprites from a bundle's packed table or directly from a texture, and converts their pixel
 * rectangles to texture coordinates. The page must be there before uv is computed, as its width
 * and height are the divisors. From then on, trimmedArea and uv describe the same area in two
 * units, and UvOf derives its scale from that pair.
 */
#include "engine/render/sprite.h"

#include "engine/assets/bundle.h"
#include "engine/assets/packed_page.h"

namespace Engine {

namespace {
Box TexelsToUv(const Box& texels, const Texture& page) {
  const float x = 1.f / float(page.Width()), y = 1.f / float(page.Height());
  return {texels.left * x, texels.bottom * y, texels.width * x, texels.height * y};
}
}  // namespace

std::unique_ptr<Resource> Sprite::FromBundle(Bundle& bundle, std::string_view path) {
  const BundleEntry* table = bundle.File().Find(PackedSprites::path, AssetKind::Sprites);
  if (!table) return nullptr;
  const PackedSprite* packed = PackedSprites(table->data).Find(path);
  if (!packed) return nullptr;
  std::unique_ptr<Sprite> sprite(new Sprite);
  sprite->page = bundle.Load<Texture>(PackedPage::Path(PackedSprites::path, packed->page));
  if (!sprite->page) return nullptr;
  sprite->size = packed->size;
  sprite->pivot = packed->pivot;
  sprite->pixelsPerUnit = packed->pixelsPerUnit;
  sprite->trimmedArea = packed->drawn;
  sprite->borders = packed->borders;
  const Box texels{float(packed->x), float(packed->y), float(packed->width), float(packed->height)};
  sprite->uv = TexelsToUv(texels, *sprite->page);
  return sprite;
}

// Members are initialised in the order of their declaration, so page and size are ready for
// trimmedArea and uv. The texture parameter has been moved from by then, hence *page.
Sprite::Sprite(Asset<Texture> texture, Box rectangle, Vec2 pivot, float pixelsPerUnit)
    : page(std::move(texture)),
      size(rectangle.width, rectangle.height),
      pivot(pivot),
      pixelsPerUnit(pixelsPerUnit),
      trimmedArea{0, 0, size.x, size.y},
      uv(TexelsToUv(rectangle, *page)) {}

Sprite::Sprite(Asset<Texture> texture, Vec2 pivot, float pixelsPerUnit)
    : Sprite(texture, {0, 0, float(texture->Width()), float(texture->Height())}, pivot, pixelsPerUnit) {}

Box Sprite::UvOf(const Box& rectangle) const {
  const float scaleX = uv.width / trimmedArea.width, scaleY = uv.height / trimmedArea.height;
  return {uv.left + (rectangle.left - trimmedArea.left) * scaleX,
          uv.bottom + (rectangle.bottom - trimmedArea.bottom) * scaleY, rectangle.width * scaleX,
          rectangle.height * scaleY};
}

TexturePart Sprite::AsTexturePart() const { return {page, UvOf({0, 0, size.x, size.y}), uv}; }

}  // namespace Engine
