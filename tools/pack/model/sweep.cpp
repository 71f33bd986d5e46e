#include "pack/model/sweep.h"

#include <cmath>

namespace Pack::Model {

Shape Sweep(const std::vector<Ring>& rings, const std::vector<Vec2>& section) {
  Shape shape;
  const std::size_t sides = section.size();
  float area = 0;  // positive if the section's corners are in anticlockwise order
  for (std::size_t j = 0; j < sides; ++j)
    area += section[j].x * section[(j + 1) % sides].y - section[j].y * section[(j + 1) % sides].x;
  for (std::size_t i = 0; i < rings.size(); ++i) {
    const Ring &ring = rings[i], &before = rings[i ? i - 1 : 0],
               &after = rings[std::min(i + 1, rings.size() - 1)];
    const Vec3 ahead = glm::cross(ring.y, ring.x);
    const auto step = [&](const Ring& a, const Ring& b) {  // normalised change of size and position
      const Vec2 way(b.size - a.size, glm::dot(b.at - a.at, ahead));
      return glm::length(way) > 1e-6f ? glm::normalize(way) : Vec2(0);
    };
    const Vec2 along = step(before, ring) + step(ring, after);
    for (std::size_t j = 0; j < sides; ++j) {
      const Vec2 edge = section[(j + 1) % sides] - section[(j + sides - 1) % sides];
      const Vec2 out = Vec2(Unit({edge.y, -edge.x, 0}, {1, 0, 0})) * (area < 0 ? -1.f : 1.f);
      Vertex vertex;
      vertex.at = ring.at + (ring.x * section[j].x + ring.y * section[j].y) * ring.size;
      vertex.normal = Unit(
          (ring.x * out.x + ring.y * out.y) * along.y - ahead * along.x * std::abs(glm::dot(out, section[j])),
          ahead);
      shape.vertices.push_back(vertex);
      if (i + 1 == rings.size()) continue;
      const auto a = Index(i * sides + j), b = Index(i * sides + (j + 1) % sides);
      const Index c = a + Index(sides), d = b + Index(sides);
      shape.indices.insert(shape.indices.end(), {a, c, d, a, d, b});
    }
  }
  return shape;
}

std::vector<Vec2> Section(int sides, float square, Vec2 radius) {
  std::vector<Vec2> section;
  for (int i = 0; i < sides; ++i) {
    const float angle = glm::radians(360 * (float(i) + 0.5f) / float(sides));
    const Vec2 round(std::cos(angle), std::sin(angle));
    section.push_back(glm::sign(round) * glm::pow(glm::abs(round), Vec2(2 / square)) * radius);
  }
  return section;
}

std::vector<Ring> RingsAlong(std::vector<Vec3> path, const std::vector<float>& radii) {
  path.erase(std::unique(path.begin(), path.end()), path.end());
  if (path.size() < 2) return {};
  std::vector<Ring> rings;
  const std::size_t last = path.size() - 1;
  const Vec3 whole = Unit(path[last] - path[0], Unit(path[1] - path[0], {0, 1, 0}));
  Vec3 x = std::abs(whole.y) > 0.9f ? Vec3(1, 0, 0) : Vec3(0, 1, 0);
  for (std::size_t i = 0; i <= last; ++i) {
    const Vec3 ahead = Unit(path[std::min(i + 1, last)] - path[i ? i - 1 : 0], whole);
    x = Unit(x - ahead * glm::dot(x, ahead), glm::cross(ahead, Vec3(0.6f, 0, 0.8f)));
    const float spot = float(i) / float(last) * float(radii.size() - 1);
    const auto from = std::size_t(spot), to = std::min(from + 1, radii.size() - 1);
    const float radius = glm::mix(radii[from], radii[to], spot - float(from));
    const auto add = [&](float cap) {
      rings.push_back(
          {path[i] + ahead * radius * cap, x, glm::cross(x, ahead), radius * std::sqrt(1 - cap * cap)});
    };
    const bool roundCap = radius > 0.06f;  // a thin end looks pointed anyway
    if (i == 0) add(-1);
    if (i == 0 && roundCap) add(-0.7f);
    add(0);
    if (i == last && roundCap) add(0.7f);
    if (i == last) add(1);
  }
  return rings;
}

}  // namespace Pack::Model
