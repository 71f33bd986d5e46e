// The triangles of a model while it is being built. x points right, y up and z towards the player. Triangles
// are counter-clockwise.
#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "pack/model/line.h"

namespace Pack::Model {

using Index = std::uint32_t;

struct Vertex {
  Vec3 at{0}, normal{0, 1, 0};
  Vec3 outlineDirection{0};  // from here to the outline; vertices at the same point share it
  float visibleSky = 1;      // fraction of the sky that is visible from this point, for ambient light
  float share = 1;           // weight of the first bone
  int tone = 0;              // index in the kit's palette
  int bones[2] = {0, 0};
};

struct Bounds {
  Vec3 least{1e9f}, greatest{-1e9f};

  void Add(Vec3 point) { least = glm::min(least, point), greatest = glm::max(greatest, point); }
  bool Empty() const { return least.x > greatest.x; }
  Vec3 Centre() const { return (least + greatest) / 2.f; }
  Vec3 Size() const { return greatest - least; }
};

struct Shape {
  std::vector<Vertex> vertices;
  std::vector<Index> indices;

  std::size_t TriangleCount() const { return indices.size() / 3; }
  Bounds Box() const;
  /// Adds a transformed copy of the other shape.
  void Add(const Shape& other, const Mat4& transform = Mat4(1));
  /// Turns each triangle to the side to which its vertices' normals point. Drops triangles without an area.
  void TurnTrianglesOutward();
  /// Sets Vertex::outlineDirection from the normals.
  void SetOutlineDirections();
  /// Gives each triangle a single normal, for rock and crystal. `jitter` moves the corners first.
  void Facet(float jitter);
  /// Gives the surface the colour `tone` where `distanceToArea` is negative. `distanceToArea` returns the
  /// approximate distance to the border. There, sides of triangles that are longer than `detail` are divided,
  /// so a smaller `detail` makes the border smoother.
  void Paint(const std::function<float(Vec3)>& distanceToArea, int tone, float detail);
  /// Returns the first point at which a ray hits the front of a triangle.
  std::optional<Vertex> Raycast(Vec3 from, Vec3 direction) const;
  /// Returns the triangles for whose corners `keep` returns true, with the vertices that they use.
  Shape TrianglesWhere(const std::function<bool(const Vertex&, const Vertex&, const Vertex&)>& keep) const;

 private:
  void SplitEdges(const std::function<float(Index, Index)>& cutAt);
};

/// Removes triangles until only `targetCount` are left, but moves no point further than `maxError`. Borders
/// between tones stay.
void Simplify(Shape& shape, float maxError, std::size_t targetCount = 0);

/// Equal for points that differ only by rounding.
std::uint64_t PointKey(Vec3 point);
/// Returns the direction with length 1, or `otherwise` if its length is 0.
Vec3 NormalisedOr(Vec3 direction, Vec3 otherwise);

}  // namespace Pack::Model
