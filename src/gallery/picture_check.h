// Compares pictures of pages with those that were found good.
#pragma once
#include <string>

#include "engine/render/bitmap.h"

namespace Gallery {

/// At a quarter of its size, which is enough to see what has changed.
Engine::Bitmap Quarter(const Engine::Bitmap& picture);

/// The part of the pixels that differ visibly, and a picture with these in white. Another size is all
/// different.
struct Difference {
  float part = 0;
  Engine::Bitmap where;
};
Difference Compare(const Engine::Bitmap& a, const Engine::Bitmap& b);

}  // namespace Gallery
