#include "engine/render/lamp.h"

#include <cmath>

#include "engine/base/state.h"
#include "engine/render/draw_list.h"

namespace Engine {

ENGINE_REGISTER(Dimmer, Lamp, BlobShadow);

namespace {

constexpr Colour shadowColour = Colour::Hex(0x0d1736);
constexpr float shadowLift = 0.04f;  // above the ground, which is never quite flat
constexpr float shadowNearer = 0.2f;
constexpr int shadowOrder = -2, haloOrder = -1;  // drawn under screens and effects of the same layer

struct SpotLook {
  Material material{Shader::Find("spot")};
};

struct SoftSpot {
  Vec3 middle, across, up;
  Rgba colour;
  bool shadow;
};

// Near the camera, the shader in model_text.h draws lit models as if they were farther away. Their shadows
// are moved back, too, so that they don't cover the models.
constexpr float nearestModels = 11.5f, partPushedBack = 0.9f;
// PushedBack bends shadows near the camera, so each is a grid with this many quads in each direction.
constexpr int cellsOfNearShadow = 8;

bool IsPushedBack(const SoftSpot& spot, const View& view) {
  const bool perspective = Vec3(view.matrix[0].w, view.matrix[1].w, view.matrix[2].w) != Vec3(0);
  const float reach =
      std::abs(glm::dot(spot.across, view.forward)) + std::abs(glm::dot(spot.up, view.forward));
  return spot.shadow && perspective && view.Distance(spot.middle) - reach < nearestModels;
}

Vec3 PushedBack(Vec3 point, const View& view) {
  const float distance = view.Distance(point);
  if (distance <= 0 || distance >= nearestModels) return point;
  return view.eye + (point - view.eye) * (Lerp(distance, nearestModels, partPushedBack) / distance);
}

void DrawSpot(const SoftSpot& spot, DrawList& list) {
  const bool pushed = IsPushedBack(spot, list.View());
  const int cells = pushed ? cellsOfNearShadow : 1;
  Vertex* corner = list.Quads({.material = &State::Part<SpotLook>().material,
                               .sorting = {.order = spot.shadow ? shadowOrder : haloOrder}},
                              cells * cells);
  for (int cell = 0; cell < cells * cells; ++cell)
    for (int i = 0; i < 4; ++i) {
      const Vec2 uv = Vec2(cell % cells + (i & 1), cell / cells + (i >> 1)) * (2 / float(cells)) - 1.f;
      const Vec3 at = spot.middle + spot.across * uv.x + spot.up * uv.y;
      *corner++ = {pushed ? PushedBack(at, list.View()) : at, uv, spot.colour, Vec2(spot.shadow ? 1 : 0)};
    }
}

}  // namespace

void Lamp::Enabled() {
  Drawable::Enabled();
  dimmer = Object().GetAbove<Dimmer>();
}

void Lamp::Draw(DrawList& list) {
  const View& view = list.View();
  const Mat4& place = GetTransform().ToWorld();
  const Vec3 at(place[3]);
  const float size = glm::length(Vec3(place[0]));
  const float time = view.time + at.x * 3 + at.z;  // so that lamps don't flicker in step
  const float waver = 0.5f + 0.3f * std::sin(time * 9) + 0.2f * std::sin(time * 15.7f);
  const float shine = strength * (dimmer ? dimmer->brightness : 1) * (1 - flicker * waver);
  if (shine <= 0 || size <= 0) return;
  if (reach > 0) list.Lighting().lamps.push_back({at, reach * size, shine});
  if (halo <= 0) return;
  // Moves the glow a little towards the camera, so that the lamp's glass doesn't cut into it. The glow is
  // slightly opaque, so that it doesn't overexpose bright surfaces.
  const float radius = halo * size, part = std::min(shine, 1.6f);
  const Vec3 middle = at + glm::normalize(view.eye - at) * std::min(radius, 0.8f);
  const Rgba bytes =
      ToBytes({colour.r * 0.6f * part, colour.g * 0.6f * part, colour.b * 0.6f * part, 0.2f * part});
  DrawSpot({middle, view.right * radius, view.up * radius, bytes, false}, list);
}

void BlobShadow::Draw(DrawList& list) {
  const Mat4& place = GetTransform().ToWorld();
  // Moves wide shadows a little towards the camera, so that bumps in the ground don't hide parts of them.
  const Vec3 across = Vec3(place[0]) * radius, middle = Vec3(place[3]) + Vec3(0, shadowLift, 0);
  const Vec3 nearer = -list.View().forward * (shadowNearer * std::max(glm::length(across) - 1, 0.f));
  DrawSpot(
      {middle + nearer, across, Vec3(place[2]) * radius, Multiplied(shadowColour.WithAlpha(opacity)), true},
      list);
}

}  // namespace Engine
