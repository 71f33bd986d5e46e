#include "engine/render/draw_list.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/base/stack.h"
#include "engine/render/camera.h"
#include "engine/render/mesh.h"

namespace Engine {

namespace {

constexpr std::uint32_t none = ~0u;
constexpr std::size_t reach = 24;  // how many of the last draw calls Join() searches

std::uint64_t Biased(std::int64_t value, int bits) {
  const std::int64_t half = std::int64_t(1) << (bits - 1);
  return static_cast<std::uint64_t>(std::clamp(value, -half, half - 1) + half);
}

/// Smaller keys are drawn first.
std::uint64_t KeyOf(const Sorting& s) {
  const auto far =
      Biased(static_cast<std::int64_t>(std::round(std::clamp(s.distance, -1e6f, 1e6f) * 1024)), 32);
  return Biased(s.layer, 12) << 52 | Biased(s.order, 20) << 32 | (0xffffffffu - far);
}

Vertex Between(const Vertex& a, const Vertex& b, float part) {
  auto byte = [part](std::uint8_t x, std::uint8_t y) {
    return static_cast<std::uint8_t>(Lerp(x, y, part) + 0.5f);
  };
  auto colour = [&](Rgba x, Rgba y) {
    return Rgba{byte(x.r, y.r), byte(x.g, y.g), byte(x.b, y.b), byte(x.a, y.a)};
  };
  return {Lerp(a.at, b.at, part), Lerp(a.uv, b.uv, part), colour(a.colour, b.colour),
          Lerp(a.uv2, b.uv2, part), colour(a.edge, b.edge)};
}

/// Doubles the capacity before it runs out, so that a few more particles need no allocation in the next
/// frame.
template <class T>
void Widen(std::vector<T>& list) {
  if (list.size() * 4 > list.capacity() * 3) list.reserve(list.capacity() * 2);
}

float Side(const Vec4& plane, Vec3 point) { return glm::dot(Vec3(plane), point) + plane.w; }

/// A triangle that is cut up to four times. Each cut adds one corner at most.
struct Polygon {
  Vertex corners[8];
  int count = 0;
  void Add(const Vertex& v) { corners[count++] = v; }
};

void CutBy(const Vec4& plane, const Polygon& from, Polygon& to) {
  to.count = 0;
  for (int i = 0; i < from.count; ++i) {
    const Vertex &a = from.corners[i], &b = from.corners[(i + 1) % from.count];
    const float before = Side(plane, a.at), after = Side(plane, b.at);
    if (before >= 0) to.Add(a);
    if ((before >= 0) != (after >= 0)) to.Add(Between(a, b, before / (before - after)));
  }
}

}  // namespace

Cropping Cropping::Around(const Box& r, const Mat4& toWorld) {
  auto world = [&](float x, float y) { return Vec3(toWorld * Vec4(x, y, 0, 1)); };
  const Vec3 corner = world(r.left, r.bottom), across = world(r.Right(), r.bottom) - corner,
             up = world(r.left, r.Top()) - corner;
  auto plane = [](Vec3 inward, Vec3 through) { return Vec4(inward, -glm::dot(inward, through)); };
  return {
      {plane(across, corner), plane(-across, corner + across), plane(up, corner), plane(-up, corner + up)}};
}

void DrawList::CoveredCells::Add(int left, int bottom, int right, int top) {
  const std::uint32_t row = (~0u >> (cells - 1 - right)) & (~0u << left);
  for (int y = bottom; y <= top; ++y) rows[y] |= row;
}
void DrawList::CoveredCells::Add(const CoveredCells& other) {
  for (int y = 0; y < cells; ++y) rows[y] |= other.rows[y];
}
bool DrawList::CoveredCells::Touches(const CoveredCells& other) const {
  std::uint32_t common = 0;
  for (int y = 0; y < cells; ++y) common |= rows[y] & other.rows[y];
  return common != 0;
}

void DrawList::Begin(const Engine::View& view, const Camera* camera) {
  this->view = view;
  this->camera = camera;
  holes = 0;
  lighting = {.lamps = std::move(lighting.lamps)};
  lighting.lamps.clear();
  vertices.clear();
  addedIndices.clear();
  indices.clear();
  items.clear();
  order.clear();
  groups.clear();
  solids.clear();
  calls.clear();
}

std::uint8_t DrawList::NewHole() {
  Require(holes < 255, "more than 255 canvases with holes in one frame");
  return ++holes;
}

DrawList::Item& DrawList::New(const DrawItem& look) {
  Item& item = items.emplace_back();
  item.call.look = look;
  item.call.first = static_cast<std::uint32_t>(addedIndices.size());
  item.firstCorner = static_cast<std::uint32_t>(vertices.size());
  item.corners = 0;
  item.next = none;
  return item;
}

Vertex* DrawList::Quads(const DrawItem& look, int count) {
  Item& item = New(look);
  item.corners = static_cast<std::uint32_t>(count) * 4;
  item.call.count = static_cast<std::uint32_t>(count) * 6;
  for (std::uint32_t corner = item.firstCorner, end = corner + item.corners; corner < end; corner += 4)
    for (const std::uint32_t i : {0, 2, 1, 2, 3, 1}) addedIndices.push_back(corner + i);
  vertices.resize(vertices.size() + item.corners);
  return vertices.data() + item.firstCorner;
}

void DrawList::Add(const DrawItem& look, const Mesh& mesh, int part, const Mat4& toWorld, Colour tint,
                   float light) {
  Item& item = New(look);
  item.call.mesh = &mesh;
  item.call.part = part;
  item.call.toWorld = toWorld;
  item.call.tint = Multiplied(tint, light);
}

/// Returns true for lit models. If the camera has perspective, their shader keeps them behind canvases.
static bool StaysBehindScreens(const DrawItem& look) {
  static const int lit = Material::Id("_Lit");
  const Vec4* own = look.own ? look.own->Find(lit) : nullptr;
  return (own ? own->x : look.material->Number(lit)) > 0.5f;
}

float DrawList::NearestSolid(std::size_t since) const {
  float nearest = std::numeric_limits<float>::infinity();
  const bool hasPerspective = camera && camera->FieldOfView() > 0;
  for (std::size_t i = since; i < items.size(); ++i) {
    const Call& call = items[i].call;
    if (!call.mesh || !call.look.material || !call.look.material->Solid()) continue;
    if (hasPerspective && StaysBehindScreens(call.look)) continue;
    if (!call.mesh->IsModel())
      for (int corner = 0; corner < 8; ++corner)
        nearest =
            std::min(nearest, view.Distance(Vec3(call.toWorld * Vec4(call.mesh->BoundsCorner(corner), 1))));
    // A model's bounding box may surround the camera. So for models, this uses the distance of some visible
    // vertices.
    constexpr std::size_t stride = 64;
    const auto corners = call.mesh->Packed().vertices;
    for (std::size_t k = 0; k < corners.size(); k += stride) {
      const Vec4 at = call.toWorld * Vec4(corners[k].at, 1), seen = view.matrix * at;
      if (std::abs(seen.x) < seen.w && std::abs(seen.y) < seen.w)
        nearest = std::min(nearest, view.Distance(Vec3(at)));
    }
  }
  return nearest;
}

/// Clips the item's triangles to its cropping planes.
void DrawList::Cut(Item& item) {
  const Cropping& crop = *item.call.look.crop;
  bool inside = true;
  for (std::uint32_t i = item.firstCorner; i < item.firstCorner + item.corners; ++i)
    for (const Vec4& plane : crop.planes) inside = inside && Side(plane, vertices[i].at) >= 0;
  if (inside) return;

  const std::uint32_t from = item.call.first, to = from + item.call.count;
  item.call.first = static_cast<std::uint32_t>(addedIndices.size());
  item.firstCorner = static_cast<std::uint32_t>(vertices.size());
  Polygon now, next;
  for (std::uint32_t i = from; i < to; i += 3) {
    now.count = 0;
    for (std::uint32_t k = 0; k < 3; ++k) now.Add(vertices[addedIndices[i + k]]);
    for (const Vec4& plane : crop.planes) {
      CutBy(plane, now, next);
      std::swap(now, next);
    }
    const auto first = static_cast<std::uint32_t>(vertices.size());
    vertices.insert(vertices.end(), now.corners, now.corners + now.count);
    for (int k = 2; k < now.count; ++k)
      for (const int corner : {0, k - 1, k})
        addedIndices.push_back(first + static_cast<std::uint32_t>(corner));
  }
  item.call.count = static_cast<std::uint32_t>(addedIndices.size()) - item.call.first;
  item.corners = static_cast<std::uint32_t>(vertices.size()) - item.firstCorner;
}

/// Finds the grid cells that the item covers. Returns false if it lies outside the picture.
bool DrawList::FindCoveredCells(const Item& item, CoveredCells& covered) {
  constexpr int most = CoveredCells::cells - 1;
  bool behind = false;
  auto cell = [&](Vec3 at) {
    const Vec4 p = view.matrix * Vec4(at, 1);
    behind = behind || !(p.w > 0);
    auto place = [&p](float c) {
      const float part = (c / p.w + 1) / 2;
      return part > -1 ? static_cast<int>(std::floor(std::min(part, 2.f) * CoveredCells::cells))
                       : -CoveredCells::cells;
    };
    return Cell{place(p.x), place(p.y)};
  };
  auto add = [&](const Cell& a, const Cell& b, const Cell& c) {
    const int left = std::min({a.x, b.x, c.x}), right = std::max({a.x, b.x, c.x});
    const int bottom = std::min({a.y, b.y, c.y}), top = std::max({a.y, b.y, c.y});
    if (right < 0 || left > most || top < 0 || bottom > most) return false;
    covered.Add(std::max(left, 0), std::max(bottom, 0), std::min(right, most), std::min(top, most));
    return true;
  };
  cells.clear();
  bool seen = false;
  if (const Mesh* mesh = item.call.mesh) {
    Cell least{most + 1, most + 1}, greatest{-1, -1};
    for (int i = 0; i < 8; ++i) {
      const Cell c = cell(Vec3(item.call.toWorld * Vec4(mesh->BoundsCorner(i), 1)));
      least = {std::min(least.x, c.x), std::min(least.y, c.y)};
      greatest = {std::max(greatest.x, c.x), std::max(greatest.y, c.y)};
    }
    seen = add(least, greatest, greatest);
  } else {
    for (std::uint32_t i = 0; i < item.corners; ++i) cells.push_back(cell(vertices[item.firstCorner + i].at));
    for (std::uint32_t i = item.call.first, end = i + item.call.count; i < end; i += 3)
      seen |= add(cells[addedIndices[i] - item.firstCorner], cells[addedIndices[i + 1] - item.firstCorner],
                  cells[addedIndices[i + 2] - item.firstCorner]);
  }
  if (behind) covered.Add(0, 0, most, most);
  return seen || behind;
}

/// Adds the item to an earlier draw call with the same material and texture, unless something drawn in
/// between overlaps the item. Otherwise starts a new draw call.
void DrawList::Join(std::uint32_t number, const CoveredCells& covered) {
  const Call& call = items[number].call;
  if (!call.mesh && !call.look.own) {
    for (std::size_t i = groups.size(), end = groups.size() - std::min(groups.size(), reach); i > end; --i) {
      Group& group = groups[i - 1];
      const Call& other = items[group.first].call;
      if (!other.mesh && !other.look.own && other.look.material == call.look.material &&
          other.look.page == call.look.page && other.look.hole == call.look.hole &&
          other.look.holeNumber == call.look.holeNumber) {
        group.covered.Add(covered);
        items[group.last].next = number;
        group.last = number;
        return;
      }
      if (group.covered.Touches(covered)) break;
    }
  }
  groups.push_back({covered, number, number});
}

void DrawList::Finish() {
  // Lamps with a long reach come first, as the number of lamps that light a model is limited.
  std::sort(lighting.lamps.begin(), lighting.lamps.end(),
            [](auto& a, auto& b) { return a.reach != b.reach ? a.reach > b.reach : a.at.x < b.at.x; });
  for (std::uint32_t i = 0; i < items.size(); ++i) {
    const DrawItem& look = items[i].call.look;
    // Near solids first, so that the pixels they hide needn't be shaded.
    const bool solid = look.material && look.material->Solid();
    const std::uint64_t key = KeyOf(look.sorting);
    order.push_back({solid ? ~key & 0xffffffffu : key, look.sorting.place, i});
  }
  std::sort(order.begin(), order.end(), [](const Place& a, const Place& b) {
    return a.key != b.key ? a.key < b.key : a.place != b.place ? a.place < b.place : a.item < b.item;
  });
  for (const Place& place : order) {
    Item& item = items[place.item];
    if (item.call.look.crop && !item.call.mesh) Cut(item);
    CoveredCells covered;
    if (!FindCoveredCells(item, covered)) continue;
    if (item.call.look.material && item.call.look.material->Solid())
      solids.push_back(item.call);
    else
      Join(place.item, covered);
  }
  for (Call& solid : solids) {
    const auto first = static_cast<std::uint32_t>(indices.size());
    indices.insert(indices.end(), addedIndices.begin() + solid.first,
                   addedIndices.begin() + solid.first + solid.count);
    solid.first = first;
  }
  for (const Group& group : groups) {
    Call& call = calls.emplace_back(items[group.first].call);
    call.first = static_cast<std::uint32_t>(indices.size());
    for (std::uint32_t i = group.first; i != none; i = items[i].next) {
      const Call& part = items[i].call;
      indices.insert(indices.end(), addedIndices.begin() + part.first,
                     addedIndices.begin() + part.first + part.count);
    }
    call.count = static_cast<std::uint32_t>(indices.size()) - call.first;
  }
  Widen(vertices);
  Widen(addedIndices);
  Widen(indices);
  Widen(items);
  Widen(order);
  Widen(groups);
  Widen(solids);
  Widen(calls);
}

}  // namespace Engine
