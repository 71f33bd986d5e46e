// Converts shapes from the space of the texts into the engine's, whose z points away from the player.
#pragma once
#include "pack/model/kit.h"
#include "pack/model/shape.h"

namespace Pack::Model {

Vec3 ToEngine(Vec3 point);
Mat4 ToEngine(const Mat4& place);

struct PackOptions {
  std::vector<Mat4> bones = {};  // where each stands at rest, in the shape's space
  float margin = 0;              // how far they may move vertices out of the box
};

/// Returns the data of a Mesh asset. Its palette has only the tones that the shape uses.
std::vector<std::byte> PackMesh(const Shape& shape, const std::vector<Tone>& tones,
                                const PackOptions& options = {});

}  // namespace Pack::Model
