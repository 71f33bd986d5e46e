// Converts shapes into meshes. In shapes, z points towards the player. In meshes, it points away.
#pragma once
#include "pack/model/kit.h"
#include "pack/model/shape.h"

namespace Pack::Model {

Vec3 ToEngine(Vec3 point);
Mat4 ToEngine(const Mat4& transform);

struct PackOptions {
  std::vector<Mat4> bones = {};  // where each stands at rest, in the shape's space
  float margin = 0;              // how far bones may move vertices out of the mesh's box
};

/// Returns the data of a Mesh asset. Its palette has only the tones that the shape uses.
std::vector<std::byte> PackMesh(const Shape& shape, const std::vector<Tone>& tones,
                                const PackOptions& options = {});

}  // namespace Pack::Model
