// The vertex format of everything except packed models.
#pragma once
#include "engine/base/math.h"
#include "engine/render/bitmap.h"

namespace Engine {

struct Vertex {
  Vec3 at{0};     // world position; in a Mesh: mesh space; on a canvas without a camera: pixels
  Vec2 uv{0};     // position in the texture, 0 to 1
  Rgba colour{};  // multiplied by its opacity: use Premultiplied()
  Vec2 uv2{0};    // for texts: the letter's extra weight and edge width, in units of the distance field
  Rgba edge{};    // for texts: colour of the edge, multiplied by its opacity
};
static_assert(sizeof(Vertex) == 36);

}  // namespace Engine
