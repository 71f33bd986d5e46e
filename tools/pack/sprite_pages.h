// Lays the pictures of a bundle on texture pages.
#pragma once
#include "pack/pictures.h"

namespace Pack {

// Each picture has this many texels around it, which repeat its edge. So linear filtering and the first two
// mipmaps don't mix it with its neighbours.
constexpr int pageGap = 4;
constexpr int pageSize = 2048;
constexpr int largeDrawing = 512 * 512;  // texels of all layers; a larger drawing has its own pages

/// Draws the pictures that have changed, and adds the pages and the table of sprites to the bundle.
void AddSprites(const std::vector<Picture>& pictures, Store& store, Mistakes& mistakes, Product& bundle);

}  // namespace Pack
