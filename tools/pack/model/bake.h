// The dark under eaves and in folds, found once so that no picture has to.
#pragma once
#include "pack/model/shape.h"

namespace Pack::Model {

struct BakeOptions {
  int directions = 32;
  int pixels = 192;               // of a side of the map that each direction is looked at with
  int smoothing = 3;              // so many times the light is spread over the neighbours
  const Shape* around = nullptr;  // hides the sky too
};

/// Finds how much of the sky each vertex sees.
void BakeSky(Shape& shape, const BakeOptions& options = {});

}  // namespace Pack::Model
