#include "engine/render/lamp.h"

#include <cmath>

#include "engine/base/state.h"
#include "engine/render/draw_list.h"

namespace Engine {

ENGINE_REGISTER(Dimmer, Lamp, BlobShadow);

namespace {

constexpr Colour shadowColour = Colour::Hex(0x0d1736);
constexpr float shadowLift = 0.04f;              // above the ground, which is never quite flat
constexpr int shadowOrder = -2, haloOrder = -1;  // drawn under screens and effects of the same layer

struct SpotMaterial {
  Material material{Shader::Find("spot")};
};

/// A blurred circle or oval. `across` and `up` are its half axes.
struct SoftSpot {
  Vec3 middle, across, up;
  Rgba colour;
  bool isShadow;
};

// Near the camera, the shader in model_text.h draws lit models as if they were farther away. Their shadows
// are moved back, too, so that they don't cover the models.
constexpr float pushBackBelow = 11.5f;    // distance from the camera
constexpr float pushBackFraction = 0.9f;  // of the way to that distance
// PushBack bends shadows near the camera, so each is a grid with this many quads in each direction.
constexpr int nearShadowCells = 8;

bool MustPushBack(const SoftSpot& spot, const View& view) {
  const bool perspective = Vec3(view.matrix[0].w, view.matrix[1].w, view.matrix[2].w) != Vec3(0);
  const float halfDepth =
      std::abs(glm::dot(spot.across, view.forward)) + std::abs(glm::dot(spot.up, view.forward));
  return spot.isShadow && perspective && view.Distance(spot.middle) - halfDepth < pushBackBelow;
}

Vec3 PushBack(Vec3 point, const View& view) {
  const float distance = view.Distance(point);
  if (distance <= 0 || distance >= pushBackBelow) return point;
  return view.eye + (point - view.eye) * (Lerp(distance, pushBackBelow, pushBackFraction) / distance);
}

/// Adds the spot to the list: as one quad or, for a shadow near the camera, as a grid of quads.
void DrawSpot(const SoftSpot& spot, DrawList& list) {
  // Near the camera, the shader draws models as if they were farther away. Their shadows are pushed back,
  // too, to stay behind them.
  const bool mustPushBack = MustPushBack(spot, list.View());
  const int gridSize = mustPushBack ? nearShadowCells : 1;
  const Vec2 uv2(spot.isShadow ? 1 : 0);  // tells the shader whether to draw a shadow or a glow
  Vertex* vertex = list.AddQuads({.material = &State::Get<SpotMaterial>().material,
                                  .sorting = {.order = spot.isShadow ? shadowOrder : haloOrder}},
                                 gridSize * gridSize);
  for (int cell = 0; cell < gridSize * gridSize; ++cell)
    for (int i = 0; i < 4; ++i) {
      // The corner's position in the spot, from -1 to 1.
      const Vec2 uv =
          Vec2(cell % gridSize + (i & 1), cell / gridSize + (i >> 1)) * (2 / float(gridSize)) - 1.f;
      const Vec3 point = spot.middle + spot.across * uv.x + spot.up * uv.y;
      *vertex++ = {mustPushBack ? PushBack(point, list.View()) : point, uv, spot.colour, uv2};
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
  if (halo > 0) DrawHalo(position, halo * scale, brightness, list);
}

void Lamp::DrawHalo(Vec3 position, float radius, float brightness, DrawList& list) const {
  const View& view = list.View();
  // Moves the glow a little towards the camera, so that the lamp's glass doesn't cut into it.
  const Vec3 middle = position + glm::normalize(view.eye - position) * std::min(radius, 0.8f);
  // The glow is slightly opaque, so that it doesn't overexpose bright surfaces.
  const float light = std::min(brightness, 1.6f), opacity = 0.2f * light;
  const Rgba glow =
      ToBytes({colour.r * 0.6f * light, colour.g * 0.6f * light, colour.b * 0.6f * light, opacity});
  DrawSpot({middle, view.right * radius, view.up * radius, glow, /*isShadow=*/false}, list);
}

void BlobShadow::Draw(DrawList& list) {
  const Mat4& toWorld = GetTransform().ToWorld();
  // The shadow lies flat on the ground, between the object's x and z axes.
  const Vec3 across = Vec3(toWorld[0]) * radius, up = Vec3(toWorld[2]) * radius;
  // Moves wide shadows a little towards the camera, so that bumps in the ground don't hide parts of them.
  const Vec3 towardsCamera = -list.View().forward * (0.2f * std::max(glm::length(across) - 1, 0.f));
  const Vec3 middle = Vec3(toWorld[3]) + Vec3(0, shadowLift, 0) + towardsCamera;
  DrawSpot({middle, across, up, Premultiplied(shadowColour.WithAlpha(opacity)), /*isShadow=*/true}, list);
}

}  // namespace Engine
