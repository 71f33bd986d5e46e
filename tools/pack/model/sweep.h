// Shapes made by moving a flat section through space: walls, roofs, trunks, boards.
#pragma once
#include "pack/model/shape.h"

namespace Pack::Model {

/// Where Sweep() puts a copy of the cross-section: its centre, the directions of its axes, and its scale.
struct Ring {
  Vec3 at, xAxis, yAxis;
  float size;
};

/// Puts a copy of the cross-section at each ring, and connects the copies to form a surface. Two rings at the
/// same place make a sharp edge.
Shape Sweep(const std::vector<Ring>& rings, const std::vector<Vec2>& section);

/// Adds the triangles between two rings of vertices in the shape: the ring with this index, and the next one.
/// Each ring has `sides` vertices.
void ConnectToNextRing(std::size_t ring, std::size_t sides, Shape& shape);

/// Returns a superellipse with the exponent `square`: 2 makes an oval, 8 a box with round corners.
std::vector<Vec2> Superellipse(int sides, float square, Vec2 radius);
inline std::vector<Vec2> Oval(int sides, Vec2 radius) { return Superellipse(sides, /*square=*/2, radius); }

/// Returns rings along a path, with round caps at both ends. The `radii` are spread evenly over the points of
/// the path.
std::vector<Ring> RingsAlong(std::vector<Vec3> path, const std::vector<float>& radii);

/// Returns points on a smooth curve through the given points, with `steps` points for each of them. A point
/// that is given twice becomes a corner.
template <class Point>
std::vector<Point> SmoothCurve(const std::vector<Point>& points, int steps, bool closed) {
  std::vector<Point> curve;
  const int count = int(points.size());
  const auto at = [&](int i) {
    return points[std::size_t(closed ? (i + count) % count : std::clamp(i, 0, count - 1))];
  };
  for (int i = 0; i < (closed ? count : count - 1); ++i) {
    // A Catmull-Rom spline from b to c.
    const Point a = at(i - 1), b = at(i), c = at(i + 1), d = at(i + 2);
    for (int step = 0; step < (b == c ? 1 : steps); ++step) {
      const float t = float(step) / float(steps);
      curve.push_back(0.5f * (2.f * b + (c - a) * t + (2.f * a - 5.f * b + 4.f * c - d) * t * t +
                              (3.f * b - a - 3.f * c + d) * t * t * t));
    }
  }
  if (!closed) curve.push_back(points.back());
  return curve;
}

}  // namespace Pack::Model
