// Words in the world, for whoever looks for a fault.
#pragma once
#include <string_view>

#include "engine/base/math.h"

namespace EditorDrawExtension {

/// For one frame, and only in debug builds. Knows letters and digits; anything else is left out without a
/// gap.
void DrawText(Engine::Vec3 position, std::string_view text, bool useOffset = false);

}  // namespace EditorDrawExtension
