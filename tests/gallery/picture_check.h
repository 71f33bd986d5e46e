// Compares pictures of gallery pages with approved ones.
#pragma once
#include <string>

#include "engine/render/bitmap.h"

namespace Gallery {

/// Returns the picture at a quarter of its width and height, which is enough to see changes.
Engine::Bitmap Quarter(const Engine::Bitmap& picture);

/// `fraction` tells how many of the pixels visibly differ, and `where` shows them in white. If the pictures
/// have different sizes, `fraction` is 1.
struct Difference {
  float fraction = 0;
  Engine::Bitmap where;
};
Difference Compare(const Engine::Bitmap& a, const Engine::Bitmap& b);

}  // namespace Gallery
