#include "engine/physics/shape.h"

#include <cmath>

namespace Engine {

namespace {
float Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }
float Square(Vec2 a) { return glm::dot(a, a); }

Vec2 ToBoxAxes(const Shape& box, Vec2 v) { return {glm::dot(v, box.xAxis), Cross(box.xAxis, v)}; }
Vec2 FromBoxAxes(const Shape& box, Vec2 v) { return v.x * box.xAxis + v.y * Vec2(-box.xAxis.y, box.xAxis.x); }

/// Returns how far a point moves until it touches a circle around 0, or `endless` if it misses. The point
/// must start outside the circle.
float DistanceToCircle(Vec2 from, Vec2 direction, float radius) {
  const float pastCentre = glm::dot(from, direction);
  // Unlike |from|² - radius², the cross product stays precise if the circle is far away.
  const float sideways = Cross(from, direction), halfChordSquared = radius * radius - sideways * sideways;
  return pastCentre >= 0 || halfChordSquared < 0 ? endless : -pastCentre - std::sqrt(halfChordSquared);
}

/// The impact if the circle overlaps the shape from the start. `outward` leads from the shape to the circle.
Impact ImpactAtStart(Vec2 outward, Vec2 direction, IfOverlapping ifOverlapping) {
  const float length = std::sqrt(Square(outward));
  if (ifOverlapping == IfOverlapping::Skip ||
      (ifOverlapping == IfOverlapping::Block && glm::dot(direction, outward) >= 0))
    return {};
  return {0, length > 0 ? outward / length : -direction};
}

/// All arguments are in the box's own coordinates, with its centre at 0.
Impact ImpactWithBox(Vec2 from, Vec2 direction, float radius, Vec2 halfSize, IfOverlapping ifOverlapping) {
  const Vec2 fromBox = from - glm::clamp(from, -halfSize, halfSize);
  const bool overlapsAtStart = Square(fromBox) < radius * radius || fromBox == Vec2(0);
  if (overlapsAtStart) return ImpactAtStart(fromBox, direction, ifOverlapping);
  // Treats the circle as a point, and enlarges the box by the radius. Checks the sides of the enlarged box,
  // then its round corners.
  float entry = 0, exit = endless;  // the distances between which the point is in the enlarged box
  int hitAxis = -1;                 // of the side through which it enters; -1 if it starts in that box
  for (int i = 0; i < 2; ++i) {
    const float side = halfSize[i] + radius;
    if (direction[i] == 0) {
      if (std::fabs(from[i]) > side) return {};
      continue;
    }
    const float near = (-std::copysign(side, direction[i]) - from[i]) / direction[i];
    const float far = (std::copysign(side, direction[i]) - from[i]) / direction[i];
    if (near > entry) entry = near, hitAxis = i;
    exit = std::min(exit, far);
  }
  if (entry > exit) return {};
  const Vec2 hit = from + direction * entry;
  const bool hitsSide = hitAxis >= 0 && std::fabs(hit[1 - hitAxis]) <= halfSize[1 - hitAxis];
  if (hitsSide) {
    Vec2 normal{0};
    normal[hitAxis] = direction[hitAxis] > 0 ? -1.f : 1.f;
    return {entry, normal};
  }
  const Vec2 corner(std::copysign(halfSize.x, hit.x), std::copysign(halfSize.y, hit.y));
  const float distance = DistanceToCircle(from - corner, direction, radius);
  // The normal leads from the corner to the circle's centre. With the radius 0, these are the same point.
  return {distance,
          distance < endless && radius > 0 ? (from + direction * distance - corner) / radius : -direction};
}

/// How far a shape extends from its centre in a direction.
float ExtentAlong(const Shape& s, Vec2 direction) {
  return s.radius + std::fabs(glm::dot(s.xAxis, direction)) * s.halfSize.x +
         std::fabs(Cross(s.xAxis, direction)) * s.halfSize.y;
}
}  // namespace

Box Shape::Bounds() const {
  const float x = ExtentAlong(*this, {1, 0}), y = ExtentAlong(*this, {0, 1});
  return {centre.x - x, centre.y - y, 2 * x, 2 * y};
}

bool Shape::Overlaps(const Shape& other) const {
  const Vec2 toOther = other.centre - centre;
  if (IsCircle() && other.IsCircle())
    return Square(toOther) < (radius + other.radius) * (radius + other.radius);
  if (IsCircle()) return other.Overlaps(*this);
  if (other.IsCircle()) {
    const Vec2 centreInBox = ToBoxAxes(*this, toOther),
               fromBox = centreInBox - glm::clamp(centreInBox, -halfSize, halfSize);
    const bool centreIsInBox = fromBox == Vec2(0);
    return Square(fromBox) < other.radius * other.radius || centreIsInBox;
  }
  // Two boxes are apart if there is a gap between them along one of their axes.
  for (const Shape* s : {this, &other})
    for (const Vec2 axis : {s->xAxis, Vec2(-s->xAxis.y, s->xAxis.x)})
      if (std::fabs(glm::dot(toOther, axis)) >= ExtentAlong(*this, axis) + ExtentAlong(other, axis))
        return false;
  return true;
}

Impact FirstImpact(Vec2 from, Vec2 direction, float radius, const Shape& shape, IfOverlapping ifOverlapping) {
  const Vec2 start = from - shape.centre;
  if (shape.IsCircle()) {
    const float reach = shape.radius + radius;
    if (Square(start) < reach * reach) return ImpactAtStart(start, direction, ifOverlapping);
    const float distance = DistanceToCircle(start, direction, reach);
    // The normal leads from centre to centre. If both radii are 0, these are the same point.
    return {distance, distance < endless && reach > 0 ? (start + direction * distance) / reach : -direction};
  }
  if (shape.xAxis == Vec2(1, 0))
    return ImpactWithBox(start, direction, radius, shape.halfSize, ifOverlapping);
  Impact impact = ImpactWithBox(ToBoxAxes(shape, start), ToBoxAxes(shape, direction), radius, shape.halfSize,
                                ifOverlapping);
  impact.normal = FromBoxAxes(shape, impact.normal);
  return impact;
}

}  // namespace Engine
