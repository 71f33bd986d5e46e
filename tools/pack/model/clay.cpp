#include "pack/model/clay.h"

#include <algorithm>
#include <cmath>

namespace Pack::Model {

namespace {

using glm::ivec3;

constexpr int blockSide = 4;  // cells

/// A grid of cells around the clay. `values` has the distance from each corner to the clay's surface.
struct ClayGrid {
  Vec3 origin;
  float cell;
  ivec3 count;
  std::vector<float> values = std::vector<float>(std::size_t(count.x) * count.y * count.z);

  std::size_t IndexOf(ivec3 c) const { return (std::size_t(c.z) * count.y + c.y) * count.x + c.x; }
  Vec3 PositionOf(Vec3 c) const { return origin + c * cell; }
  bool IsInside(ivec3 c) const { return values[IndexOf(c)] < 0; }

  /// Returns the mean of the points where the clay's surface crosses the edges of a cell. `highest` is the
  /// cell's corner with the highest coordinates.
  std::optional<Vec3> MeanCrossing(ivec3 highest) const {
    Vec3 sum(0);
    float crossings = 0;
    for (int edge = 0; edge < 12; ++edge) {  // from corner a to corner b
      const int axis = edge / 4;             // four edges lie along each axis
      ivec3 a = highest - 1;
      a[(axis + 1) % 3] += edge & 1;
      a[(axis + 2) % 3] += edge >> 1 & 1;
      ivec3 b = a;
      ++b[axis];
      const float distanceA = values[IndexOf(a)], distanceB = values[IndexOf(b)];
      if ((distanceA < 0) == (distanceB < 0)) continue;  // both are on the same side of the surface
      sum += glm::mix(Vec3(a), Vec3(b), distanceA / (distanceA - distanceB));
      ++crossings;
    }
    return crossings > 0 ? std::optional(PositionOf(sum / crossings)) : std::nullopt;
  }
};

template <class F>
void ForEachCell(ivec3 from, ivec3 to, int step, F&& visit) {
  for (int z = from.z; z < to.z; z += step)
    for (int y = from.y; y < to.y; y += step)
      for (int x = from.x; x < to.x; x += step) visit(ivec3(x, y, z));
}

/// A part of the grid near the surface: its first cell, and the lumps that matter there.
struct Block {
  ivec3 first;
  Clay clay;
};

/// Estimates how far the point is from the surface of a ball around 0,0,0; negative inside. The ball may be
/// stretched, with another radius on each axis, so an exact result would take long.
float DistanceToBall(Vec3 point, Vec3 radius) {
  const float distanceByRadius = glm::length(point / radius);  // from the middle: 1 on the surface
  const float distanceByRadiusSquared = glm::length(point / (radius * radius));
  if (distanceByRadiusSquared < 1e-6f) return -radius.x;  // the point is in the middle
  // For a round ball with the radius r, and a point at the distance d from its middle, this is
  // (d/r - 1) * (d/r) / (d/r²) = (d/r - 1) * r = d - r.
  return (distanceByRadius - 1) * distanceByRadius / distanceByRadiusSquared;
}

/// Returns how far the point is from the surface of a limb; negative inside. The limb goes from 0,0,0 to
/// `end`, and has a radius at both ends.
float DistanceToLimb(Vec3 point, Vec3 end, float startRadius, float endRadius) {
  // The nearest point of the line in the limb's middle, as a fraction of the way to `end`.
  const float fraction = std::clamp(glm::dot(point, end) / std::max(glm::dot(end, end), 1e-12f), 0.f, 1.f);
  return glm::length(point - end * fraction) - glm::mix(startRadius, endRadius, fraction);
}

/// Returns how far the point is from the surface of a box around 0,0,0; negative inside. To make the edges
/// round, measures from a box that is smaller by `round`, and subtracts `round`.
float DistanceToBox(Vec3 point, Vec3 halfSize, float round) {
  // How far the point is beyond each side of the smaller box; negative inside.
  const Vec3 beyond = glm::abs(point) - halfSize + round;
  const float inside = std::min(std::max({beyond.x, beyond.y, beyond.z}), 0.f);  // 0 outside
  const float outside = glm::length(glm::max(beyond, Vec3(0)));                  // 0 inside
  return inside + outside - round;
}

/// Returns how far the point is from the surface of a disc around 0,0,0; negative inside. To make the edges
/// round, measures from a disc that is smaller by `round`, and subtracts `round`.
float DistanceToDisc(Vec3 point, float radius, float halfHeight, float round) {
  const float beyondRim = glm::length(Vec2(point.x, point.z)) - radius + round;
  const float beyondFlatSide = std::abs(point.y) - halfHeight + round;
  const float inside = std::min(std::max(beyondRim, beyondFlatSide), 0.f);                // 0 outside
  const float outside = glm::length(glm::max(Vec2(beyondRim, beyondFlatSide), Vec2(0)));  // 0 inside
  return inside + outside - round;
}

/// Returns the smaller number, or a little less if they differ by less than `blend`. Where two surfaces meet,
/// this makes them flow into each other.
float SoftMinimum(float a, float b, float blend) {
  const float overlap = std::max(blend - std::abs(a - b), 0.f) / blend;  // 1 if a and b are equal
  return std::min(a, b) - overlap * overlap * blend / 4;
}
float SoftMaximum(float a, float b, float blend) { return -SoftMinimum(-a, -b, blend); }

/// Returns half the lump's width, height and depth before its transform. For a limb, those of its thicker
/// end.
Vec3 HalfSize(const Lump& lump) {
  const Vec3 radius = lump.radius;
  switch (lump.form) {
    case Lump::Form::Limb: return Vec3(std::max(radius.x, radius.y));  // the radii of both ends
    case Lump::Form::Disc: return Vec3(radius.x, radius.y, radius.x);  // y is half the disc's height
    default: return radius;
  }
}

}  // namespace

/// Returns roughly how far the point is from the lump's surface; negative inside.
float Lump::Distance(Vec3 point) const {
  const Vec3 p = Vec3(inverse * Vec4(point, 1));  // the point before the lump's transform
  // The transform makes distances larger by `scale`.
  switch (form) {
    case Form::Ball: return scale * DistanceToBall(p, radius);
    case Form::Limb: return scale * DistanceToLimb(p, to, radius.x, radius.y);
    case Form::Disc: return scale * DistanceToDisc(p, radius.x, radius.y, round);
    default: return scale * DistanceToBox(p, radius, round);
  }
}

/// Returns how far the point is from the clay's surface; negative inside. Adds the lumps one after the other,
/// and takes away those that carve.
float Clay::Distance(Vec3 point) const {
  float distance = 1e3f;  // far outside, as there is no clay yet
  for (const Lump& lump : lumps) {
    const float lumpDistance = lump.Distance(point);
    if (lump.carve)  // only points outside this lump stay in the clay
      distance = SoftMaximum(distance, -lumpDistance, lump.blend);
    else
      distance = SoftMinimum(distance, lumpDistance, lump.blend);
  }
  return distance;
}

Clay Clay::LumpsNear(Vec3 point, float reach) const {
  float widestBlend = 0;
  for (const Lump& lump : lumps) widestBlend = std::max(widestBlend, lump.blend);
  // A lump also changes the surface beside it, where it blends with other lumps. Those may blend with more
  // lumps in turn, so search farther by the width of two blends.
  const float searchRadius = reach + 2 * widestBlend;
  Clay near;
  for (const Lump& lump : lumps)
    if (lump.Distance(point) < searchRadius) near.lumps.push_back(lump);
  return near;
}

/// Returns how far the point is from the clay's surface, and how this distance changes around the point.
Clay::DistanceAndSlope Clay::MeasureAround(Vec3 point) const {
  constexpr float probe = 2e-3f;
  Vec3 slope(0, 1e-6f, 0);  // never 0, as MoveToSurface() divides by its length
  float distance = 0;
  // Measure at four corners of a small cube. On each axis, two of them are at +probe, and two at -probe. So
  // the sum of `corner * distanceThere` is 4 * probe times the slope.
  for (const Vec3 corner : {Vec3(1, -1, -1), Vec3(-1, -1, 1), Vec3(-1, 1, -1), Vec3(1, 1, 1)}) {
    const float distanceThere = Distance(point + corner * probe);
    slope += corner * distanceThere / (4 * probe);
    distance += distanceThere / 4;
  }
  return {.distance = distance, .slope = slope};
}

/// Walks down the slope of the distance until the distance is 0.
Vertex Clay::MoveToSurface(Vec3 point, float cell) const {
  Vertex vertex;
  vertex.at = point;
  for (int approach = 0; approach < 2; ++approach) {  // the second step corrects the first
    const auto [distance, slope] = MeasureAround(vertex.at);
    vertex.normal = glm::normalize(slope);
    // If the distance keeps falling at this slope, it is 0 after this step.
    const Vec3 step = slope * (distance / glm::dot(slope, slope));
    // Each of the two steps is at most half a cell long.
    vertex.at -= step * std::min(1.f, cell / 2 / (glm::length(step) + 1e-9f));
  }
  return vertex;
}

/// Halfway between two bones, as at a shoulder, both have the same share.
void Clay::AttachToBones(Vertex& vertex) const {
  struct NearBone {
    int bone;
    float distance = 1e9f;  // from the vertex to the nearest lump that this bone moves
  };
  NearBone nearest{vertex.bones[0]}, second{vertex.bones[1]};
  for (const Lump& lump : lumps) {
    if (lump.carve) continue;  // a hole has no clay that could move the vertex
    const NearBone candidate{lump.bone, lump.Distance(vertex.at)};
    if (candidate.bone == nearest.bone) {
      nearest.distance = std::min(nearest.distance, candidate.distance);
    } else if (candidate.distance < nearest.distance) {
      second = nearest;
      nearest = candidate;
    } else if (candidate.distance < second.distance) {
      second = candidate;
    }
  }
  vertex.bones[0] = nearest.bone;
  vertex.bones[1] = second.bone;
  // The first bone's share: a half if both are equally near, and nearly 1 if the second is far away.
  constexpr float softness = 0.035f;  // width of the blend between two bones
  vertex.share = 1 / (1 + std::exp((nearest.distance - second.distance) / softness));
}

Bounds Clay::Box() const {
  Bounds box;
  for (const Lump& lump : lumps) {
    if (lump.carve) continue;
    const Vec3 halfSize = HalfSize(lump);
    Vec3 transformedHalfSize(lump.blend / 2);  // blending makes lumps a little thicker
    for (int axis = 0; axis < 3; ++axis)
      transformedHalfSize += glm::abs(Vec3(lump.transform[axis])) * halfSize[axis];
    for (const Vec3 end : {Vec3(0), lump.to}) {  // only a limb has two different ends
      const Vec3 transformedEnd(lump.transform * Vec4(end, 1));
      box.Add(transformedEnd - transformedHalfSize);
      box.Add(transformedEnd + transformedHalfSize);
    }
  }
  return box;
}

/// Makes a "surface net": one vertex for each cell of a grid that the surface crosses.
Shape Clay::MakeSurface(float cell) const {
  const Bounds box = Box();
  if (box.Empty()) return {};
  ClayGrid grid{box.least - cell * 1.5f, cell,
                (ivec3(box.Size() / cell) + 4 + blockSide) / blockSide * blockSide};

  // Only blocks near the surface need a distance for each cell. The others get the distance of their middle.
  std::vector<Block> blocks;
  ForEachCell(ivec3(0), grid.count, blockSide, [&](ivec3 block) {
    const Vec3 middle = grid.PositionOf(Vec3(block) + 1.5f);
    const float distance = Distance(middle);
    const bool isFar = std::abs(distance) > cell * 5;
    if (!isFar) blocks.push_back({block, LumpsNear(middle, cell * 9)});
    ForEachCell(block, block + blockSide, 1, [&](ivec3 c) {
      grid.values[grid.IndexOf(c)] = isFar ? distance : blocks.back().clay.Distance(grid.PositionOf(c));
    });
  });

  // Add a vertex for each cell that the surface crosses. `vertexOfCell` has its index.
  constexpr Index none = ~0u;
  Shape shape;
  std::vector<Index> vertexOfCell(grid.values.size(), none);
  for (const Block& block : blocks)
    ForEachCell(glm::max(block.first, 1), block.first + blockSide, 1, [&](ivec3 c) {
      const auto crossing = grid.MeanCrossing(c);
      if (!crossing) return;
      vertexOfCell[grid.IndexOf(c)] = Index(shape.vertices.size());
      shape.vertices.push_back(block.clay.MoveToSurface(*crossing, cell));
    });

  // For each edge that crosses the surface, a face joins the vertices of the four cells around the edge.
  for (const Block& block : blocks)
    ForEachCell(block.first, glm::min(block.first + blockSide, grid.count - 1), 1, [&](ivec3 c) {
      for (int axis = 0; axis < 3; ++axis) {
        ivec3 next = c, u(0), v(0);
        ++next[axis];
        u[(axis + 1) % 3] = v[(axis + 2) % 3] = 1;
        if (grid.IsInside(c) == grid.IsInside(next)) continue;
        const Index face[] = {vertexOfCell[grid.IndexOf(next)], vertexOfCell[grid.IndexOf(next + u)],
                              vertexOfCell[grid.IndexOf(next + u + v)], vertexOfCell[grid.IndexOf(next + v)]};
        if (std::ranges::count(face, none) == 0)
          shape.indices.insert(shape.indices.end(), {face[0], face[1], face[2], face[0], face[2], face[3]});
      }
    });
  return shape;
}

}  // namespace Pack::Model
