// Finds places for pictures and glyphs on texture pages.
#pragma once
#include <optional>
#include <vector>

namespace Pack {

struct Place {
  int x = 0, y = 0;
};

/// One page. What is free is kept as all the largest rectangles that fit into it, which overlap one another.
class PageLayout {
 public:
  PageLayout(int width, int height) : free{{0, 0, width, height}} {}

  /// None when there is no room left for it.
  std::optional<Place> Take(int width, int height);
  int UsedWidth() const { return usedWidth; }
  int UsedHeight() const { return usedHeight; }

 private:
  struct Rectangle {
    int x, y, width, height;
    bool Holds(const Rectangle& other) const {
      return x <= other.x && y <= other.y && x + width >= other.x + other.width &&
             y + height >= other.y + other.height;
    }
  };
  void Cut(const Rectangle& taken);

  std::vector<Rectangle> free;
  int usedWidth = 0, usedHeight = 0;
};

}  // namespace Pack
