#include "engine/render/lamp.h"

#include <cmath>

#include "engine/base/state.h"
#include "engine/render/draw_list.h"

namespace Engine {

ENGINE_REGISTER(Dimmer, Lamp, BlobShadow);

namespace {

constexpr Colour shadowColour = Colour::Hex(0x0d1736);
constexpr float shadowLift = 0.04f;              // above the ground, which is never quite flat
constexpr int shadowOrder = -2, glowOrder = -1;  // drawn under screens and effects of the same layer

struct SpotMaterial {
  Material material{Shader::Find("spot")};
};

/// A blurred circle or oval. `across` and `up` are its half axes.
struct ShadowOrGlow {
  Vec3 middle, across, up;
  Rgba colour;
  bool isShadow;
};

// Screens hang in front of the camera. The shader in model_text.h keeps lit models behind them, even those
// that are nearer. Their shadows are moved back in the same way.
constexpr float moveBackBelow = 11.5f;    // distance from the camera
constexpr float moveBackFraction = 0.9f;  // of the way to that distance
// See DrawShadowOrGlow.
constexpr int quadsAcrossBentShadow = 8;

bool IsShadowNearCamera(const ShadowOrGlow& spot, const View& view) {
  const bool perspective = Vec3(view.matrix[0].w, view.matrix[1].w, view.matrix[2].w) != Vec3(0);
  const float halfDepth =
      std::abs(glm::dot(spot.across, view.forward)) + std::abs(glm::dot(spot.up, view.forward));
  return spot.isShadow && perspective && view.Distance(spot.middle) - halfDepth < moveBackBelow;
}

/// Returns where to draw a point of a shadow.
Vec3 MoveBack(Vec3 point, const View& view) {
  const float distance = view.Distance(point);
  if (distance <= 0 || distance >= moveBackBelow) return point;
  return view.eye + (point - view.eye) * (Lerp(distance, moveBackBelow, moveBackFraction) / distance);
}

void DrawShadowOrGlow(const ShadowOrGlow& spot, DrawList& list) {
  // MoveBack bends a shadow, as it moves the nearest points the most. A single quad is always flat, so a bent
  // shadow is drawn as a grid of quads.
  const bool isBent = IsShadowNearCamera(spot, list.View());
  const int quadsAcross = isBent ? quadsAcrossBentShadow : 1;
  const Vec2 shadowFlag(spot.isShadow ? 1 : 0);  // the shader reads this from uv2
  Vertex* vertex = list.AddQuads({.material = &State::Get<SpotMaterial>().material,
                                  .sorting = {.order = spot.isShadow ? shadowOrder : glowOrder}},
                                 quadsAcross * quadsAcross);
  for (int row = 0; row < quadsAcross; ++row)
    for (int column = 0; column < quadsAcross; ++column)
      for (const Vec2 corner : {Vec2(0, 0), Vec2(1, 0), Vec2(0, 1), Vec2(1, 1)}) {
        // The corner's position in the spot, from -1 to 1.
        const Vec2 uv = (Vec2(column, row) + corner) * (2 / float(quadsAcross)) - 1.f;
        const Vec3 point = spot.middle + spot.across * uv.x + spot.up * uv.y;
        *vertex++ = {isBent ? MoveBack(point, list.View()) : point, uv, spot.colour, shadowFlag};
      }
}

}  // namespace

void Lamp::Enabled() {
  Drawable::Enabled();
  dimmer = Object().FindInSelfOrAncestors<Dimmer>();
}

void Lamp::Draw(DrawList& list) {
  const Mat4& toWorld = GetTransform().ToWorld();
  const Vec3 position(toWorld[3]);
  const float scale = glm::length(Vec3(toWorld[0]));
  const float time = list.View().time + position.x * 3 + position.z;  // so that lamps don't flicker in step
  // Two waves of different lengths look irregular.
  const float dimming = flicker * (0.5f + 0.3f * std::sin(time * 9) + 0.2f * std::sin(time * 15.7f));
  const float brightness = strength * (dimmer ? dimmer->brightness : 1) * (1 - dimming);
  if (brightness <= 0 || scale <= 0) return;
  if (reach > 0) list.Lighting().lamps.push_back({position, reach * scale, brightness});
  if (halo > 0) DrawGlow(position, halo * scale, brightness, list);
}

void Lamp::DrawGlow(Vec3 position, float radius, float brightness, DrawList& list) const {
  const View& view = list.View();
  // Moves the glow a little towards the camera, so that the lamp's glass doesn't cut into it.
  const Vec3 middle = position + glm::normalize(view.eye - position) * std::min(radius, 0.8f);
  // The glow is slightly opaque, so that it doesn't overexpose bright surfaces.
  const float light = std::min(brightness, 1.6f), opacity = 0.2f * light;
  const Rgba glow =
      ToBytes({colour.r * 0.6f * light, colour.g * 0.6f * light, colour.b * 0.6f * light, opacity});
  DrawShadowOrGlow({middle, view.right * radius, view.up * radius, glow, /*isShadow=*/false}, list);
}

void BlobShadow::Draw(DrawList& list) {
  const Mat4& toWorld = GetTransform().ToWorld();
  // The shadow lies flat on the ground, between the object's x and z axes.
  const Vec3 across = Vec3(toWorld[0]) * radius, up = Vec3(toWorld[2]) * radius;
  // Moves wide shadows a little towards the camera, so that bumps in the ground don't hide parts of them.
  const Vec3 towardsCamera = -list.View().forward * (0.2f * std::max(glm::length(across) - 1, 0.f));
  const Vec3 middle = Vec3(toWorld[3]) + Vec3(0, shadowLift, 0) + towardsCamera;
  DrawShadowOrGlow({middle, across, up, Premultiplied(shadowColour.WithAlpha(opacity)), /*isShadow=*/true},
                   list);
}

}  // namespace Engine
