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

  std::size_t Place(ivec3 c) const { return (std::size_t(c.z) * count.y + c.y) * count.x + c.x; }
  Vec3 Point(Vec3 c) const { return origin + c * cell; }
  bool Inside(ivec3 c) const { return values[Place(c)] < 0; }

  /// Returns the mean of the points where the clay's surface crosses the edges of a cell. `highest` is the
  /// cell's corner with the highest coordinates.
  std::optional<Vec3> Crossing(ivec3 highest) const {
    Vec3 sum(0);
    float crossings = 0;
    for (int edge = 0; edge < 12; ++edge) {
      const int axis = edge / 4;
      ivec3 a = highest - 1;
      a[(axis + 1) % 3] += edge & 1;
      a[(axis + 2) % 3] += edge >> 1 & 1;
      ivec3 b = a;
      ++b[axis];
      const float atA = values[Place(a)], atB = values[Place(b)];
      if ((atA < 0) != (atB < 0)) sum += glm::mix(Vec3(a), Vec3(b), atA / (atA - atB)), ++crossings;
    }
    return crossings > 0 ? std::optional(Point(sum / crossings)) : std::nullopt;
  }
};

template <class F>
void ForEachCell(ivec3 from, ivec3 to, int step, F&& visit) {
  for (int z = from.z; z < to.z; z += step)
    for (int y = from.y; y < to.y; y += step)
      for (int x = from.x; x < to.x; x += step) visit(ivec3(x, y, z));
}

}  // namespace

float Lump::Distance(Vec3 point) const {
  const Vec3 p = Vec3(inverse * Vec4(point, 1));
  switch (form) {
    case Form::Ball: {
      const float near = glm::length(p / radius), far = glm::length(p / (radius * radius));
      return scale * (far < 1e-6f ? -radius.x : near * (near - 1) / far);
    }
    case Form::Limb: {
      const float part = std::clamp(glm::dot(p, to) / std::max(glm::dot(to, to), 1e-12f), 0.f, 1.f);
      return scale * (glm::length(p - to * part) - glm::mix(radius.x, radius.y, part));
    }
    case Form::Disc: {
      const Vec2 d(glm::length(Vec2(p.x, p.z)) - radius.x + round, std::abs(p.y) - radius.y + round);
      return scale * (std::min(std::max(d.x, d.y), 0.f) + glm::length(glm::max(d, Vec2(0))) - round);
    }
    default: {
      const Vec3 d = glm::abs(p) - radius + round;
      return scale * (std::min(std::max({d.x, d.y, d.z}), 0.f) + glm::length(glm::max(d, Vec3(0))) - round);
    }
  }
}

float Clay::Distance(Vec3 point) const {
  float all = 1e3f;
  for (const Lump& lump : lumps) {
    const float one = lump.Distance(point), sign = lump.carve ? -1.f : 1.f;
    const float overlap = std::max(lump.blend - std::abs(all * sign - one), 0.f) / lump.blend;
    all = sign * (std::min(all * sign, one) - overlap * overlap * lump.blend / 4);
  }
  return all;
}

Clay Clay::Near(Vec3 point, float reach) const {
  float widest = 0;
  for (const Lump& lump : lumps) widest = std::max(widest, lump.blend);
  Clay near;
  for (const Lump& lump : lumps)
    if (lump.Distance(point) < reach + 2 * widest) near.lumps.push_back(lump);
  return near;
}

Vertex Clay::Settle(Vec3 point, float cell) const {
  constexpr float probe = 2e-3f;
  Vertex vertex;
  vertex.at = point;
  for (int round = 0; round < 2; ++round) {
    Vec3 slope(0, 1e-6f, 0);
    float distance = 0;
    for (const Vec3 corner : {Vec3(1, -1, -1), Vec3(-1, -1, 1), Vec3(-1, 1, -1), Vec3(1, 1, 1)}) {
      const float there = Distance(vertex.at + corner * probe);
      slope += corner * there / (4 * probe);
      distance += there / 4;
    }
    const Vec3 step = slope * (distance / glm::dot(slope, slope));
    vertex.normal = glm::normalize(slope);
    vertex.at -= step * std::min(1.f, cell / 2 / (glm::length(step) + 1e-9f));
  }
  return vertex;
}

void Clay::Follow(Vertex& vertex) const {
  constexpr float softness = 0.035f;  // width of the blend between two bones
  float distance[2] = {1e9f, 1e9f};
  for (const Lump& lump : lumps) {
    const float here = lump.carve ? 1e9f : lump.Distance(vertex.at);
    if (here < distance[0]) {
      if (lump.bone != vertex.bones[0]) distance[1] = distance[0], vertex.bones[1] = vertex.bones[0];
      distance[0] = here, vertex.bones[0] = lump.bone;
    } else if (here < distance[1] && lump.bone != vertex.bones[0]) {
      distance[1] = here, vertex.bones[1] = lump.bone;
    }
  }
  vertex.share = 1 / (1 + std::exp((distance[0] - distance[1]) / softness));
}

Bounds Clay::Box() const {
  Bounds box;
  for (const Lump& lump : lumps) {
    if (lump.carve) continue;
    const Vec3 r = lump.radius;
    const Vec3 half = lump.form == Lump::Form::Limb   ? Vec3(std::max(r.x, r.y))
                      : lump.form == Lump::Form::Disc ? Vec3(r.x, r.y, r.x)
                                                      : r;
    Vec3 reach(lump.blend / 2);
    for (int axis = 0; axis < 3; ++axis) reach += glm::abs(Vec3(lump.place[axis])) * half[axis];
    for (const Vec3 end : {Vec3(0), lump.to})
      for (const float side : {-1.f, 1.f}) box.Add(Vec3(lump.place * Vec4(end, 1)) + reach * side);
  }
  return box;
}

Shape Clay::Skin(float cell) const {
  const Bounds box = Box();
  if (box.Empty()) return {};
  ClayGrid grid{box.least - cell * 1.5f, cell,
                (ivec3(box.Size() / cell) + 4 + blockSide) / blockSide * blockSide};

  // Only blocks near the surface need a distance for each cell. The others get the distance of their middle.
  std::vector<std::pair<ivec3, Clay>> blocks;
  ForEachCell(ivec3(0), grid.count, blockSide, [&](ivec3 block) {
    const Vec3 middle = grid.Point(Vec3(block) + 1.5f);
    const float distance = Distance(middle);
    const bool far = std::abs(distance) > cell * 5;
    if (!far) blocks.emplace_back(block, Near(middle, cell * 9));
    ForEachCell(block, block + blockSide, 1, [&](ivec3 c) {
      grid.values[grid.Place(c)] = far ? distance : blocks.back().second.Distance(grid.Point(c));
    });
  });

  // Add a vertex for each cell that the surface crosses. `points` has the index of each cell's vertex.
  constexpr Index none = ~0u;
  Shape shape;
  std::vector<Index> points(grid.values.size(), none);
  for (const auto& block : blocks)
    ForEachCell(glm::max(block.first, 1), block.first + blockSide, 1, [&](ivec3 c) {
      const auto crossing = grid.Crossing(c);
      if (!crossing) return;
      points[grid.Place(c)] = Index(shape.vertices.size());
      shape.vertices.push_back(block.second.Settle(*crossing, cell));
    });

  // For each edge that crosses the surface, a face joins the vertices of the four cells around the edge.
  for (const auto& block : blocks)
    ForEachCell(block.first, glm::min(block.first + blockSide, grid.count - 1), 1, [&](ivec3 c) {
      for (int axis = 0; axis < 3; ++axis) {
        ivec3 next = c, u(0), v(0);
        ++next[axis];
        u[(axis + 1) % 3] = v[(axis + 2) % 3] = 1;
        if (grid.Inside(c) == grid.Inside(next)) continue;
        const Index face[] = {points[grid.Place(next)], points[grid.Place(next + u)],
                              points[grid.Place(next + u + v)], points[grid.Place(next + v)]};
        if (std::ranges::count(face, none) == 0)
          shape.indices.insert(shape.indices.end(), {face[0], face[1], face[2], face[0], face[2], face[3]});
      }
    });
  return shape;
}

}  // namespace Pack::Model
