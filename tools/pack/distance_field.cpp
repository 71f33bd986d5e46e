#include "pack/distance_field.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Pack {

namespace {

constexpr float farAway = 1e10f;

/// Squared distances along one line of the grid, each from the lowest of the parabolas that stand on its
/// values (Felzenszwalb and Huttenlocher).
class Line {
 public:
  explicit Line(std::size_t longest) : values(longest), places(longest), borders(longest + 1) {}

  void Transform(float* line, std::size_t count, std::size_t step) {
    for (std::size_t i = 0; i < count; ++i) values[i] = line[i * step];
    std::size_t last = 0;
    places[0] = 0;
    borders[0] = -std::numeric_limits<float>::infinity();
    borders[1] = std::numeric_limits<float>::infinity();
    for (std::size_t i = 1; i < count; ++i) {
      float meet = Meet(places[last], i);
      while (meet <= borders[last]) meet = Meet(places[--last], i);
      places[++last] = i;
      borders[last] = meet;
      borders[last + 1] = std::numeric_limits<float>::infinity();
    }
    for (std::size_t i = 0, at = 0; i < count; ++i) {
      while (borders[at + 1] < float(i)) ++at;
      const float away = float(i) - float(places[at]);
      line[i * step] = values[places[at]] + away * away;
    }
  }

 private:
  /// Where the parabola of the later place gets below that of the earlier one.
  float Meet(std::size_t a, std::size_t b) const {
    const auto x = float(a), y = float(b);
    return (values[b] - values[a] + y * y - x * x) / (2 * (y - x));
  }

  std::vector<float> values;
  std::vector<std::size_t> places;
  std::vector<float> borders;
};

void Transform(std::vector<float>& grid, std::size_t width, std::size_t height) {
  Line line(std::max(width, height));
  for (std::size_t x = 0; x < width; ++x) line.Transform(&grid[x], height, width);
  for (std::size_t y = 0; y < height; ++y) line.Transform(&grid[y * width], width, 1);
}

}  // namespace

std::vector<std::byte> DistanceField(const Shape& shape, int scale, float reach) {
  const auto width = std::size_t(shape.width), height = std::size_t(shape.height), step = std::size_t(scale);
  std::vector<float> outside(width * height), inside(width * height);
  for (std::size_t i = 0; i < outside.size(); ++i) {
    // A pixel that the outline crosses tells by its cover how far it is.
    const float cover = float(shape.cover[i]) / 255, past = cover - 0.5f;
    outside[i] = cover == 1 ? 0 : cover == 0 ? farAway : past < 0 ? past * past : 0;
    inside[i] = cover == 0 ? 0 : cover == 1 ? farAway : past > 0 ? past * past : 0;
  }
  Transform(outside, width, height);
  Transform(inside, width, height);

  std::vector<std::byte> field;
  field.reserve(outside.size() / (step * step));
  for (std::size_t y = 0; y < height; y += step) {
    for (std::size_t x = 0; x < width; x += step) {
      // The middle of a texel lies where four pixels meet.
      float sum = 0;
      for (std::size_t i : {0, 1})
        for (std::size_t j : {0, 1}) {
          const std::size_t at = (y + step / 2 - i) * width + x + step / 2 - j;
          sum += std::sqrt(inside[at]) - std::sqrt(outside[at]);
        }
      const float depth = sum / 4 / float(scale) / reach;  // from -1 outside to 1 inside
      field.push_back(std::byte(std::lround(std::clamp(127.5f + 127.5f * depth, 0.f, 255.f))));
    }
  }
  return field;
}

}  // namespace Pack
