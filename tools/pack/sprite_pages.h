// Lays the pictures of a bundle on texture pages.
#pragma once
#include "pack/pictures.h"

namespace Pack {

// Around each picture its edge is repeated this often, and pictures begin at multiples of it: neither soft
// sampling nor the first two smaller copies of a page mix neighbours.
constexpr int pageGap = 4;
constexpr int pageSize = 2048;
constexpr int largeDrawing = 512 * 512;  // texels of all its layers; one with more shares no page

/// Draws those that have changed, and adds the pages and the table of sprites.
void AddSprites(const std::vector<Picture>& pictures, Store& store, Mistakes& mistakes, Product& bundle);

}  // namespace Pack
