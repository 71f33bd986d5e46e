#include "pack/model/shape.h"

#include <meshoptimizer.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <glm/mat3x3.hpp>
#include <unordered_map>

namespace Pack::Model {

namespace {

/// The new vertex on each edge that was cut, by EdgeKey().
using EdgeCuts = std::unordered_map<std::uint64_t, Index>;

std::uint64_t EdgeKey(Index a, Index b) { return std::uint64_t(std::min(a, b)) << 32 | std::max(a, b); }

/// Adds the triangles that remain of a triangle after its edges were cut.
void AddCutTriangle(const EdgeCuts& cuts, const std::array<Index, 3>& corners, std::vector<Index>& indices) {
  for (std::size_t edge = 0; edge < 3; ++edge) {
    const Index a = corners[edge], b = corners[(edge + 1) % 3], opposite = corners[(edge + 2) % 3];
    const auto cut = cuts.find(EdgeKey(a, b));
    if (cut == cuts.end()) continue;
    // Divide the triangle from the cut to the opposite corner. Both parts may have more cut edges.
    AddCutTriangle(cuts, {a, cut->second, opposite}, indices);
    AddCutTriangle(cuts, {cut->second, b, opposite}, indices);
    return;
  }
  indices.insert(indices.end(), corners.begin(), corners.end());
}

/// Returns the way from a point to the plane that touches the surface at the vertex.
Vec3 WayToTangentPlane(Vec3 point, const Vertex& vertex) {
  return vertex.normal * glm::dot(vertex.at - point, vertex.normal);
}

/// Returns a vertex on the edge from a to b, at this fraction of the way. Moves it out a little, so that the
/// surface stays round.
Vertex VertexBetween(const Vertex& a, const Vertex& b, float fraction) {
  const Vec3 onEdge = glm::mix(a.at, b.at, fraction);
  // A round surface bulges out from the edge, but not as far as the planes that touch it at a and b.
  constexpr float roundness = 0.75f;  // 0 leaves the vertex on the edge, 1 moves it to the planes
  const Vec3 wayToPlanes = glm::mix(WayToTangentPlane(onEdge, a), WayToTangentPlane(onEdge, b), fraction);
  Vertex between = a;
  between.at = onEdge + roundness * wayToPlanes;
  between.normal = NormalisedOr(glm::mix(a.normal, b.normal, fraction), a.normal);
  between.outlineDirection =
      NormalisedOr(glm::mix(a.outlineDirection, b.outlineDirection, fraction), a.outlineDirection);
  return between;
}

/// Returns a random offset from -1 to 1 on each axis, the same for equal points.
Vec3 RandomOffset(Vec3 point) {
  std::uint64_t bits = PointKey(point) * 0x9e3779b97f4a7c15;
  bits = (bits ^ bits >> 31) * 0xbf58476d1ce4e5b9;
  return Vec3(bits >> 52 & 1023, bits >> 40 & 1023, bits >> 28 & 1023) / 511.5f - 1.f;
}

/// Where a ray hits a triangle with the corners a, b and c.
struct TriangleHit {
  float weightB, weightC;  // how near the hit is to these corners: 1 at the corner, 0 on the opposite side
  float distance;          // from the start of the ray
};

/// Returns where the ray hits the front of the triangle, or nullopt if it misses. This is Möller and
/// Trumbore's method.
std::optional<TriangleHit> HitTriangle(Vec3 from, Vec3 direction, Vec3 a, Vec3 b, Vec3 c) {
  constexpr float minWeight = -1e-3f, maxWeight = 1.001f;  // closes the gaps between triangles
  const Vec3 ab = b - a, ac = c - a, fromA = from - a;
  const Vec3 acNormal = glm::cross(direction, ac);   // at right angles to the ray and to this side
  const float visibleArea = glm::dot(ab, acNormal);  // twice the area that the ray sees
  if (visibleArea < 1e-12f) return std::nullopt;     // seen from behind or from the side
  const float weightB = glm::dot(fromA, acNormal) / visibleArea;
  if (weightB < minWeight || weightB > maxWeight) return std::nullopt;
  const Vec3 abNormal = glm::cross(fromA, ab);
  const float weightC = glm::dot(direction, abNormal) / visibleArea;
  if (weightC < minWeight || weightB + weightC > maxWeight) return std::nullopt;
  const float distance = glm::dot(ac, abNormal) / visibleArea;
  if (distance < 0) return std::nullopt;  // behind the start of the ray
  return TriangleHit{weightB, weightC, distance};
}

}  // namespace

std::uint64_t PointKey(Vec3 point) {
  const glm::ivec3 steps = glm::ivec3(glm::round(point * 4000.f)) & 0x1fffff;
  return std::uint64_t(steps.x) | std::uint64_t(steps.y) << 21 | std::uint64_t(steps.z) << 42;
}

Vec3 NormalisedOr(Vec3 direction, Vec3 otherwise) {
  const float length = glm::length(direction);
  return length > 1e-9f ? direction / length : otherwise;
}

Bounds Shape::Box() const {
  Bounds box;
  for (const Vertex& vertex : vertices) box.Add(vertex.at);
  return box;
}

void Shape::Add(const Shape& other, const Mat4& transform) {
  const auto firstIndex = Index(vertices.size());
  // With this matrix, normals stay at right angles to the surface, even if `transform` stretches it.
  const glm::mat3 normalMatrix = glm::transpose(glm::inverse(glm::mat3(transform)));
  for (Vertex vertex : other.vertices) {
    vertex.at = Vec3(transform * Vec4(vertex.at, 1));
    vertex.normal = NormalisedOr(normalMatrix * vertex.normal, vertex.normal);
    vertex.outlineDirection = NormalisedOr(normalMatrix * vertex.outlineDirection, vertex.outlineDirection);
    vertices.push_back(vertex);
  }
  // A mirrored triangle needs its corners in the opposite order to stay counter-clockwise.
  const bool mirrors = glm::determinant(glm::mat3(transform)) < 0;
  const std::size_t second = mirrors ? 2 : 1, third = mirrors ? 1 : 2;
  for (std::size_t i = 0; i < other.indices.size(); i += 3)
    for (const std::size_t corner : {std::size_t(0), second, third})
      indices.push_back(firstIndex + other.indices[i + corner]);
}

void Shape::TurnTrianglesOutward() {
  const std::vector<Index> oldIndices = std::exchange(indices, {});
  for (std::size_t i = 0; i < oldIndices.size(); i += 3) {
    const Index first = oldIndices[i], second = oldIndices[i + 1], third = oldIndices[i + 2];
    const Vertex &a = vertices[first], &b = vertices[second], &c = vertices[third];
    const Vec3 faceNormal = glm::cross(b.at - a.at, c.at - a.at);  // as long as twice the triangle's area
    if (!(glm::dot(faceNormal, faceNormal) >= 1e-14f)) continue;   // also if it isn't a number
    if (glm::dot(faceNormal, a.normal + b.normal + c.normal) < 0)
      indices.insert(indices.end(), {first, third, second});
    else
      indices.insert(indices.end(), {first, second, third});
  }
}

/// Gives all vertices at the same point the same direction, so that the outline has no gaps at sharp edges.
void Shape::SetOutlineDirections() {
  std::unordered_map<std::uint64_t, Vec3> normalSums;
  for (const Vertex& vertex : vertices)
    normalSums.try_emplace(PointKey(vertex.at), 0).first->second += vertex.normal;
  for (Vertex& vertex : vertices)
    vertex.outlineDirection = NormalisedOr(normalSums[PointKey(vertex.at)], vertex.normal);
}

/// Gives each triangle vertices of its own, as they can only have its normal if no other triangle uses them.
void Shape::Facet(float jitter) {
  Shape flat;
  for (std::size_t i = 0; i < indices.size(); i += 3) {
    Vertex corners[] = {vertices[indices[i]], vertices[indices[i + 1]], vertices[indices[i + 2]]};
    // Corners at the same point get the same offset, so no gaps open between the triangles.
    for (Vertex& corner : corners) corner.at += RandomOffset(corner.at) * jitter;
    const Vec3 normal =
        NormalisedOr(glm::cross(corners[1].at - corners[0].at, corners[2].at - corners[0].at), {0, 1, 0});
    for (Vertex& corner : corners) {
      corner.normal = normal;
      flat.indices.push_back(Index(flat.vertices.size()));
      flat.vertices.push_back(corner);
    }
  }
  *this = std::move(flat);
  TurnTrianglesOutward();  // also drops triangles that have become too small
  SetOutlineDirections();
}

/// Cuts edges in two, and their triangles with them. For each edge, `cutAt` returns where to cut: a fraction
/// of the way from the first vertex to the second, or 0 to leave the edge whole.
void Shape::SplitEdges(const std::function<float(Index, Index)>& cutAt) {
  EdgeCuts cuts;
  for (std::size_t i = 0; i < indices.size(); ++i) {
    const std::size_t nextCorner = i % 3 < 2 ? i + 1 : i - 2;
    const auto [first, second] = std::minmax({indices[i], indices[nextCorner]});
    const float fraction = cutAt(first, second);
    if (fraction <= 0) continue;
    const bool isNew = cuts.try_emplace(EdgeKey(first, second), Index(vertices.size())).second;
    if (!isNew) continue;  // the triangle on the other side has already cut this edge
    vertices.push_back(VertexBetween(vertices[first], vertices[second], fraction));
  }
  if (cuts.empty()) return;
  const std::vector<Index> oldIndices = std::exchange(indices, {});
  for (std::size_t i = 0; i < oldIndices.size(); i += 3)
    AddCutTriangle(cuts, {oldIndices[i], oldIndices[i + 1], oldIndices[i + 2]}, indices);
}

/// Cuts the triangles along the border of the painted area, so that each has a single colour.
void Shape::Paint(const std::function<float(Vec3)>& distanceToArea, int tone, float detail) {
  std::vector<float> distances;  // by vertex: to the border of the painted area, negative inside it
  const auto measureNewVertices = [&] {
    while (distances.size() < vertices.size())
      distances.push_back(distanceToArea(vertices[distances.size()].at));
  };
  const auto crossesBorder = [&](Index a, Index b) { return (distances[a] < 0) != (distances[b] < 0); };

  // First make the triangles near the border smaller. Then cut them along the border.
  constexpr int halvings = 4;
  for (int i = 0; i < halvings; ++i) {
    measureNewVertices();
    SplitEdges([&](Index a, Index b) {
      const float length = glm::distance(vertices[a].at, vertices[b].at);
      const bool isNear = std::min(std::abs(distances[a]), std::abs(distances[b])) < length * 0.3f;
      return length > detail && (crossesBorder(a, b) || isNear) ? 0.5f : 0.f;
    });
  }
  measureNewVertices();
  SplitEdges([&](Index a, Index b) {
    return crossesBorder(a, b) ? distances[a] / (distances[a] - distances[b]) : 0.f;
  });

  // The last cut has added the vertices on the border, which have no distance. Triangles outside also use
  // them, so the triangles inside get copies with the new tone.
  const auto isOnBorder = [&](Index vertex) { return vertex >= distances.size(); };
  const auto isInside = [&](Index vertex) { return !isOnBorder(vertex) && distances[vertex] < 0; };
  std::unordered_map<Index, Index> paintedCopies;
  for (std::size_t i = 0; i < indices.size(); ++i) {
    const Index* corners = &indices[i / 3 * 3];
    if (!isOnBorder(indices[i]) || std::none_of(corners, corners + 3, isInside)) continue;
    const auto [copy, isNew] = paintedCopies.try_emplace(indices[i], Index(vertices.size()));
    if (isNew) {
      Vertex painted = vertices[indices[i]];
      painted.tone = tone;
      vertices.push_back(painted);
    }
    indices[i] = copy->second;
  }
  for (Index i = 0; i < distances.size(); ++i)
    if (isInside(i)) vertices[i].tone = tone;
}

std::optional<Vertex> Shape::Raycast(Vec3 from, Vec3 direction) const {
  std::optional<Vertex> nearest;
  float nearestDistance = 1e9f;
  for (std::size_t i = 0; i < indices.size(); i += 3) {
    const Vertex &a = vertices[indices[i]], &b = vertices[indices[i + 1]], &c = vertices[indices[i + 2]];
    const std::optional<TriangleHit> hit = HitTriangle(from, direction, a.at, b.at, c.at);
    if (!hit || hit->distance > nearestDistance) continue;
    nearestDistance = hit->distance;
    nearest = a;
    nearest->at = from + direction * hit->distance;
    const float weightA = 1 - hit->weightB - hit->weightC;
    nearest->normal =
        NormalisedOr(a.normal * weightA + b.normal * hit->weightB + c.normal * hit->weightC, a.normal);
  }
  return nearest;
}

Shape Shape::TrianglesWhere(
    const std::function<bool(const Vertex&, const Vertex&, const Vertex&)>& keep) const {
  constexpr Index unused = ~0u;
  Shape part;
  std::vector<Index> newIndices(vertices.size(), unused);
  for (std::size_t i = 0; i < indices.size(); i += 3) {
    if (!keep(vertices[indices[i]], vertices[indices[i + 1]], vertices[indices[i + 2]])) continue;
    for (const Index corner : {indices[i], indices[i + 1], indices[i + 2]}) {
      if (newIndices[corner] == unused) {
        newIndices[corner] = Index(part.vertices.size());
        part.vertices.push_back(vertices[corner]);
      }
      part.indices.push_back(newIndices[corner]);
    }
  }
  return part;
}

void Simplify(Shape& shape, float maxError, std::size_t targetCount) {
  if (shape.indices.empty() || maxError <= 0) return;
  const float* points = &shape.vertices[0].at.x;
  // meshopt wants the error as a fraction of the shape's size.
  const float size = meshopt_simplifyScale(points, shape.vertices.size(), sizeof(Vertex));
  std::vector<Index> fewer(shape.indices.size());
  // meshopt aborts if it is asked for more triangles than there are.
  const std::size_t targetIndices = std::min(targetCount * 3, shape.indices.size());
  // This keeps the borders between tones in place, as the triangles on both sides share no vertices.
  const std::size_t count =
      meshopt_simplify(fewer.data(), shape.indices.data(), shape.indices.size(), points,
                       shape.vertices.size(), sizeof(Vertex), targetIndices, maxError / size,
                       /*options=*/0, /*result_error=*/nullptr);
  fewer.resize(count);
  shape.indices = std::move(fewer);
  shape = shape.TrianglesWhere([](auto&, auto&, auto&) { return true; });  // drops unused vertices
}

}  // namespace Pack::Model
