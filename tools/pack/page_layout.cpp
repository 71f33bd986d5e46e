#include "pack/page_layout.h"

#include <algorithm>
#include <tuple>

namespace Pack {

std::optional<Place> PageLayout::Take(int width, int height) {
  // Take the lowest free place, so that the upper part of the last page stays free and is cut off.
  const Rectangle* best = nullptr;
  for (const Rectangle& room : free) {
    if (room.width < width || room.height < height) continue;
    if (!best || std::tuple(room.y, room.x) < std::tuple(best->y, best->x)) best = &room;
  }
  if (!best) return std::nullopt;
  const Rectangle taken{best->x, best->y, width, height};
  Cut(taken);
  usedWidth = std::max(usedWidth, taken.x + width);
  usedHeight = std::max(usedHeight, taken.y + height);
  return Place{taken.x, taken.y};
}

void PageLayout::Cut(const Rectangle& taken) {
  const int right = taken.x + taken.width, top = taken.y + taken.height;
  std::vector<Rectangle> parts;
  std::erase_if(free, [&](const Rectangle& room) {
    const int roomRight = room.x + room.width, roomTop = room.y + room.height;
    if (taken.x >= roomRight || right <= room.x || taken.y >= roomTop || top <= room.y) return false;
    if (taken.x > room.x) parts.push_back({room.x, room.y, taken.x - room.x, room.height});
    if (right < roomRight) parts.push_back({right, room.y, roomRight - right, room.height});
    if (taken.y > room.y) parts.push_back({room.x, room.y, room.width, taken.y - room.y});
    if (top < roomTop) parts.push_back({room.x, top, room.width, roomTop - top});
    return true;
  });
  // Drop rectangles that lie within others. Of two equal ones the first stays.
  for (std::size_t i = 0; i < parts.size(); ++i) {
    bool held =
        std::any_of(free.begin(), free.end(), [&](const Rectangle& room) { return room.Holds(parts[i]); });
    for (std::size_t j = 0; j < parts.size() && !held; ++j)
      held = i != j && parts[j].Holds(parts[i]) && (j < i || !parts[i].Holds(parts[j]));
    if (!held) free.push_back(parts[i]);
  }
}

}  // namespace Pack
