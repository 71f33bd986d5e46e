/*
 * Turns a sprite into one quad with corners in world space, placing the trimmed area relative to
 * the full sprite's pivot so that trimming doesn't shift the picture.
 */
#include "engine/render/sprite_renderer.h"

#include "engine/render/draw_list.h"

namespace Engine {

ENGINE_REGISTER(SpriteRenderer);

void SpriteRenderer::Draw(DrawList& list) {
  if (!sprite) return;
  const Rgba colour = Premultiplied(GetColour(), Additive());
  // Tests all four channels, since a premultiplied colour can have zero alpha and still add light.
  if (colour == Rgba{0, 0, 0, 0}) return;
  DrawItem item = MakeItem(list);
  item.texture = &sprite->Page();
  const Mat4& toWorld = GetTransform().ToWorld();
  const Box &area = sprite->TrimmedArea(), &uv = sprite->Uv();
  const Vec2 pivot = sprite->Pivot() * sprite->Size();
  const float unitsPerPixel = 1 / sprite->PixelsPerUnit();
  // With pivot.x 100, area.left 20 and 100 pixels per unit, the left edge is at -0.8.
  const Vec3 corner(
      toWorld * Vec4((area.left - pivot.x) * unitsPerPixel, (area.bottom - pivot.y) * unitsPerPixel, 0, 1));
  const Vec3 across = Vec3(toWorld[0]) * (area.width * unitsPerPixel),
             up = Vec3(toWorld[1]) * (area.height * unitsPerPixel);
  Vertex* v = list.AddQuads(item, 1);
  v[0] = {corner, {uv.left, uv.bottom}, colour};
  v[1] = {corner + across, {uv.Right(), uv.bottom}, colour};
  v[2] = {corner + up, {uv.left, uv.Top()}, colour};
  v[3] = {corner + across + up, {uv.Right(), uv.Top()}, colour};
}

}  // namespace Engine
