// Debug texts and arrows in the world.
#pragma once
#include <string_view>

#include "engine/base/math.h"

namespace EditorDrawExtension {

/// Draws the text's letters and digits for one frame, in debug builds only. Leaves out other characters, even
/// spaces. With `useOffset`, the text begins a little to the right of the position.
void DrawText(Engine::Vec3 position, std::string_view text, bool useOffset = false);

/// Draws an arrow from `pos` to `pos` + `direction`. `arrowHeadAngle` is the angle in degrees between the
/// shaft and each side of the head.
void DrawArrow(Engine::Vec3 pos, Engine::Vec3 direction, Engine::Colour colour = {1, 1, 1, 1},
               float arrowHeadLength = 0.25f, float arrowHeadAngle = 20);

}  // namespace EditorDrawExtension
