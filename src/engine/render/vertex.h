// A corner of what is drawn.
#pragma once
#include "engine/base/math.h"
#include "engine/render/bitmap.h"

namespace Engine {

struct Vertex {
  Vec3 at{0};     // in the world; on a canvas without a camera in pixels of the screen
  Vec2 uv{0};     // on the page, 0 to 1
  Rgba colour{};  // multiplied by its opacity, see Multiplied(); with opacity 0 it adds light
  Vec2 uv2{0};    // texts: how much fatter, and how wide the edge is, in values of the page
  Rgba edge{};    // texts: colour of the edge, multiplied too
};
static_assert(sizeof(Vertex) == 36);

}  // namespace Engine
