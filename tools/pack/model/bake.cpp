#include "pack/model/bake.h"

#include <algorithm>
#include <cmath>
#include <glm/mat3x3.hpp>
#include <unordered_map>

namespace Pack::Model {

namespace {

/// A depth map of shapes, seen from one point of the sky. For each pixel, it has the height of the surface
/// that is nearest to this point.
class HeightMap {
 public:
  HeightMap(const Bounds& box, int size)
      : size(size), scale(float(size) / (glm::length(box.Size()) + 0.01f)), centre(box.Centre()) {}

  /// Clears the map, and turns it towards another point of the sky.
  void LookFrom(Vec3 direction) {
    const Vec3 right = glm::normalize(glm::cross(direction, Vec3(0.1f, 0.2f, 1)));
    toMap = glm::transpose(glm::mat3(right, glm::cross(right, direction), direction)) * scale;
    heights.assign(std::size_t(size) * size, -1e9f);
  }

  void Add(const Shape& shape) {
    pointsOnMap.clear();
    for (const Vertex& vertex : shape.vertices) pointsOnMap.push_back(ToMap(vertex.at));
    for (std::size_t i = 0; i < shape.indices.size(); i += 3)
      AddTriangle(pointsOnMap[shape.indices[i]], pointsOnMap[shape.indices[i + 1]],
                  pointsOnMap[shape.indices[i + 2]]);
  }

  /// Whether nothing is between the vertex and the point of the sky.
  bool SeesSky(const Vertex& vertex) const {
    // Test a point slightly above the vertex, as the vertex's own surface may hide it.
    const Vec3 pointOnMap = ToMap(vertex.at + vertex.normal * (2 / scale));
    const int x = std::clamp(int(pointOnMap.x), 0, size - 1), y = std::clamp(int(pointOnMap.y), 0, size - 1);
    return heights[std::size_t(y * size + x)] < pointOnMap.z + 2;
  }

 private:
  Vec3 ToMap(Vec3 point) const { return toMap * (point - centre) + Vec3(size / 2, size / 2, 0); }

  void AddTriangle(Vec3 a, Vec3 b, Vec3 c) {
    const Vec3 ab = b - a, ac = c - a;
    const float area = ab.x * ac.y - ab.y * ac.x;
    if (std::abs(area) < 1e-6f) return;
    const Vec3 least = glm::min(a, glm::min(b, c)), greatest = glm::max(a, glm::max(b, c));
    const int left = std::max(0, int(least.x + 0.5f)), right = std::min(size, int(greatest.x + 0.5f));
    const int bottom = std::max(0, int(least.y + 0.5f)), top = std::min(size, int(greatest.y + 0.5f));
    const float perArea = 1 / area;
    for (int y = bottom; y < top; ++y) {
      const float fromAY = float(y) + 0.5f - a.y;
      float* const row = &heights[std::size_t(y * size)];
      for (int x = left; x < right; ++x) {  // without branches, so that it is vectorised
        const float fromAX = float(x) + 0.5f - a.x;
        // The pixel's weights of the corners b and c. Outside the triangle, one is negative or the sum
        // above 1.
        const float weightB = (fromAX * ac.y - fromAY * ac.x) * perArea;
        const float weightC = (ab.x * fromAY - ab.y * fromAX) * perArea;
        const bool isInside = (weightB >= 0) & (weightC >= 0) & (weightB + weightC <= 1);
        const float height = a.z + ab.z * weightB + ac.z * weightC;
        row[x] = std::max(row[x], isInside ? height : row[x]);
      }
    }
  }

  int size;
  float scale;
  Vec3 centre;
  glm::mat3 toMap{1};
  std::vector<float> heights;
  std::vector<Vec3> pointsOnMap;
};

/// Numbers the points at which the shape has vertices. Returns for each vertex the number of its point. The
/// two sides of a sharp edge count as different points.
std::vector<std::size_t> NumberPoints(const Shape& shape) {
  std::unordered_map<std::uint64_t, std::size_t> points;
  std::vector<std::size_t> pointOfVertex;
  for (const Vertex& vertex : shape.vertices) {
    // Shift the vertex far in the rough direction of its normal, to tell the sides of an edge apart.
    const std::uint64_t key = PointKey(vertex.at + glm::round(vertex.normal * 4.f) * 30.f);
    const auto [point, isNew] = points.try_emplace(key, points.size());
    pointOfVertex.push_back(point->second);
  }
  return pointOfVertex;
}

/// Smooths the baked shading: replaces `visibleSky` of each vertex by the mean of the triangles around it.
void SmoothVisibleSky(Shape& shape, int rounds) {
  // Several vertices can be at the same point, for example where two colours meet. They get the same shading.
  const std::vector<std::size_t> pointOfVertex = NumberPoints(shape);
  for (int round = 0; round < rounds; ++round) {
    std::vector<float> sums(shape.vertices.size()), counts(shape.vertices.size());  // by point
    for (std::size_t i = 0; i < shape.indices.size(); i += 3) {
      const Index* corners = &shape.indices[i];
      const float sumOfTriangle = shape.vertices[corners[0]].visibleSky +
                                  shape.vertices[corners[1]].visibleSky +
                                  shape.vertices[corners[2]].visibleSky;
      for (int corner = 0; corner < 3; ++corner) {
        const std::size_t point = pointOfVertex[corners[corner]];
        sums[point] += sumOfTriangle;
        counts[point] += 3;
      }
    }
    for (std::size_t i = 0; i < shape.vertices.size(); ++i) {
      const std::size_t point = pointOfVertex[i];
      shape.vertices[i].visibleSky = std::min(sums[point] / std::max(counts[point], 1.f), 1.f);
    }
  }
}

/// Returns a direction to the sky. All `count` directions together are spread evenly over the sky.
Vec3 DirectionToSky(int i, int count) {
  constexpr float goldenAngle = 2.399963f;
  const float angle = float(i) * goldenAngle, height = (float(i) + 0.5f) / float(count);
  const float horizontal = std::sqrt(1 - height * height);
  return {horizontal * std::cos(angle), height, horizontal * std::sin(angle)};
}

/// Returns the light that a surface gets under an open sky, as a mean of all directions: 0.5 for a floor,
/// 0.25 for a wall and 0 for a ceiling.
float LightOfOpenSky(Vec3 normal) { return 0.25f * (1 + normal.y); }

}  // namespace

/// Looks at the shape from many points of the sky, and adds up the light that each vertex gets from there.
void BakeAmbientOcclusion(Shape& shape, const BakeOptions& options) {
  if (shape.vertices.empty()) return;
  HeightMap map(shape.Box(), options.pixels);
  for (Vertex& vertex : shape.vertices) vertex.visibleSky = 0;
  for (int i = 0; i < options.directions; ++i) {
    const Vec3 direction = DirectionToSky(i, options.directions);
    map.LookFrom(direction);
    map.Add(shape);
    if (options.occluder) map.Add(*options.occluder);  // only hides the sky, and gets no light itself
    for (Vertex& vertex : shape.vertices)
      if (const float facing = glm::dot(vertex.normal, direction); facing > 0 && map.SeesSky(vertex))
        vertex.visibleSky += facing;
  }
  for (Vertex& vertex : shape.vertices) {
    const float lightOfOpenSky = float(options.directions) * LightOfOpenSky(vertex.normal);
    vertex.visibleSky /= lightOfOpenSky + 1e-3f;  // avoids a division by 0 for ceilings
  }
  SmoothVisibleSky(shape, options.smoothingRounds);
  for (Vertex& vertex : shape.vertices) vertex.visibleSky = glm::mix(options.darkest, 1.f, vertex.visibleSky);
}

}  // namespace Pack::Model
