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
    for (int edge = 0; edge < 12; ++edge) {
      const int axis = edge / 4;
      ivec3 a = highest - 1;
      a[(axis + 1) % 3] += edge & 1;
      a[(axis + 2) % 3] += edge >> 1 & 1;
      ivec3 b = a;
      ++b[axis];
      const float distanceA = values[IndexOf(a)], distanceB = values[IndexOf(b)];
      if ((distanceA < 0) != (distanceB < 0))
        sum += glm::mix(Vec3(a), Vec3(b), distanceA / (distanceA - distanceB)), ++crossings;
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

}  // namespace

/// Returns roughly how far the point is from the lump's surface; negative inside.
float Lump::Distance(Vec3 point) const {
  const Vec3 p = Vec3(inverse * Vec4(point, 1));
  switch (form) {
    // An estimate, as the exact distance to an ellipsoid takes long. `relative` is 1 on the surface, and
    // grows by slope / relative per unit. Dividing relative - 1 by this growth gives the distance.
    case Form::Ball: {
      const float relative = glm::length(p / radius), slope = glm::length(p / (radius * radius));
      return scale * (slope < 1e-6f ? -radius.x : relative * (relative - 1) / slope);
    }
    case Form::Limb: {  // `fraction` says which point of the middle line, from 0 to `to`, is nearest
      const float fraction = std::clamp(glm::dot(p, to) / std::max(glm::dot(to, to), 1e-12f), 0.f, 1.f);
      return scale * (glm::length(p - to * fraction) - glm::mix(radius.x, radius.y, fraction));
    }
    // To get round edges, measure the distance from a form that is smaller by `round`, and subtract `round`.
    // `outside` says how far the point is beyond each side of the smaller form; negative inside. Inside, the
    // nearest side counts. Outside, the distance follows from all sides that the point is beyond.
    case Form::Disc: {
      const Vec2 outside(glm::length(Vec2(p.x, p.z)) - radius.x + round, std::abs(p.y) - radius.y + round);
      return scale * (std::min(std::max(outside.x, outside.y), 0.f) +
                      glm::length(glm::max(outside, Vec2(0))) - round);
    }
    default: {  // Form::Box
      const Vec3 outside = glm::abs(p) - radius + round;
      return scale * (std::min(std::max({outside.x, outside.y, outside.z}), 0.f) +
                      glm::length(glm::max(outside, Vec3(0))) - round);
    }
  }
}

/// Adds the lumps one after the other, and takes away those that carve. A soft minimum of two distances makes
/// the lumps flow into each other.
float Clay::Distance(Vec3 point) const {
  float distance = 1e3f;  // far outside, as there is no clay yet
  for (const Lump& lump : lumps) {
    // Adding a lump takes the minimum of both distances. Carving takes max(distance, -lumpDistance), which is
    // the same as -min(-distance, lumpDistance). So the same formula does both, with another sign.
    const float lumpDistance = lump.Distance(point), sign = lump.carve ? -1.f : 1.f;
    // 1 where both surfaces are equally near, and 0 where their distances differ by `blend` or more.
    const float overlap = std::max(lump.blend - std::abs(distance * sign - lumpDistance), 0.f) / lump.blend;
    distance = sign * (std::min(distance * sign, lumpDistance) - overlap * overlap * lump.blend / 4);
  }
  return distance;
}

Clay Clay::LumpsNear(Vec3 point, float reach) const {
  float widestBlend = 0;  // a lump also changes the surface beside it, where it blends with others
  for (const Lump& lump : lumps) widestBlend = std::max(widestBlend, lump.blend);
  Clay near;
  for (const Lump& lump : lumps)
    if (lump.Distance(point) < reach + 2 * widestBlend) near.lumps.push_back(lump);
  return near;
}

/// Follows the slope of the distance. Its values at four points around the vertex give the slope, and so the
/// normal.
Vertex Clay::MoveToSurface(Vec3 point, float cell) const {
  constexpr float probe = 2e-3f;
  Vertex vertex;
  vertex.at = point;
  for (int approach = 0; approach < 2; ++approach) {
    Vec3 slope(0, 1e-6f, 0);  // never 0, as it is divided by its length
    float distance = 0;
    // The four points are the corners of a small tetrahedron.
    for (const Vec3 corner : {Vec3(1, -1, -1), Vec3(-1, -1, 1), Vec3(-1, 1, -1), Vec3(1, 1, 1)}) {
      const float distanceThere = Distance(vertex.at + corner * probe);
      slope += corner * distanceThere / (4 * probe);
      distance += distanceThere / 4;
    }
    // If the distance keeps falling at this slope, it is 0 after this step.
    const Vec3 step = slope * (distance / glm::dot(slope, slope));
    vertex.normal = glm::normalize(slope);
    // Each of the two steps is at most half a cell long.
    vertex.at -= step * std::min(1.f, cell / 2 / (glm::length(step) + 1e-9f));
  }
  return vertex;
}

/// Finds the nearest lump, and the nearest one of another bone. Halfway between them, both bones have the
/// same share.
void Clay::AttachToBones(Vertex& vertex) const {
  constexpr float softness = 0.035f;  // width of the blend between two bones
  float nearest[2] = {1e9f, 1e9f};    // distance to the nearest lump of each of the vertex's two bones
  for (const Lump& lump : lumps) {
    const float distance = lump.carve ? 1e9f : lump.Distance(vertex.at);
    if (distance < nearest[0]) {
      // The bone that was nearest until now becomes the second, unless it also moves this lump.
      if (lump.bone != vertex.bones[0]) nearest[1] = nearest[0], vertex.bones[1] = vertex.bones[0];
      nearest[0] = distance, vertex.bones[0] = lump.bone;
    } else if (distance < nearest[1] && lump.bone != vertex.bones[0]) {
      nearest[1] = distance, vertex.bones[1] = lump.bone;
    }
  }
  // The first bone's share: a half if both are equally near, and nearly 1 if the second is far away.
  vertex.share = 1 / (1 + std::exp((nearest[0] - nearest[1]) / softness));
}

Bounds Clay::Box() const {
  Bounds box;
  for (const Lump& lump : lumps) {
    if (lump.carve) continue;
    const Vec3 r = lump.radius;
    const Vec3 halfSize = lump.form == Lump::Form::Limb   ? Vec3(std::max(r.x, r.y))  // of its thicker end
                          : lump.form == Lump::Form::Disc ? Vec3(r.x, r.y, r.x)
                                                          : r;
    Vec3 transformedHalfSize(lump.blend / 2);  // blending makes lumps a little thicker
    for (int axis = 0; axis < 3; ++axis)
      transformedHalfSize += glm::abs(Vec3(lump.transform[axis])) * halfSize[axis];
    for (const Vec3 end : {Vec3(0), lump.to})  // only a limb has two different ends
      for (const float side : {-1.f, 1.f})
        box.Add(Vec3(lump.transform * Vec4(end, 1)) + transformedHalfSize * side);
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
