#include "pack/distance_field.h"

#include <algorithm>
#include <cmath>

namespace Pack {

namespace {

using Engine::Vec2;

/// Where a horizontal line crosses the outline.
struct Crossing {
  float x;
  int turn;  // 1 or -1, by the stroke's direction
};

void Cross(const std::vector<Stroke>& outline, float y, std::vector<Crossing>& crossings) {
  crossings.clear();
  for (const Stroke& s : outline) {
    if ((s.from.y <= y) == (s.to.y <= y)) continue;
    const float part = (y - s.from.y) / (s.to.y - s.from.y);
    crossings.push_back({s.from.x + part * (s.to.x - s.from.x), s.from.y < s.to.y ? 1 : -1});
  }
}

bool Inside(const std::vector<Stroke>& outline, Vec2 point, std::vector<Crossing>& crossings) {
  Cross(outline, point.y, crossings);
  int winding = 0;
  for (const Crossing& c : crossings)
    if (c.x < point.x) winding += c.turn;
  return winding != 0;
}

float Distance(Vec2 point, const Stroke& s) {
  const Vec2 along = s.to - s.from, way = point - s.from;
  const float length = glm::dot(along, along);
  const float part = length > 0 ? std::clamp(glm::dot(way, along) / length, 0.f, 1.f) : 0;
  return glm::length(way - part * along);
}

}  // namespace

std::vector<std::byte> DistanceField(const std::vector<Stroke>& outline, int width, int height, float reach) {
  std::vector<float> distances(std::size_t(width * height), reach);
  std::vector<Crossing> crossings;
  for (const Stroke& s : outline) {
    // Skip outlines inside the letter, where two of its parts overlap.
    const Vec2 middle = (s.from + s.to) / 2.f, along = s.to - s.from;
    if (along == Vec2(0)) continue;
    const Vec2 aside = Vec2(-along.y, along.x) / glm::length(along) * 0.02f;
    if (Inside(outline, middle + aside, crossings) == Inside(outline, middle - aside, crossings)) continue;
    const Vec2 low = glm::min(s.from, s.to) - reach, high = glm::max(s.from, s.to) + reach;
    const int left = std::max(int(low.x), 0), right = std::min(int(high.x) + 1, width);
    const int bottom = std::max(int(low.y), 0), top = std::min(int(high.y) + 1, height);
    for (int y = bottom; y < top; ++y)
      for (int x = left; x < right; ++x) {
        float& distance = distances[std::size_t(y * width + x)];
        distance = std::min(distance, Distance(Vec2(x, y) + 0.5f, s));
      }
  }

  std::vector<std::byte> field;
  field.reserve(distances.size());
  for (int y = 0; y < height; ++y) {
    Cross(outline, float(y) + 0.5f, crossings);
    std::sort(crossings.begin(), crossings.end(), [](Crossing a, Crossing b) { return a.x < b.x; });
    auto next = crossings.begin();
    for (int x = 0, winding = 0; x < width; ++x) {
      for (; next != crossings.end() && next->x < float(x) + 0.5f; ++next) winding += next->turn;
      const float depth = distances[std::size_t(y * width + x)] / reach * (winding ? 1.f : -1.f);
      field.push_back(std::byte(std::lround(127.5f + 127.5f * depth)));
    }
  }
  return field;
}

}  // namespace Pack
