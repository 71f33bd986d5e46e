#include "engine/render/sprite_renderer.h"

#include "engine/render/draw_list.h"

namespace Engine {

ENGINE_REGISTER(SpriteRenderer);

void SpriteRenderer::Draw(DrawList& list) {
  if (!sprite) return;
  const Rgba colour = Multiplied(GetColour(), Light());
  if (colour == Rgba{0, 0, 0, 0}) return;
  DrawItem item = Item(list);
  item.page = &sprite->Page();
  const Mat4& place = GetTransform().ToWorld();
  const Box &drawn = sprite->Drawn(), &uv = sprite->Uv();
  const Vec2 pivot = sprite->Pivot() * sprite->Size();
  const float unit = 1 / sprite->PixelsPerUnit();
  const Vec3 corner =
      Vec3(place * Vec4((drawn.left - pivot.x) * unit, (drawn.bottom - pivot.y) * unit, 0, 1));
  const Vec3 across = Vec3(place[0]) * (drawn.width * unit), up = Vec3(place[1]) * (drawn.height * unit);
  Vertex* v = list.Quads(item, 1);
  v[0] = {corner, {uv.left, uv.bottom}, colour};
  v[1] = {corner + across, {uv.Right(), uv.bottom}, colour};
  v[2] = {corner + up, {uv.left, uv.Top()}, colour};
  v[3] = {corner + across + up, {uv.Right(), uv.Top()}, colour};
}

}  // namespace Engine
