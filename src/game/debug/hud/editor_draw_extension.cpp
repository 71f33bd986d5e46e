#include "game/debug/hud/editor_draw_extension.h"

#include "engine/render/camera.h"
#include "engine/render/debug_lines.h"

namespace EditorDrawExtension {

using Engine::Vec3;

namespace {
constexpr float halfWidth = 7, halfHeight = 10, toTheNext = 22, besideTheThing = 20;  // pixels

/// The text is drawn in white, over four black copies that make its outline.
constexpr struct {
  Vec3 beside;  // pixels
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
  Vec3 corner = camera->WorldToScreen(position) + Vec3(useOffset ? besideTheThing : 0, 0, 0);
  const auto point = [&](char number, Vec3 beside) {
    const int n = number - '0';
    return camera->ScreenToWorld(corner + beside +
                                 Vec3(float(n % 3) * halfWidth, float(n / 3) * halfHeight, 0));
  };
  for (const char c : text) {
    const std::string_view stroke = StrokeOf(c);
    for (const auto& [beside, colour] : layers)
      for (std::size_t i = 1; i < stroke.size(); ++i)
        Engine::DebugLine(point(stroke[i - 1], beside), point(stroke[i], beside), colour);
    if (!stroke.empty()) corner.x += toTheNext;
  }
}

void DrawArrow(Vec3 pos, Vec3 direction, Engine::Colour colour, float arrowHeadLength, float arrowHeadAngle) {
  if (direction == Vec3(0)) return;
  const Vec3 tip = pos + direction, forward = glm::normalize(direction);
  const Vec3 level = glm::cross(Vec3(0, 1, 0), forward);
  const Vec3 right = level == Vec3(0) ? Vec3(1, 0, 0) : glm::normalize(level);
  const float angle = glm::radians(arrowHeadAngle);
  Engine::DebugLine(pos, tip, colour);
  for (const float side : {-1.f, 1.f})
    Engine::DebugLine(
        tip, tip + (side * std::sin(angle) * right - std::cos(angle) * forward) * arrowHeadLength, colour);
}

}  // namespace EditorDrawExtension
