// Draws a finished DrawList with OpenGL.
#pragma once
#include "engine/render/draw_list.h"

namespace Engine {

/// Into the current target. Only while drawing.
void Paint(const DrawList& list);

}  // namespace Engine
