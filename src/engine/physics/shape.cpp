#include "engine/physics/shape.h"

#include <cmath>
#include <optional>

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

/// Where a moving point enters a box.
struct BoxEntry {
  float distance;
  int axis;  // of the side through which it enters; -1 if it starts in the box
  bool StartsInBox() const { return axis < 0; }
};

/// Returns nothing if the point misses the box, whose centre is at 0.
std::optional<BoxEntry> FindBoxEntry(Vec2 from, Vec2 direction, Vec2 halfSize) {
  BoxEntry entry{.distance = 0, .axis = -1};  // stays like this if the point starts in the box
  float exit = endless;                       // the distance at which the point leaves the box
  for (int axis = 0; axis < 2; ++axis) {
    const float side = halfSize[axis];
    if (direction[axis] == 0) {
      if (std::fabs(from[axis]) > side) return {};
      continue;
    }
    // The distances at which the point passes the two sides of this axis.
    const float near = (-std::copysign(side, direction[axis]) - from[axis]) / direction[axis];
    const float far = (std::copysign(side, direction[axis]) - from[axis]) / direction[axis];
    if (near > entry.distance) entry = {near, axis};
    exit = std::min(exit, far);
  }
  if (entry.distance > exit) return {};
  return entry;
}

/// Returns the offset from the nearest point of a box to `point`, or 0 if the point is in the box. The box's
/// centre is at 0.
Vec2 OffsetFromBox(Vec2 point, Vec2 halfSize) { return point - glm::clamp(point, -halfSize, halfSize); }

/// `offsetFromBox` leads from the box to the circle's centre.
bool CircleOverlapsBox(Vec2 offsetFromBox, float radius) {
  const bool centreIsInBox = offsetFromBox == Vec2(0);  // also counts for a circle with the radius 0
  return centreIsInBox || Square(offsetFromBox) < radius * radius;
}

/// Where a moving circle first touches a point.
Impact ImpactWithPoint(Vec2 from, Vec2 direction, float radius, Vec2 point) {
  const float distance = DistanceToCircle(from - point, direction, radius);
  // The normal leads from the point to the circle's centre. With the radius 0, these are the same point.
  return {distance,
          distance < endless && radius > 0 ? (from + direction * distance - point) / radius : -direction};
}

/// Whether a circle touches a side of a box, and not a corner. `entry` is where its centre enters the box
/// enlarged by the circle's radius.
bool TouchesSide(const BoxEntry& entry, Vec2 circleCentre, Vec2 halfSize) {
  // A circle that starts in the enlarged box without overlapping the box itself is beside a corner.
  if (entry.StartsInBox()) return false;
  const int alongSide = 1 - entry.axis;
  return std::fabs(circleCentre[alongSide]) <= halfSize[alongSide];
}

/// Where a moving circle first touches a box. All arguments are in the box's own coordinates, with its centre
/// at 0.
Impact ImpactWithBox(Vec2 from, Vec2 direction, float radius, Vec2 halfSize, IfOverlapping ifOverlapping) {
  const Vec2 offsetFromBox = OffsetFromBox(from, halfSize);
  if (CircleOverlapsBox(offsetFromBox, radius)) return ImpactAtStart(offsetFromBox, direction, ifOverlapping);
  // A circle touches a side of the box when its centre enters the box enlarged by the radius.
  const auto entry = FindBoxEntry(from, direction, halfSize + radius);
  if (!entry) return {};
  const Vec2 centre = from + direction * entry->distance;
  if (TouchesSide(*entry, centre, halfSize)) {
    Vec2 normal{0};
    normal[entry->axis] = direction[entry->axis] > 0 ? -1.f : 1.f;
    return {entry->distance, normal};
  }
  // Otherwise the circle touches the nearest corner, or passes beside it.
  const Vec2 corner(std::copysign(halfSize.x, centre.x), std::copysign(halfSize.y, centre.y));
  return ImpactWithPoint(from, direction, radius, corner);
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
    const Vec2 circleCentre = ToBoxAxes(*this, toOther);
    return CircleOverlapsBox(OffsetFromBox(circleCentre, halfSize), other.radius);
  }
  // Two boxes are apart if there is a gap between them along one of their axes.
  for (const Shape* s : {this, &other})
    for (const Vec2 axis : {s->xAxis, Vec2(-s->xAxis.y, s->xAxis.x)})
      if (std::fabs(glm::dot(toOther, axis)) >= ExtentAlong(*this, axis) + ExtentAlong(other, axis))
        return false;
  return true;
}

Impact FirstImpact(Vec2 from, Vec2 direction, float radius, const Shape& shape, IfOverlapping ifOverlapping) {
  const Vec2 fromCentre = from - shape.centre;
  if (shape.IsCircle()) {
    const float reach = shape.radius + radius;
    if (Square(fromCentre) < reach * reach) return ImpactAtStart(fromCentre, direction, ifOverlapping);
    const float distance = DistanceToCircle(fromCentre, direction, reach);
    // The normal leads from centre to centre. If both radii are 0, these are the same point.
    return {distance,
            distance < endless && reach > 0 ? (fromCentre + direction * distance) / reach : -direction};
  }
  if (shape.xAxis == Vec2(1, 0))
    return ImpactWithBox(fromCentre, direction, radius, shape.halfSize, ifOverlapping);
  Impact impact = ImpactWithBox(ToBoxAxes(shape, fromCentre), ToBoxAxes(shape, direction), radius,
                                shape.halfSize, ifOverlapping);
  impact.normal = FromBoxAxes(shape, impact.normal);
  return impact;
}

}  // namespace Engine
