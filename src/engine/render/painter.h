// Draws a finished DrawList with OpenGL.
#pragma once
#include "engine/render/draw_list.h"

namespace Engine {

/// Draws into the bound target. Only call it while Graphics::Drawing().
void Paint(const DrawList& list);

}  // namespace Engine
