// Compares pictures of gallery pages with approved ones.
#pragma once
#include <string>

#include "engine/render/bitmap.h"

namespace Gallery {

/// Returns the picture at a quarter of its size, which is enough to see changes.
Engine::Bitmap Quarter(const Engine::Bitmap& picture);

/// The fraction of pixels that visibly differ, and a picture of them in white. 1 when the sizes differ.
struct Difference {
  float fraction = 0;
  Engine::Bitmap where;
};
Difference Compare(const Engine::Bitmap& a, const Engine::Bitmap& b);

}  // namespace Gallery
