// Computes the ambient occlusion of a model, so that the game needn't do it in each frame.
#pragma once
#include "pack/model/shape.h"

namespace Pack::Model {

struct BakeOptions {
  int directions = 32;
  int pixels = 192;               // side of the depth map for each direction
  int smoothing = 3;              // vertices are averaged with their neighbours smoothing + 1 times
  float least = 0;                // the value of vertices that see no sky
  const Shape* around = nullptr;  // another shape that hides the sky
};

/// Finds how much of the sky each vertex sees.
void BakeSky(Shape& shape, const BakeOptions& options = {});

}  // namespace Pack::Model
