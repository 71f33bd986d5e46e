#include "game/debug/hud/editor_draw_extension.h"

#include "engine/render/camera.h"
#include "engine/render/debug_lines.h"

namespace EditorDrawExtension {

using Engine::Vec3;

namespace {
constexpr float halfWidth = 7, halfHeight = 10, characterSpacing = 22, textOffset = 20;  // pixels

/// The text is drawn in white, over four black copies that make its outline.
constexpr struct {
  Vec3 offset;  // pixels
  Engine::Colour colour;
} layers[] = {{{-2, -2, 0}, {0, 0, 0}},
              {{2, -2, 0}, {0, 0, 0}},
              {{-2, 2, 0}, {0, 0, 0}},
              {{2, 2, 0}, {0, 0, 0}},
              {{0, 0, 0}, {}}};

/// Each character is one stroke through points of a 3 by 3 grid, from 0 on the lower left to 8 on the upper
/// right.
constexpr std::string_view digits[] = {"06820",  "371",    "685302", "6853520", "63582",
                                       "863520", "860253", "681",    "3682035", "536820"};
constexpr std::string_view letters[] = {"068253", "60253", "8602",   "82035",  "8635302", "863530", "860254",
                                        "603582", "71",    "8203",   "603832", "602",     "06482",  "0628",
                                        "06820",  "06853", "428602", "068532", "863520",  "6871",   "6028",
                                        "618",    "60428", "62408",  "64841",  "6802"};

std::string_view StrokeOf(char c) {
  if (c >= '0' && c <= '9') return digits[c - '0'];
  if (c >= 'a' && c <= 'z') return letters[c - 'a'];
  if (c >= 'A' && c <= 'Z') return letters[c - 'A'];
  return {};
}
}  // namespace

void DrawText(Vec3 position, std::string_view text, bool useOffset) {
  const Engine::Camera* camera = Engine::Camera::Main();
  if (!camera || !Engine::DebugLines::Shown()) return;
  Vec3 lowerLeft = camera->WorldToScreen(position) + Vec3(useOffset ? textOffset : 0, 0, 0);
  // `gridPoint` is the number of a point in the character's 3 by 3 grid: see `digits`.
  const auto worldPosition = [&](char gridPoint, Vec3 offset) {
    const int index = gridPoint - '0';
    const Vec3 inCharacter(float(index % 3) * halfWidth, float(index / 3) * halfHeight, 0);
    return camera->ScreenToWorld(lowerLeft + offset + inCharacter);
  };
  for (const char c : text) {
    const std::string_view stroke = StrokeOf(c);
    for (const auto& [offset, colour] : layers)  // a black outline, then the character itself
      for (std::size_t i = 1; i < stroke.size(); ++i)
        Engine::DebugLine(worldPosition(stroke[i - 1], offset), worldPosition(stroke[i], offset), colour);
    if (!stroke.empty()) lowerLeft.x += characterSpacing;
  }
}

void DrawArrow(Vec3 pos, Vec3 direction, Engine::Colour colour, float arrowHeadLength, float arrowHeadAngle) {
  if (direction == Vec3(0)) return;
  const Vec3 tip = pos + direction, forward = glm::normalize(direction);
  const Vec3 sideways = glm::cross(Vec3(0, 1, 0), forward);
  const bool isVertical = sideways == Vec3(0);
  const Vec3 right = isVertical ? Vec3(1, 0, 0) : glm::normalize(sideways);
  const float angle = glm::radians(arrowHeadAngle);
  Engine::DebugLine(pos, tip, colour);
  for (const float side : {-1.f, 1.f}) {
    const Vec3 fromTip = side * std::sin(angle) * right - std::cos(angle) * forward;
    Engine::DebugLine(tip, tip + fromTip * arrowHeadLength, colour);
  }
}

}  // namespace EditorDrawExtension
