#include "pack/page_layout.h"

#include <algorithm>
#include <tuple>

namespace Pack {

std::optional<Place> PageLayout::Reserve(int width, int height) {
  // Take the lowest free place, so that the upper part of the last page stays free and is cut off.
  const Rectangle* lowest = nullptr;
  for (const Rectangle& space : free) {
    if (space.width < width || space.height < height) continue;
    if (!lowest || std::tuple(space.y, space.x) < std::tuple(lowest->y, lowest->x)) lowest = &space;
  }
  if (!lowest) return std::nullopt;
  const Rectangle reserved{lowest->x, lowest->y, width, height};
  CutOutOfFree(reserved);
  usedWidth = std::max(usedWidth, reserved.x + width);
  usedHeight = std::max(usedHeight, reserved.y + height);
  return Place{reserved.x, reserved.y};
}

/// Replaces each free rectangle that overlaps `reserved` by what is left of it: up to four rectangles, which
/// may overlap each other.
void PageLayout::CutOutOfFree(const Rectangle& reserved) {
  const int right = reserved.x + reserved.width, top = reserved.y + reserved.height;
  std::vector<Rectangle> remainders;
  std::erase_if(free, [&](const Rectangle& space) {
    const int spaceRight = space.x + space.width, spaceTop = space.y + space.height;
    if (reserved.x >= spaceRight || right <= space.x || reserved.y >= spaceTop || top <= space.y)
      return false;  // they don't overlap, so `space` stays
    if (reserved.x > space.x) remainders.push_back({space.x, space.y, reserved.x - space.x, space.height});
    if (right < spaceRight) remainders.push_back({right, space.y, spaceRight - right, space.height});
    if (reserved.y > space.y) remainders.push_back({space.x, space.y, space.width, reserved.y - space.y});
    if (top < spaceTop) remainders.push_back({space.x, top, space.width, spaceTop - top});
    return true;
  });
  // Drop rectangles that lie within others. Of two equal ones the first stays.
  for (std::size_t i = 0; i < remainders.size(); ++i) {
    const Rectangle& remainder = remainders[i];
    bool isContained =
        std::ranges::any_of(free, [&](const Rectangle& space) { return space.Contains(remainder); });
    for (std::size_t j = 0; j < remainders.size() && !isContained; ++j)
      isContained =
          i != j && remainders[j].Contains(remainder) && (j < i || !remainder.Contains(remainders[j]));
    if (!isContained) free.push_back(remainder);
  }
}

}  // namespace Pack
