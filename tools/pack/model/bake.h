// Ambient occlusion: the dark under eaves and in folds, computed here instead of in each frame.
#pragma once
#include "pack/model/shape.h"

namespace Pack::Model {

struct BakeOptions {
  int directions = 32;
  int pixels = 192;               // side of the depth map for each direction
  int smoothing = 3;              // extra rounds of averaging with the neighbours; one is always made
  float least = 0;                // the value of vertices that see no sky
  const Shape* around = nullptr;  // another shape that hides the sky
};

/// Finds how much of the sky each vertex sees.
void BakeSky(Shape& shape, const BakeOptions& options = {});

}  // namespace Pack::Model
