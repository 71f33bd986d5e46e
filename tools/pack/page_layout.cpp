#include "pack/page_layout.h"

#include <algorithm>
#include <tuple>

namespace Pack {

std::optional<Place> PageLayout::Reserve(int width, int height) {
  // Take the lowest free place, so that the upper part of the last page stays free and is cut off.
  const Rectangle* lowest = nullptr;
  for (const Rectangle& space : freeSpaces) {
    if (space.width < width || space.height < height) continue;
    if (!lowest || std::tuple(space.y, space.x) < std::tuple(lowest->y, lowest->x)) lowest = &space;
  }
  if (!lowest) return std::nullopt;
  const Rectangle reserved{lowest->x, lowest->y, width, height};
  CutOutOfFreeSpaces(reserved);
  usedWidth = std::max(usedWidth, reserved.x + width);
  usedHeight = std::max(usedHeight, reserved.y + height);
  return Place{reserved.x, reserved.y};
}

/// Adds what is left of a free rectangle around `reserved`: up to four rectangles, which may overlap each
/// other.
void PageLayout::AddRemainders(const Rectangle& space, const Rectangle& reserved,
                               std::vector<Rectangle>& remainders) {
  if (reserved.x > space.x) remainders.push_back({space.x, space.y, reserved.x - space.x, space.height});
  if (reserved.Right() < space.Right())
    remainders.push_back({reserved.Right(), space.y, space.Right() - reserved.Right(), space.height});
  if (reserved.y > space.y) remainders.push_back({space.x, space.y, space.width, reserved.y - space.y});
  if (reserved.Top() < space.Top())
    remainders.push_back({space.x, reserved.Top(), space.width, space.Top() - reserved.Top()});
}

/// Replaces each free rectangle that overlaps `reserved` by what is left of it.
void PageLayout::CutOutOfFreeSpaces(const Rectangle& reserved) {
  std::vector<Rectangle> remainders;
  for (const Rectangle& space : freeSpaces)
    if (space.Overlaps(reserved)) AddRemainders(space, reserved, remainders);
  std::erase_if(freeSpaces, [&](const Rectangle& space) { return space.Overlaps(reserved); });
  for (const Rectangle& remainder : remainders) AddFreeSpace(remainder);
}

/// Adds a free rectangle. If one free rectangle lies within another one, only the larger one stays.
void PageLayout::AddFreeSpace(const Rectangle& space) {
  const auto containsSpace = [&](const Rectangle& other) { return other.Contains(space); };
  if (std::ranges::any_of(freeSpaces, containsSpace)) return;
  std::erase_if(freeSpaces, [&](const Rectangle& other) { return space.Contains(other); });
  freeSpaces.push_back(space);
}

}  // namespace Pack
