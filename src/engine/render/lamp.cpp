#include "engine/render/lamp.h"

#include <cmath>

#include "engine/base/state.h"

namespace Engine {

ENGINE_REGISTER(Dimmer, Lamp, BlobShadow);

namespace {

constexpr Colour shadowColour = Colour::Hex(0x0d1736);
constexpr float shadowLift = 0.04f;  // above the ground, which is never quite flat
constexpr float shadowNearer = 0.2f;
constexpr int shadowOrder = -2, haloOrder = -1;  // below the screens and effects of the same layer

struct SpotLook {
  Material material{Shader::Find("spot")};
};

struct SoftSpot {
  Vec3 middle, across, up;
  Rgba colour;
  bool shadow;
};

void DrawSpot(const SoftSpot& spot, DrawList& list) {
  Vertex* corners = list.Quads({.material = &State::Part<SpotLook>().material,
                                .sorting = {.order = spot.shadow ? shadowOrder : haloOrder}},
                               1);
  for (int i = 0; i < 4; ++i) {
    const Vec2 uv(i & 1 ? 1 : -1, i & 2 ? 1 : -1);
    corners[i] = {spot.middle + spot.across * uv.x + spot.up * uv.y, uv, spot.colour,
                  Vec2(spot.shadow ? 1 : 0)};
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
  const float time = view.time + at.x * 3 + at.z;  // no two flicker alike
  const float waver = 0.5f + 0.3f * std::sin(time * 9) + 0.2f * std::sin(time * 15.7f);
  const float shine = strength * (dimmer ? dimmer->brightness : 1) * (1 - flicker * waver);
  if (shine <= 0 || size <= 0) return;
  if (reach > 0) list.Lighting().lamps.push_back({at, reach * size, shine});
  if (halo <= 0) return;
  // A little nearer than the lamp, whose glass would cut it. It covers a little, too, so that it doesn't burn
  // out what is bright already.
  const float radius = halo * size, part = std::min(shine, 1.6f);
  const Vec3 middle = at + glm::normalize(view.eye - at) * std::min(radius, 0.8f);
  const Rgba bytes =
      ToBytes({colour.r * 0.6f * part, colour.g * 0.6f * part, colour.b * 0.6f * part, 0.2f * part});
  DrawSpot({middle, view.right * radius, view.up * radius, bytes, false}, list);
}

void BlobShadow::Draw(DrawList& list) {
  const Mat4& place = GetTransform().ToWorld();
  // The wider it is, the more the ground below it rises and falls: it comes a little towards the eye.
  const Vec3 across = Vec3(place[0]) * radius, middle = Vec3(place[3]) + Vec3(0, shadowLift, 0);
  const Vec3 nearer = -list.View().forward * (shadowNearer * std::max(glm::length(across) - 1, 0.f));
  DrawSpot(
      {middle + nearer, across, Vec3(place[2]) * radius, Multiplied(shadowColour.WithAlpha(opacity)), true},
      list);
}

}  // namespace Engine
