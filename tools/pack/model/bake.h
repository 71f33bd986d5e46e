// Computes the ambient occlusion of a model, so that the game needn't do it in each frame.
#pragma once
#include "pack/model/shape.h"

namespace Pack::Model {

struct BakeOptions {
  int directions = 32;
  int pixels = 192;                 // side of the depth map for each direction
  int smoothingRounds = 4;          // how often vertices are averaged with their neighbours
  float darkest = 0;                // Vertex::visibleSky of vertices that see no sky
  const Shape* occluder = nullptr;  // another shape that hides the sky
};

/// Sets Vertex::visibleSky of all vertices.
void BakeAmbientOcclusion(Shape& shape, const BakeOptions& options = {});

}  // namespace Pack::Model
