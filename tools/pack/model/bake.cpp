#include "pack/model/bake.h"

#include <algorithm>
#include <cmath>
#include <glm/mat3x3.hpp>
#include <unordered_map>

namespace Pack::Model {

namespace {

/// A depth map of shapes, seen from one point of the sky.
class HeightMap {
 public:
  HeightMap(const Bounds& box, int size)
      : size(size), scale(float(size) / (glm::length(box.Size()) + 0.01f)), centre(box.Centre()) {}

  void LookFrom(Vec3 direction) {
    const Vec3 right = glm::normalize(glm::cross(direction, Vec3(0.1f, 0.2f, 1)));
    turned = glm::transpose(glm::mat3(right, glm::cross(right, direction), direction)) * scale;
    heights.assign(std::size_t(size) * size, -1e9f);
  }

  void Add(const Shape& shape) {
    spots.clear();
    for (const Vertex& vertex : shape.vertices) spots.push_back(Spot(vertex.at));
    for (std::size_t i = 0; i < shape.indices.size(); i += 3)
      Add(spots[shape.indices[i]], spots[shape.indices[i + 1]], spots[shape.indices[i + 2]]);
  }

  bool Sees(const Vertex& vertex) const {
    // Test a point slightly above the vertex, as the vertex's own surface may hide it.
    const Vec3 spot = Spot(vertex.at + vertex.normal * (2 / scale));
    const int x = std::clamp(int(spot.x), 0, size - 1), y = std::clamp(int(spot.y), 0, size - 1);
    return heights[std::size_t(y * size + x)] < spot.z + 2;
  }

 private:
  Vec3 Spot(Vec3 point) const { return turned * (point - centre) + Vec3(size / 2, size / 2, 0); }

  void Add(Vec3 a, Vec3 second, Vec3 third) {
    const Vec3 b = second - a, c = third - a;
    const float area = b.x * c.y - b.y * c.x;
    if (std::abs(area) < 1e-6f) return;
    const Vec3 least = glm::min(a, glm::min(second, third)), greatest = glm::max(a, glm::max(second, third));
    const int left = std::max(0, int(least.x + 0.5f)), right = std::min(size, int(greatest.x + 0.5f));
    const int bottom = std::max(0, int(least.y + 0.5f)), top = std::min(size, int(greatest.y + 0.5f));
    const float perArea = 1 / area;
    for (int y = bottom; y < top; ++y) {
      const float up = float(y) + 0.5f - a.y;
      float* const row = &heights[std::size_t(y * size)];
      for (int x = left; x < right; ++x) {  // without branches, so that it is vectorised
        const float along = float(x) + 0.5f - a.x;
        const float v = (along * c.y - up * c.x) * perArea, w = (b.x * up - b.y * along) * perArea;
        const float reach = a.z + b.z * v + c.z * w;
        row[x] = std::max(row[x], ((v >= 0) & (w >= 0) & (v + w <= 1)) ? reach : row[x]);
      }
    }
  }

  int size;
  float scale;
  Vec3 centre;
  glm::mat3 turned{1};
  std::vector<float> heights;
  std::vector<Vec3> spots;
};

void SpreadSky(Shape& shape, int rounds) {
  // Vertices that differ only in tone count as one.
  std::unordered_map<std::uint64_t, Index> numbers;
  std::vector<Index> point;
  for (const Vertex& v : shape.vertices)
    point.push_back(
        numbers.try_emplace(PointKey(v.at + glm::round(v.normal * 4.f) * 30.f), Index(numbers.size()))
            .first->second);
  for (int round = 0; round <= rounds; ++round) {
    std::vector<Vec2> sums(numbers.size(), Vec2(0));
    for (std::size_t i = 0; i < shape.indices.size(); i += 3) {
      const Index* corner = &shape.indices[i];
      const float sky =
          shape.vertices[corner[0]].sky + shape.vertices[corner[1]].sky + shape.vertices[corner[2]].sky;
      for (int k = 0; k < 3; ++k) sums[point[corner[k]]] += Vec2(sky, 3);
    }
    for (std::size_t i = 0; i < point.size(); ++i)
      shape.vertices[i].sky = std::min(sums[point[i]].x / std::max(sums[point[i]].y, 1.f), 1.f);
  }
}

}  // namespace

void BakeSky(Shape& shape, const BakeOptions& options) {
  if (shape.vertices.empty()) return;
  constexpr float goldenAngle = 2.399963f;
  HeightMap map(shape.Box(), options.pixels);
  for (Vertex& vertex : shape.vertices) vertex.sky = 0;
  for (int i = 0; i < options.directions; ++i) {
    const float turn = float(i) * goldenAngle, height = (float(i) + 0.5f) / float(options.directions);
    const float flat = std::sqrt(1 - height * height);
    const Vec3 direction(flat * std::cos(turn), height, flat * std::sin(turn));
    map.LookFrom(direction);
    map.Add(shape);
    if (options.around) map.Add(*options.around);
    for (Vertex& vertex : shape.vertices)
      if (const float facing = glm::dot(vertex.normal, direction); facing > 0 && map.Sees(vertex))
        vertex.sky += facing;
  }
  // Divide by the light that the vertex would get from an open sky. A floor gets twice as much as a wall.
  for (Vertex& vertex : shape.vertices)
    vertex.sky /= float(options.directions) * 0.25f * (1 + vertex.normal.y) + 1e-3f;
  SpreadSky(shape, options.smoothing);
  for (Vertex& vertex : shape.vertices) vertex.sky = glm::mix(options.least, 1.f, vertex.sky);
}

}  // namespace Pack::Model
