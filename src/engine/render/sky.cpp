#include "engine/render/sky.h"

#include "engine/render/camera.h"
#include "engine/render/draw_list.h"

namespace Engine {

ENGINE_REGISTER(Sky);

void Sky::Draw(DrawList& list) {
  static const int topId = Material::Id("_Top"), middleId = Material::Id("_Middle"),
                   horizonId = Material::Id("_Horizon"), seedId = Material::Id("_Seed");
  const Camera* camera = list.GetCamera();
  const bool hasPerspective = camera && camera->FieldOfView() > 0;
  if (!hasPerspective) return;  // a flat view of a level or a screen has no sky
  // The shaders of models darken them by `dusk`, and blend distant ones into `haze`.
  list.Lighting().dusk = {dusk.r, dusk.g, dusk.b};
  list.Lighting().haze = {middle.r, middle.g, middle.b};
  // For this sky only, these replace the values of its material.
  Overrides().Set(topId, top);
  Overrides().Set(middleId, middle);
  Overrides().Set(horizonId, horizon);
  Overrides().Set(seedId, seed);  // decides where the stars are
  // Solid items are drawn from near to far. The sky is the farthest, so it only fills what they leave.
  DrawItem item = MakeItem(list);
  item.sorting.distance = camera->Farthest() * 0.9f;
  Vertex* corners = list.AddQuads(item, 1);
  constexpr float start = -0.01f, end = 1.01f;  // a little more than the whole viewport
  for (int i = 0; i < 4; ++i)
    corners[i] = {camera->ViewportToWorld({i & 1 ? end : start, i & 2 ? end : start, item.sorting.distance})};
}

}  // namespace Engine
