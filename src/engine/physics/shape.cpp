#include "engine/physics/shape.h"

#include <cmath>

namespace Engine {

namespace {
float Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }
float Square(Vec2 a) { return glm::dot(a, a); }

Vec2 ToBox(const Shape& box, Vec2 v) { return {glm::dot(v, box.right), Cross(box.right, v)}; }
Vec2 FromBox(const Shape& box, Vec2 v) { return v.x * box.right + v.y * Vec2(-box.right.y, box.right.x); }

/// Returns how far a point moves until it touches a circle around 0, or `endless` if it misses. The point
/// must start outside the circle.
float CircleAhead(Vec2 from, Vec2 direction, float radius) {
  const float along = glm::dot(from, direction);
  // Unlike |from|² - radius², the cross product stays precise if the circle is far away.
  const float aside = Cross(from, direction), room = radius * radius - aside * aside;
  return along >= 0 || room < 0 ? endless : -along - std::sqrt(room);
}

Impact Held(Vec2 out, Vec2 direction, Holding holding) {
  const float length = std::sqrt(Square(out));
  if (holding == Holding::Skip || (holding == Holding::Block && glm::dot(direction, out) >= 0)) return {};
  return {0, length > 0 ? out / length : -direction};
}

/// All arguments are in the box's own coordinates, with its centre at 0.
Impact ImpactWithBox(Vec2 from, Vec2 direction, float radius, Vec2 half, Holding holding) {
  const Vec2 out = from - glm::clamp(from, -half, half);
  if (Square(out) < radius * radius || out == Vec2(0)) return Held(out, direction, holding);
  // Treats the circle as a point, and enlarges the box by the radius. Checks the sides of the enlarged box,
  // then its round corners.
  float enter = 0, leave = endless;
  int axis = -1;
  for (int a = 0; a < 2; ++a) {
    const float side = half[a] + radius;
    if (direction[a] == 0) {
      if (std::fabs(from[a]) > side) return {};
      continue;
    }
    const float near = (-std::copysign(side, direction[a]) - from[a]) / direction[a];
    const float far = (std::copysign(side, direction[a]) - from[a]) / direction[a];
    if (near > enter) enter = near, axis = a;
    leave = std::min(leave, far);
  }
  if (enter > leave) return {};
  const Vec2 at = from + direction * enter;
  if (axis >= 0 && std::fabs(at[1 - axis]) <= half[1 - axis]) {
    Vec2 normal{0};
    normal[axis] = direction[axis] > 0 ? -1.f : 1.f;
    return {enter, normal};
  }
  const Vec2 corner(std::copysign(half.x, at.x), std::copysign(half.y, at.y));
  const float distance = CircleAhead(from - corner, direction, radius);
  return {distance,
          distance < endless && radius > 0 ? (from + direction * distance - corner) / radius : -direction};
}

/// How far a shape extends from its centre in a direction.
float Reach(const Shape& s, Vec2 direction) {
  return s.radius + std::fabs(glm::dot(s.right, direction)) * s.half.x +
         std::fabs(Cross(s.right, direction)) * s.half.y;
}
}  // namespace

Box Shape::Bounds() const {
  const float x = Reach(*this, {1, 0}), y = Reach(*this, {0, 1});
  return {centre.x - x, centre.y - y, 2 * x, 2 * y};
}

bool Shape::Overlaps(const Shape& other) const {
  const Vec2 way = other.centre - centre;
  if (IsCircle() && other.IsCircle()) return Square(way) < (radius + other.radius) * (radius + other.radius);
  if (IsCircle()) return other.Overlaps(*this);
  if (other.IsCircle()) {
    const Vec2 to = ToBox(*this, way), out = to - glm::clamp(to, -half, half);
    return Square(out) < other.radius * other.radius || out == Vec2(0);
  }
  for (const Shape* s : {this, &other})
    for (const Vec2 axis : {s->right, Vec2(-s->right.y, s->right.x)})
      if (std::fabs(glm::dot(way, axis)) >= Reach(*this, axis) + Reach(other, axis)) return false;
  return true;
}

Impact FirstImpact(Vec2 from, Vec2 direction, float radius, const Shape& shape, Holding holding) {
  const Vec2 start = from - shape.centre;
  if (shape.IsCircle()) {
    const float reach = shape.radius + radius;
    if (Square(start) < reach * reach) return Held(start, direction, holding);
    const float distance = CircleAhead(start, direction, reach);
    return {distance, distance < endless && reach > 0 ? (start + direction * distance) / reach : -direction};
  }
  if (shape.right == Vec2(1, 0)) return ImpactWithBox(start, direction, radius, shape.half, holding);
  Impact impact = ImpactWithBox(ToBox(shape, start), ToBox(shape, direction), radius, shape.half, holding);
  impact.normal = FromBox(shape, impact.normal);
  return impact;
}

}  // namespace Engine
