#include "pack/model/sweep.h"

#include <cmath>

namespace Pack::Model {

namespace {

/// The way that the surface goes from one ring to the next: the growth of the section, and the way ahead.
struct Slope {
  float growth, advance;
};

/// Returns a slope with the length 1, or with the length 0 if both rings are the same.
Slope SlopeBetween(const Ring& a, const Ring& b, Vec3 ahead) {
  const Vec2 change(b.size - a.size, glm::dot(b.at - a.at, ahead));
  const Vec2 slope = glm::length(change) > 1e-6f ? glm::normalize(change) : Vec2(0);
  return {.growth = slope.x, .advance = slope.y};
}

/// Returns the mean slope of the surface before and after the ring. At a sharp edge there are two rings at
/// the same place: the first only gets the slope before the edge, and the second the slope after it.
Slope SlopeAt(const std::vector<Ring>& rings, std::size_t i, Vec3 ahead) {
  Slope before{0, 0}, after{0, 0};
  if (i > 0) before = SlopeBetween(rings[i - 1], rings[i], ahead);
  if (i + 1 < rings.size()) after = SlopeBetween(rings[i], rings[i + 1], ahead);
  // The sum has the same direction as the mean, and its length doesn't matter.
  return {.growth = before.growth + after.growth, .advance = before.advance + after.advance};
}

/// Returns twice the area of the section. It is positive if the corners are in anticlockwise order.
float DoubleArea(const std::vector<Vec2>& section) {
  float area = 0;
  for (std::size_t i = 0; i < section.size(); ++i) {
    const Vec2 corner = section[i], next = section[(i + 1) % section.size()];
    area += corner.x * next.y - corner.y * next.x;
  }
  return area;
}

/// Returns the direction away from the middle of the section for each of its corners: at right angles to the
/// line between the neighbouring corners.
std::vector<Vec2> OutwardDirections(const std::vector<Vec2>& section) {
  const float sign = DoubleArea(section) < 0 ? -1.f : 1.f;  // the corners may be in either order
  const std::size_t count = section.size();
  std::vector<Vec2> directions;
  for (std::size_t i = 0; i < count; ++i) {
    const Vec2 edge = section[(i + 1) % count] - section[(i + count - 1) % count];
    directions.push_back(Vec2(NormalisedOr({edge.y, -edge.x, 0}, {1, 0, 0})) * sign);
  }
  return directions;
}

/// Returns the normal of the surface at a corner of the ring's section. `outward` points away from the
/// section's middle.
Vec3 NormalAt(const Ring& ring, Vec3 ahead, Vec2 corner, Vec2 outward, Slope slope) {
  const Vec3 outwardInSpace = ring.xAxis * outward.x + ring.yAxis * outward.y;
  // When the section grows, corners far from its middle move outward faster than others.
  const float distanceFromMiddle = std::abs(glm::dot(outward, corner));
  // A surface that goes straight ahead faces outward. The more it also widens, the more it faces back.
  return NormalisedOr(outwardInSpace * slope.advance - ahead * slope.growth * distanceFromMiddle, ahead);
}

/// Returns the radius at a point of a path. `fraction` says how far along the path the point is, and `radii`
/// are the radii at evenly spread points.
float RadiusAt(const std::vector<float>& radii, float fraction) {
  const float index = fraction * float(radii.size() - 1);
  const auto lower = std::size_t(index), upper = std::min(lower + 1, radii.size() - 1);
  return glm::mix(radii[lower], radii[upper], index - float(lower));
}

/// Returns the direction at right angles to `ahead` that is nearest to `direction`.
Vec3 TurnToRightAngle(Vec3 direction, Vec3 ahead) {
  // If both are parallel, any direction at right angles to `ahead` is as near.
  const Vec3 anyOther = glm::cross(ahead, Vec3(0.6f, 0, 0.8f));
  return NormalisedOr(direction - ahead * glm::dot(direction, ahead), anyOther);
}

/// Returns the direction from the path's start to its end. A path that ends where it starts has none, so
/// returns the direction in which it starts.
Vec3 OverallDirection(const std::vector<Vec3>& path) {
  const Vec3 directionAtStart = NormalisedOr(path[1] - path[0], {0, 1, 0});
  return NormalisedOr(path.back() - path.front(), directionAtStart);
}

}  // namespace

/// Makes a vertex for each ring and each corner of the section.
Shape Sweep(const std::vector<Ring>& rings, const std::vector<Vec2>& section) {
  Shape shape;
  const std::vector<Vec2> outwardDirections = OutwardDirections(section);
  for (std::size_t i = 0; i < rings.size(); ++i) {
    const Ring& ring = rings[i];
    const Vec3 ahead = glm::cross(ring.yAxis, ring.xAxis);  // at right angles to the ring
    const Slope slope = SlopeAt(rings, i, ahead);
    for (std::size_t side = 0; side < section.size(); ++side) {
      const Vec2 corner = section[side];
      Vertex vertex;
      vertex.at = ring.at + (ring.xAxis * corner.x + ring.yAxis * corner.y) * ring.size;
      vertex.normal = NormalAt(ring, ahead, corner, outwardDirections[side], slope);
      shape.vertices.push_back(vertex);
    }
  }
  for (std::size_t i = 0; i + 1 < rings.size(); ++i) ConnectToNextRing(i, section.size(), shape);
  return shape;
}

void ConnectToNextRing(std::size_t ring, std::size_t sides, Shape& shape) {
  for (std::size_t side = 0; side < sides; ++side) {
    const auto a = Index(ring * sides + side), b = Index(ring * sides + (side + 1) % sides);
    const Index c = a + Index(sides), d = b + Index(sides);  // a and b on the next ring
    shape.indices.insert(shape.indices.end(), {a, c, d, a, d, b});
  }
}

std::vector<Vec2> Superellipse(int sides, float square, Vec2 radius) {
  std::vector<Vec2> section;
  for (int i = 0; i < sides; ++i) {
    // Begin half a step after the x axis, so that a side lies there and not a corner.
    const float angle = glm::radians(360 * (float(i) + 0.5f) / float(sides));
    const Vec2 circle(std::cos(angle), std::sin(angle));
    // A power below 1 moves the circle's points outward, towards the corners of a box.
    section.push_back(glm::sign(circle) * glm::pow(glm::abs(circle), Vec2(2 / square)) * radius);
  }
  return section;
}

/// Makes a ring for each point of the path, and one or two more at each end for its cap.
std::vector<Ring> RingsAlong(std::vector<Vec3> path, const std::vector<float>& radii) {
  path.erase(std::unique(path.begin(), path.end()), path.end());
  if (path.size() < 2) return {};
  std::vector<Ring> rings;
  const std::size_t last = path.size() - 1;
  const Vec3 overall = OverallDirection(path);
  // The direction of each ring's x axis. Any start is fine that isn't parallel to the path.
  Vec3 sideways = std::abs(overall.y) > 0.9f ? Vec3(1, 0, 0) : Vec3(0, 1, 0);
  for (std::size_t i = 0; i <= last; ++i) {
    const Vec3 ahead = NormalisedOr(path[std::min(i + 1, last)] - path[i ? i - 1 : 0], overall);
    // Turn the axis of the last ring only as far as needed, so that the tube doesn't twist.
    sideways = TurnToRightAngle(sideways, ahead);
    const float radius = RadiusAt(radii, float(i) / float(last));
    // Adds a ring on a ball around this point. `height` is -1 at the ball's back, where the ring is a point,
    // 0 at its widest place, and 1 at its front.
    const auto addRing = [&](float height) {
      rings.push_back({path[i] + ahead * radius * height, sideways, glm::cross(sideways, ahead),
                       radius * std::sqrt(1 - height * height)});
    };
    // A cap is half a ball at an end of the path. It has one ring more if it is large enough to look round.
    const bool looksRound = radius > 0.06f;
    if (i == 0) {
      addRing(-1);
      if (looksRound) addRing(-0.7f);
    }
    addRing(0);
    if (i == last) {
      if (looksRound) addRing(0.7f);
      addRing(1);
    }
  }
  return rings;
}

}  // namespace Pack::Model
