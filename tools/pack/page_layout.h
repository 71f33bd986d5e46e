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
  PageLayout(int width, int height) : freeSpaces{{0, 0, width, height}} {}

  /// Finds a free place of this size, and marks it as used. Returns nullopt if the page has no such place.
  std::optional<Place> Reserve(int width, int height);
  int UsedWidth() const { return usedWidth; }
  int UsedHeight() const { return usedHeight; }

 private:
  struct Rectangle {
    int x, y, width, height;
    int Right() const { return x + width; }
    int Top() const { return y + height; }
    bool Overlaps(const Rectangle& other) const {
      return x < other.Right() && other.x < Right() && y < other.Top() && other.y < Top();
    }
    bool Contains(const Rectangle& other) const {
      return x <= other.x && y <= other.y && Right() >= other.Right() && Top() >= other.Top();
    }
  };
  static void AddRemainders(const Rectangle& space, const Rectangle& reserved,
                            std::vector<Rectangle>& remainders);
  void CutOutOfFreeSpaces(const Rectangle& reserved);
  void AddFreeSpace(const Rectangle& space);

  std::vector<Rectangle> freeSpaces;
  int usedWidth = 0, usedHeight = 0;
};

}  // namespace Pack
