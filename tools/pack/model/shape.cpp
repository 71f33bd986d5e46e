#include "pack/model/shape.h"

#include <meshoptimizer.h>

#include <algorithm>
#include <cmath>
#include <glm/mat3x3.hpp>
#include <unordered_map>

namespace Pack::Model {

namespace {

using EdgeCuts = std::unordered_map<std::uint64_t, Index>;

std::uint64_t EdgeKey(Index a, Index b) { return std::uint64_t(std::min(a, b)) << 32 | std::max(a, b); }

void AddCut(const EdgeCuts& cuts, Index a, Index b, Index c, std::vector<Index>& indices) {
  for (int turn = 0; turn < 3; ++turn) {
    if (const auto cut = cuts.find(EdgeKey(a, b)); cut != cuts.end()) {
      AddCut(cuts, a, cut->second, c, indices);
      return AddCut(cuts, cut->second, b, c, indices);
    }
    std::swap(a, b);
    std::swap(b, c);
  }
  indices.insert(indices.end(), {a, b, c});
}

/// Returns a random offset from -1 to 1 on each axis, the same for equal points.
Vec3 Scramble(Vec3 point) {
  std::uint64_t bits = PointKey(point) * 0x9e3779b97f4a7c15;
  bits = (bits ^ bits >> 31) * 0xbf58476d1ce4e5b9;
  return Vec3(bits >> 52 & 1023, bits >> 40 & 1023, bits >> 28 & 1023) / 511.5f - 1.f;
}

}  // namespace

std::uint64_t PointKey(Vec3 point) {
  const glm::ivec3 steps = glm::ivec3(glm::round(point * 4000.f)) & 0x1fffff;
  return std::uint64_t(steps.x) | std::uint64_t(steps.y) << 21 | std::uint64_t(steps.z) << 42;
}

Vec3 Unit(Vec3 direction, Vec3 otherwise) {
  const float length = glm::length(direction);
  return length > 1e-9f ? direction / length : otherwise;
}

Bounds Shape::Box() const {
  Bounds box;
  for (const Vertex& vertex : vertices) box.Add(vertex.at);
  return box;
}

void Shape::Add(const Shape& other, const Mat4& place) {
  const auto first = Index(vertices.size());
  const glm::mat3 normals = glm::transpose(glm::inverse(glm::mat3(place)));
  for (Vertex vertex : other.vertices) {
    vertex.at = Vec3(place * Vec4(vertex.at, 1));
    vertex.normal = Unit(normals * vertex.normal, vertex.normal);
    vertex.hull = Unit(normals * vertex.hull, vertex.hull);
    vertices.push_back(vertex);
  }
  const std::size_t mirrored = glm::determinant(glm::mat3(place)) < 0;
  for (std::size_t i = 0; i < other.indices.size(); i += 3)
    for (const std::size_t k : {std::size_t(0), 1 + mirrored, 2 - mirrored})
      indices.push_back(first + other.indices[i + k]);
}

void Shape::Finish() {
  const std::vector<Index> old = std::exchange(indices, {});
  for (std::size_t i = 0; i < old.size(); i += 3) {
    const Vertex &a = vertices[old[i]], &b = vertices[old[i + 1]], &c = vertices[old[i + 2]];
    const Vec3 across = glm::cross(b.at - a.at, c.at - a.at);
    if (!(glm::dot(across, across) >= 1e-14f)) continue;
    const bool inward = glm::dot(across, a.normal + b.normal + c.normal) < 0;
    indices.insert(indices.end(), {old[i], old[i + (inward ? 2 : 1)], old[i + (inward ? 1 : 2)]});
  }
  std::unordered_map<std::uint64_t, Vec3> sums;
  for (const Vertex& vertex : vertices)
    sums.try_emplace(PointKey(vertex.at), 0).first->second += vertex.normal;
  for (Vertex& vertex : vertices) vertex.hull = Unit(sums[PointKey(vertex.at)], vertex.normal);
}

void Shape::Facet(float jitter) {
  Shape flat;
  for (std::size_t i = 0; i < indices.size(); i += 3) {
    Vertex corners[] = {vertices[indices[i]], vertices[indices[i + 1]], vertices[indices[i + 2]]};
    for (Vertex& corner : corners) corner.at += Scramble(corner.at) * jitter;
    const Vec3 normal =
        Unit(glm::cross(corners[1].at - corners[0].at, corners[2].at - corners[0].at), {0, 1, 0});
    for (Vertex& corner : corners) {
      corner.normal = normal;
      flat.indices.push_back(Index(flat.vertices.size()));
      flat.vertices.push_back(corner);
    }
  }
  *this = std::move(flat);
  Finish();
}

/// Cuts edges in two. For each edge, `place` returns where to cut: a fraction of the way from the first
/// vertex to the second, or 0 to leave the edge whole.
void Shape::Split(const std::function<float(Index, Index)>& place) {
  EdgeCuts cuts;
  for (std::size_t i = 0; i < indices.size(); ++i) {
    const auto [first, second] = std::minmax({indices[i], indices[i % 3 < 2 ? i + 1 : i - 2]});
    const float part = place(first, second);
    if (part <= 0 || !cuts.try_emplace(EdgeKey(first, second), Index(vertices.size())).second) continue;
    const Vertex a = vertices[first], b = vertices[second];
    Vertex cut = a;
    cut.at = glm::mix(a.at, b.at, part);
    // Move the new vertex onto the curved surface that both normals suggest.
    cut.at -= 0.75f * glm::mix(a.normal * glm::dot(cut.at - a.at, a.normal),
                               b.normal * glm::dot(cut.at - b.at, b.normal), part);
    cut.normal = Unit(glm::mix(a.normal, b.normal, part), a.normal);
    cut.hull = Unit(glm::mix(a.hull, b.hull, part), a.hull);
    vertices.push_back(cut);
  }
  if (cuts.empty()) return;
  const std::vector<Index> old = std::exchange(indices, {});
  for (std::size_t i = 0; i < old.size(); i += 3) AddCut(cuts, old[i], old[i + 1], old[i + 2], indices);
}

void Shape::Paint(const std::function<float(Vec3)>& field, int tone, float detail) {
  constexpr int halvings = 4;
  std::vector<float> values;
  for (int round = 0; round <= halvings; ++round) {
    while (values.size() < vertices.size()) values.push_back(field(vertices[values.size()].at));
    Split([&](Index a, Index b) {
      const bool across = (values[a] < 0) != (values[b] < 0);
      if (round == halvings) return across ? values[a] / (values[a] - values[b]) : 0.f;
      const float length = glm::distance(vertices[a].at, vertices[b].at);
      const bool near = std::min(std::abs(values[a]), std::abs(values[b])) < length * 0.3f;
      return length > detail && (across || near) ? 0.5f : 0.f;
    });
  }
  // Vertices with an index of values.size() or more lie on the border of the painted area. Triangles outside
  // also use them, so the triangles inside get copies with the new tone.
  const auto inside = [&](Index vertex) { return vertex < values.size() && values[vertex] < 0; };
  std::unordered_map<Index, Index> inner;
  for (std::size_t i = 0; i < indices.size(); ++i) {
    const Index* corner = &indices[i / 3 * 3];
    if (indices[i] < values.size() || std::none_of(corner, corner + 3, inside)) continue;
    const auto [twin, isNew] = inner.try_emplace(indices[i], Index(vertices.size()));
    if (isNew) vertices.emplace_back(Vertex(vertices[indices[i]])).tone = tone;
    indices[i] = twin->second;
  }
  for (Index i = 0; i < values.size(); ++i)
    if (inside(i)) vertices[i].tone = tone;
}

std::optional<Vertex> Shape::Hit(Vec3 from, Vec3 direction) const {
  std::optional<Vertex> hit;
  float nearest = 1e9f;
  for (std::size_t i = 0; i < indices.size(); i += 3) {
    const Vertex &a = vertices[indices[i]], &b = vertices[indices[i + 1]], &c = vertices[indices[i + 2]];
    const Vec3 ab = b.at - a.at, ac = c.at - a.at, p = glm::cross(direction, ac), s = from - a.at;
    const float area = glm::dot(ab, p);
    if (area < 1e-12f) continue;  // seen from behind
    const float u = glm::dot(s, p) / area;
    if (u < -1e-3f || u > 1.001f) continue;
    const Vec3 q = glm::cross(s, ab);
    const float v = glm::dot(direction, q) / area, distance = glm::dot(ac, q) / area;
    if (v < -1e-3f || u + v > 1.001f || distance < 0 || distance > nearest) continue;
    nearest = distance;
    hit = a;
    hit->at = from + direction * distance;
    hit->normal = Unit(a.normal * (1 - u - v) + b.normal * u + c.normal * v, a.normal);
  }
  return hit;
}

Shape Shape::Part(const std::function<bool(const Vertex&, const Vertex&, const Vertex&)>& keep) const {
  constexpr Index unused = ~0u;
  Shape part;
  std::vector<Index> numbers(vertices.size(), unused);
  for (std::size_t i = 0; i < indices.size(); i += 3) {
    if (!keep(vertices[indices[i]], vertices[indices[i + 1]], vertices[indices[i + 2]])) continue;
    for (const Index corner : {indices[i], indices[i + 1], indices[i + 2]}) {
      if (numbers[corner] == unused) {
        numbers[corner] = Index(part.vertices.size());
        part.vertices.push_back(vertices[corner]);
      }
      part.indices.push_back(numbers[corner]);
    }
  }
  return part;
}

void Simplify(Shape& shape, float error, std::size_t enough) {
  if (shape.indices.empty() || error <= 0) return;
  const float* points = &shape.vertices[0].at.x;
  const float size = meshopt_simplifyScale(points, shape.vertices.size(), sizeof(Vertex));
  std::vector<Index> fewer(shape.indices.size());
  fewer.resize(meshopt_simplify(fewer.data(), shape.indices.data(), shape.indices.size(), points,
                                shape.vertices.size(), sizeof(Vertex), enough * 3, error / size, 0, nullptr));
  shape.indices = std::move(fewer);
  shape = shape.Part([](auto&, auto&, auto&) { return true; });
}

}  // namespace Pack::Model
