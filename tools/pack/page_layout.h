// Finds places for pictures and glyphs on texture pages.
#pragma once
#include <optional>
#include <vector>

namespace Pack {

struct Place {
  int x = 0, y = 0;
};

/// One page. Its free space is stored as overlapping rectangles, each as large as possible.
class PageLayout {
 public:
  PageLayout(int width, int height) : free{{0, 0, width, height}} {}

  /// Finds a free place of this size, and marks it as used. Returns nullopt if the page has no such place.
  std::optional<Place> Reserve(int width, int height);
  int UsedWidth() const { return usedWidth; }
  int UsedHeight() const { return usedHeight; }

 private:
  struct Rectangle {
    int x, y, width, height;
    bool Contains(const Rectangle& other) const {
      return x <= other.x && y <= other.y && x + width >= other.x + other.width &&
             y + height >= other.y + other.height;
    }
  };
  void CutOutOfFree(const Rectangle& reserved);

  std::vector<Rectangle> free;
  int usedWidth = 0, usedHeight = 0;
};

}  // namespace Pack
