#include "pack/distance_field.h"

#include <algorithm>
#include <cmath>

namespace Pack {

namespace {

using Engine::Vec2;

/// Where a horizontal line crosses the outline.
struct Crossing {
  float x;
  int winding;  // 1 if the outline goes up here, -1 if it goes down
};

/// Writes all crossings of the outline with the line at height `y` into `crossings`, which callers reuse to
/// save time.
void FindCrossings(const std::vector<Stroke>& outline, float y, std::vector<Crossing>& crossings) {
  crossings.clear();
  for (const Stroke& stroke : outline) {
    const bool startsBelow = stroke.from.y <= y, endsBelow = stroke.to.y <= y;
    if (startsBelow == endsBelow) continue;
    const float fraction = (y - stroke.from.y) / (stroke.to.y - stroke.from.y);
    crossings.push_back(
        {.x = stroke.from.x + fraction * (stroke.to.x - stroke.from.x), .winding = startsBelow ? 1 : -1});
  }
}

bool IsInside(const std::vector<Stroke>& outline, Vec2 point, std::vector<Crossing>& crossings) {
  FindCrossings(outline, point.y, crossings);
  int winding = 0;
  for (const Crossing& crossing : crossings)
    if (crossing.x < point.x) winding += crossing.winding;
  return winding != 0;
}

/// Whether only one side of the stroke is inside the shape. Where two parts of a letter overlap, it has
/// strokes with the shape on both sides.
bool IsOnBorder(const Stroke& stroke, const std::vector<Stroke>& outline, std::vector<Crossing>& crossings) {
  const Vec2 middle = (stroke.from + stroke.to) / 2.f, along = stroke.to - stroke.from;
  if (along == Vec2(0)) return false;
  const Vec2 aside = Vec2(-along.y, along.x) / glm::length(along) * 0.02f;
  return IsInside(outline, middle + aside, crossings) != IsInside(outline, middle - aside, crossings);
}

float DistanceToStroke(Vec2 point, const Stroke& stroke) {
  const Vec2 along = stroke.to - stroke.from, fromStart = point - stroke.from;
  const float squaredLength = glm::dot(along, along);
  const float fraction =
      squaredLength > 0 ? std::clamp(glm::dot(fromStart, along) / squaredLength, 0.f, 1.f) : 0;
  return glm::length(fromStart - fraction * along);
}

/// Returns how far the middle of each texel is from the outline, but at most `reach`.
std::vector<float> DistancesToOutline(const std::vector<Stroke>& outline, int width, int height,
                                      float reach) {
  std::vector<float> distances(std::size_t(width * height), reach);
  std::vector<Crossing> crossings;
  for (const Stroke& stroke : outline) {
    if (!IsOnBorder(stroke, outline, crossings)) continue;
    // Only the texels near the stroke can be closer to it than `reach`.
    const Vec2 low = glm::min(stroke.from, stroke.to) - reach,
               high = glm::max(stroke.from, stroke.to) + reach;
    const int left = std::max(int(low.x), 0), right = std::min(int(high.x) + 1, width);
    const int bottom = std::max(int(low.y), 0), top = std::min(int(high.y) + 1, height);
    for (int y = bottom; y < top; ++y)
      for (int x = left; x < right; ++x) {
        float& distance = distances[std::size_t(y * width + x)];
        distance = std::min(distance, DistanceToStroke(Vec2(x, y) + 0.5f, stroke));
      }
  }
  return distances;
}

}  // namespace

std::vector<std::byte> MakeDistanceField(const std::vector<Stroke>& outline, int width, int height,
                                         float reach) {
  const std::vector<float> distances = DistancesToOutline(outline, width, height, reach);
  std::vector<std::byte> field;
  field.reserve(distances.size());
  std::vector<Crossing> crossings;
  for (int y = 0; y < height; ++y) {
    FindCrossings(outline, float(y) + 0.5f, crossings);
    std::ranges::sort(crossings, {}, &Crossing::x);
    auto nextCrossing = crossings.begin();
    for (int x = 0, winding = 0; x < width; ++x) {
      for (; nextCrossing != crossings.end() && nextCrossing->x < float(x) + 0.5f; ++nextCrossing)
        winding += nextCrossing->winding;
      const bool inside = winding != 0;
      const float depth = distances[std::size_t(y * width + x)] / reach * (inside ? 1.f : -1.f);
      field.push_back(std::byte(std::lround(127.5f + 127.5f * depth)));
    }
  }
  return field;
}

}  // namespace Pack
