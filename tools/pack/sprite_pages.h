// Lays the pictures of a bundle on texture pages.
#pragma once
#include "pack/pictures.h"

namespace Pack {

// Texels by which each picture's edge is repeated around it. Pictures begin at multiples of this, so that
// neither linear filtering nor the first two mipmaps mix neighbours.
constexpr int pageGap = 4;
constexpr int pageSize = 2048;
constexpr int largeDrawing = 512 * 512;  // texels of all layers; a larger drawing has its own pages

/// Draws the pictures that have changed, and adds the pages and the table of sprites to the bundle.
void AddSprites(const std::vector<Picture>& pictures, Store& store, Mistakes& mistakes, Product& bundle);

}  // namespace Pack
