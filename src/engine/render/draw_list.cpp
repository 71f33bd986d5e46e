#include "engine/render/draw_list.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/base/stack.h"
#include "engine/render/camera.h"
#include "engine/render/mesh.h"

namespace Engine {

namespace {

constexpr std::uint32_t noItem = ~0u;
constexpr std::size_t maxSearchedGroups = 24;  // AddToGroup() looks only at the last ones

/// Converts to an unsigned number of `bits` bits, so that smaller values stay smaller.
std::uint64_t ToUnsigned(std::int64_t value, int bits) {
  const std::int64_t half = std::int64_t(1) << (bits - 1);
  return static_cast<std::uint64_t>(std::clamp(value, -half, half - 1) + half);
}

/// Returns a number of 32 bits. Items with smaller keys are drawn first.
std::uint64_t NearestFirstKey(float distance) {
  return ToUnsigned(static_cast<std::int64_t>(std::round(std::clamp(distance, -1e6f, 1e6f) * 1024)), 32);
}

/// Sorts by layer, then by order, and then from far to near.
std::uint64_t BackToFrontKey(const Sorting& s) {
  const std::uint64_t farthestFirst = 0xffffffffu - NearestFirstKey(s.distance);
  return ToUnsigned(s.layer, 12) << 52 | ToUnsigned(s.order, 20) << 32 | farthestFirst;
}

bool IsSolid(const DrawItem& look) { return look.material && look.material->Solid(); }

Vertex Interpolate(const Vertex& a, const Vertex& b, float fraction) {
  auto mixByte = [fraction](std::uint8_t x, std::uint8_t y) {
    return static_cast<std::uint8_t>(Lerp(x, y, fraction) + 0.5f);
  };
  auto mixColour = [&](Rgba x, Rgba y) {
    return Rgba{mixByte(x.r, y.r), mixByte(x.g, y.g), mixByte(x.b, y.b), mixByte(x.a, y.a)};
  };
  return {Lerp(a.at, b.at, fraction), Lerp(a.uv, b.uv, fraction), mixColour(a.colour, b.colour),
          Lerp(a.uv2, b.uv2, fraction), mixColour(a.edge, b.edge)};
}

/// Doubles the capacity before it runs out, so that a few more particles need no allocation in the next
/// frame.
template <class T>
void GrowEarly(std::vector<T>& list) {
  if (list.size() * 4 > list.capacity() * 3) list.reserve(list.capacity() * 2);
}

/// Positive on the side of the plane that stays visible.
float SignedDistance(const Vec4& plane, Vec3 point) { return glm::dot(Vec3(plane), point) + plane.w; }

/// A triangle that is cut up to four times. Each cut adds one corner at most.
struct Polygon {
  Vertex corners[8];
  int count = 0;
  void Add(const Vertex& v) { corners[count++] = v; }
};

/// Copies the part of the polygon that lies on the visible side of the plane to `clipped`.
void ClipByPlane(const Vec4& plane, const Polygon& polygon, Polygon& clipped) {
  clipped.count = 0;
  for (int i = 0; i < polygon.count; ++i) {
    const Vertex &a = polygon.corners[i], &b = polygon.corners[(i + 1) % polygon.count];
    const float distanceA = SignedDistance(plane, a.at), distanceB = SignedDistance(plane, b.at);
    if (distanceA >= 0) clipped.Add(a);
    const bool crossesPlane = (distanceA >= 0) != (distanceB >= 0);
    if (crossesPlane) clipped.Add(Interpolate(a, b, distanceA / (distanceA - distanceB)));
  }
}

}  // namespace

Cropping Cropping::Around(const Box& rectangle, const Mat4& toWorld) {
  auto worldPoint = [&](float x, float y) { return Vec3(toWorld * Vec4(x, y, 0, 1)); };
  const Vec3 corner = worldPoint(rectangle.left, rectangle.bottom);
  const Vec3 across = worldPoint(rectangle.Right(), rectangle.bottom) - corner;
  const Vec3 up = worldPoint(rectangle.left, rectangle.Top()) - corner;
  // The plane through a point that keeps what lies in the direction `inward`.
  auto plane = [](Vec3 inward, Vec3 through) { return Vec4(inward, -glm::dot(inward, through)); };
  return {
      {plane(across, corner), plane(-across, corner + across), plane(up, corner), plane(-up, corner + up)}};
}

int DrawList::CoveredCells::IndexAt(float position) {
  const float fraction = (position + 1) / 2;
  return fraction > -1 ? static_cast<int>(std::floor(std::min(fraction, 2.f) * gridSize)) : -gridSize;
}
void DrawList::CoveredCells::AddRectangle(Cell lowerLeft, Cell upperRight) {
  constexpr int last = gridSize - 1;
  const int left = std::max(lowerLeft.x, 0), right = std::min(upperRight.x, last);
  const int bottom = std::max(lowerLeft.y, 0), top = std::min(upperRight.y, last);
  const bool isOutsideScreen = left > right || bottom > top;
  if (isOutsideScreen) return;
  const std::uint32_t columns = (~0u >> (last - right)) & (~0u << left);  // bits `left` to `right`
  for (int y = bottom; y <= top; ++y) rows[y] |= columns;
}
void DrawList::CoveredCells::AddRectangleAround(std::span<const Cell> cells) {
  Cell lowerLeft = cells[0], upperRight = cells[0];
  for (const Cell cell : cells) {
    lowerLeft = glm::min(lowerLeft, cell);
    upperRight = glm::max(upperRight, cell);
  }
  AddRectangle(lowerLeft, upperRight);
}
bool DrawList::CoveredCells::IsEmpty() const {
  return std::ranges::all_of(rows, [](std::uint32_t columns) { return columns == 0; });
}
void DrawList::CoveredCells::Add(const CoveredCells& other) {
  for (int y = 0; y < gridSize; ++y) rows[y] |= other.rows[y];
}
bool DrawList::CoveredCells::Touches(const CoveredCells& other) const {
  std::uint32_t common = 0;
  for (int y = 0; y < gridSize; ++y) common |= rows[y] & other.rows[y];
  return common != 0;
}

void DrawList::Begin(const Engine::View& view, const Camera* camera) {
  this->view = view;
  this->camera = camera;
  lastHoleNumber = 0;
  lighting = {.lamps = std::move(lighting.lamps)};  // keeps the capacity of the list
  lighting.lamps.clear();
  vertices.clear();
  addedIndices.clear();
  indices.clear();
  items.clear();
  sortedItems.clear();
  groups.clear();
  solids.clear();
  calls.clear();
}

std::uint8_t DrawList::NewHole() {
  Require(lastHoleNumber < 255, "more than 255 canvases with holes in one frame");
  return ++lastHoleNumber;
}

/// Adds an item to which no vertices belong yet.
DrawList::Item& DrawList::AddItem(const DrawItem& look) {
  Item& item = items.emplace_back();
  item.call.look = look;
  item.call.firstIndex = static_cast<std::uint32_t>(addedIndices.size());
  item.firstVertex = static_cast<std::uint32_t>(vertices.size());
  item.vertexCount = 0;
  item.nextInGroup = noItem;
  return item;
}

Vertex* DrawList::AddQuads(const DrawItem& look, int count) {
  Item& item = AddItem(look);
  item.vertexCount = static_cast<std::uint32_t>(count) * 4;
  item.call.indexCount = static_cast<std::uint32_t>(count) * 6;
  const std::uint32_t endVertex = item.firstVertex + item.vertexCount;
  // Two triangles for each quad.
  for (std::uint32_t quad = item.firstVertex; quad < endVertex; quad += 4)
    for (const std::uint32_t corner : {0, 2, 1, 2, 3, 1}) addedIndices.push_back(quad + corner);
  vertices.resize(endVertex);
  return vertices.data() + item.firstVertex;
}

void DrawList::AddMesh(const DrawItem& look, const Mesh& mesh, int part, const Mat4& toWorld, Colour tint,
                       float additive) {
  Item& item = AddItem(look);
  item.call.mesh = &mesh;
  item.call.part = part;
  item.call.toWorld = toWorld;
  item.call.tint = Premultiplied(tint, additive);
}

/// Whether this is a model in the world, which lamps can light up. Models on UI screens aren't lit.
static bool IsLit(const DrawItem& look) {
  static const int litId = Material::Id("_Lit");
  const Vec4* lit = look.overrides ? look.overrides->Find(litId) : nullptr;
  return (lit ? lit->x : look.material->Number(litId)) > 0.5f;
}

/// Returns the distance of the mesh's nearest point, or infinity. The bounding box of a model may surround
/// the camera. So for models, this uses some of the visible vertices.
static float NearestPointDistance(const DrawList::Call& call, const View& view) {
  float nearest = std::numeric_limits<float>::infinity();
  if (!call.mesh->IsModel()) {
    for (int corner = 0; corner < 8; ++corner)
      nearest =
          std::min(nearest, view.Distance(Vec3(call.toWorld * Vec4(call.mesh->BoundsCorner(corner), 1))));
    return nearest;
  }
  constexpr std::size_t stride = 64;
  const auto vertices = call.mesh->Packed().vertices;
  for (std::size_t i = 0; i < vertices.size(); i += stride) {
    const Vec4 position = call.toWorld * Vec4(vertices[i].at, 1), clip = view.matrix * position;
    const bool visible = std::abs(clip.x) < clip.w && std::abs(clip.y) < clip.w;
    if (visible) nearest = std::min(nearest, view.Distance(Vec3(position)));
  }
  return nearest;
}

float DrawList::NearestSolidDistance(std::size_t firstItem) const {
  float nearest = std::numeric_limits<float>::infinity();
  // In a view with perspective, the shader of lit models keeps them behind all canvases (see model_text.h).
  const bool skipsLitModels = camera && camera->FieldOfView() > 0;
  for (std::size_t i = firstItem; i < items.size(); ++i) {
    const Call& call = items[i].call;
    if (!call.mesh || !IsSolid(call.look)) continue;
    if (skipsLitModels && IsLit(call.look)) continue;
    nearest = std::min(nearest, NearestPointDistance(call, view));
  }
  return nearest;
}

/// Clips the item's triangles to its cropping planes.
void DrawList::Clip(Item& item) {
  const Cropping& crop = *item.call.look.crop;
  if (IsInside(crop, item)) return;
  // AddClippedTriangle adds to the ends of `vertices` and `addedIndices`. From now on, the item uses only
  // what is added there, and no longer its old triangles.
  const std::uint32_t oldFirstIndex = item.call.firstIndex, oldEnd = oldFirstIndex + item.call.indexCount;
  item.call.firstIndex = static_cast<std::uint32_t>(addedIndices.size());
  item.firstVertex = static_cast<std::uint32_t>(vertices.size());
  for (std::uint32_t triangle = oldFirstIndex; triangle < oldEnd; triangle += 3)
    AddClippedTriangle(crop, /*firstIndex=*/triangle);
  item.call.indexCount = static_cast<std::uint32_t>(addedIndices.size()) - item.call.firstIndex;
  item.vertexCount = static_cast<std::uint32_t>(vertices.size()) - item.firstVertex;
}

bool DrawList::IsInside(const Cropping& crop, const Item& item) const {
  for (std::uint32_t i = item.firstVertex; i < item.firstVertex + item.vertexCount; ++i)
    for (const Vec4& plane : crop.planes)
      if (SignedDistance(plane, vertices[i].at) < 0) return false;
  return true;
}

/// Adds what the cropping planes leave of a triangle, which is given by the first of its three addedIndices.
void DrawList::AddClippedTriangle(const Cropping& crop, std::uint32_t firstIndex) {
  Polygon polygon, clipped;
  for (std::uint32_t corner = 0; corner < 3; ++corner)
    polygon.Add(vertices[addedIndices[firstIndex + corner]]);
  for (const Vec4& plane : crop.planes) {
    ClipByPlane(plane, polygon, clipped);
    std::swap(polygon, clipped);
  }
  const auto firstVertex = static_cast<std::uint32_t>(vertices.size());
  vertices.insert(vertices.end(), polygon.corners, polygon.corners + polygon.count);
  // Divides the polygon into triangles that share its first corner.
  for (int i = 2; i < polygon.count; ++i)
    for (const int corner : {0, i - 1, i})
      addedIndices.push_back(firstVertex + static_cast<std::uint32_t>(corner));
}

/// Divides the screen into a grid, and returns the cells that the item covers. There are none if the item
/// lies outside the screen.
DrawList::CoveredCells DrawList::FindCoveredCells(const Item& item) {
  CoveredCells covered;
  const bool isInFrontOfEye = UpdatePointCells(item);
  if (!isInFrontOfEye)  // a part is behind the eye, so the rest may be anywhere on the screen
    covered.AddRectangle(Cell(0), Cell(CoveredCells::gridSize - 1));
  else if (item.call.mesh)
    covered.AddRectangleAround(pointCells);  // the corners of the mesh's bounding box
  else
    AddTriangleCells(item, covered);
  return covered;
}

/// For each of the item's triangles, adds the smallest rectangle of grid cells that contains it.
void DrawList::AddTriangleCells(const Item& item, CoveredCells& covered) const {
  const std::uint32_t end = item.call.firstIndex + item.call.indexCount;
  for (std::uint32_t triangle = item.call.firstIndex; triangle < end; triangle += 3) {
    const auto cellOfCorner = [&](std::uint32_t corner) {
      const std::uint32_t vertex = addedIndices[triangle + corner];
      return pointCells[vertex - item.firstVertex];  // has a cell for each of the item's vertices
    };
    const Cell corners[] = {cellOfCorner(0), cellOfCorner(1), cellOfCorner(2)};
    covered.AddRectangleAround(corners);
  }
}

/// Sets `pointCells` to the places of the item's vertices in a grid over the screen. For a mesh, uses the
/// corners of its bounding box. Returns false if one of these points is behind the eye.
bool DrawList::UpdatePointCells(const Item& item) {
  pointCells.clear();
  if (const Mesh* mesh = item.call.mesh) {
    for (int corner = 0; corner < 8; ++corner)
      if (!AddPointCell(Vec3(item.call.toWorld * Vec4(mesh->BoundsCorner(corner), 1)))) return false;
    return true;
  }
  for (std::uint32_t i = 0; i < item.vertexCount; ++i)
    if (!AddPointCell(vertices[item.firstVertex + i].at)) return false;
  return true;
}

/// Returns false if the point is behind the eye, where it has no position on the screen.
bool DrawList::AddPointCell(Vec3 position) {
  const Vec4 clip = view.matrix * Vec4(position, 1);
  const bool isAhead = clip.w > 0;  // in perspective, w is the distance from the eye
  if (!isAhead) return false;
  pointCells.emplace_back(CoveredCells::IndexAt(clip.x / clip.w), CoveredCells::IndexAt(clip.y / clip.w));
  return true;
}

static bool CanShareDrawCall(const DrawList::Call& call) { return !call.mesh && !call.look.overrides; }

static bool LookAlike(const DrawItem& a, const DrawItem& b) {
  return a.material == b.material && a.texture == b.texture && a.hole == b.hole &&
         a.holeNumber == b.holeNumber;
}

/// Adds the item to an earlier draw call with the same material and texture, unless something drawn in
/// between overlaps the item. Otherwise starts a new draw call.
void DrawList::AddToGroup(std::uint32_t item, const CoveredCells& covered) {
  const Call& call = items[item].call;
  if (CanShareDrawCall(call)) {
    // Searches only the latest groups, as a search of all would take too long.
    const std::size_t oldestSearched = groups.size() - std::min(groups.size(), maxSearchedGroups);
    for (std::size_t i = groups.size(); i > oldestSearched; --i) {
      Group& group = groups[i - 1];
      const Call& other = items[group.firstItem].call;
      if (CanShareDrawCall(other) && LookAlike(call.look, other.look)) {
        group.covered.Add(covered);
        items[group.lastItem].nextInGroup = item;
        group.lastItem = item;
        return;
      }
      if (group.covered.Touches(covered)) break;  // the item must be drawn after this group
    }
  }
  groups.push_back({covered, item, item});
}

/// Copies the item's indices to the end of `indices`.
void DrawList::AppendIndices(const Call& item) {
  const auto first = addedIndices.begin() + item.firstIndex;
  indices.insert(indices.end(), first, first + item.indexCount);
}

/// Sorts the indices of the items into `sortedItems`.
void DrawList::SortItems() {
  for (std::uint32_t i = 0; i < items.size(); ++i) {
    const DrawItem& look = items[i].call.look;
    // Near solids first, so that the pixels they hide needn't be shaded. Other items blend with what is
    // behind them, so that must be drawn before. How solids compare with the other items doesn't matter, as
    // Finish puts them into a list of their own.
    const std::uint64_t key =
        IsSolid(look) ? NearestFirstKey(look.sorting.distance) : BackToFrontKey(look.sorting);
    sortedItems.push_back({key, look.sorting.hierarchyIndex, i});
  }
  std::sort(sortedItems.begin(), sortedItems.end(), [](const SortedItem& a, const SortedItem& b) {
    if (a.key != b.key) return a.key < b.key;
    return a.hierarchyIndex != b.hierarchyIndex ? a.hierarchyIndex < b.hierarchyIndex : a.item < b.item;
  });
}

void DrawList::Finish() {
  // Lamps with a long reach come first, as the number of lamps that light a model is limited.
  std::sort(lighting.lamps.begin(), lighting.lamps.end(),
            [](auto& a, auto& b) { return a.reach != b.reach ? a.reach > b.reach : a.at.x < b.at.x; });
  SortItems();
  // Skips what is outside the screen. Each of the remaining solid items gets a draw call of its own, and the
  // others are grouped.
  for (const SortedItem& sorted : sortedItems) {
    Item& item = items[sorted.item];
    if (item.call.look.crop && !item.call.mesh) Clip(item);
    const CoveredCells covered = FindCoveredCells(item);
    if (covered.IsEmpty()) continue;  // outside the screen
    if (IsSolid(item.call.look))
      solids.push_back(item.call);
    else
      AddToGroup(sorted.item, covered);
  }
  // Now copies the indices in drawing order, so that those of a draw call follow each other.
  for (Call& solid : solids) {
    const auto firstIndex = static_cast<std::uint32_t>(indices.size());
    AppendIndices(solid);
    solid.firstIndex = firstIndex;
  }
  for (const Group& group : groups) {
    Call& call = calls.emplace_back(items[group.firstItem].call);
    call.firstIndex = static_cast<std::uint32_t>(indices.size());
    for (std::uint32_t i = group.firstItem; i != noItem; i = items[i].nextInGroup)
      AppendIndices(items[i].call);
    call.indexCount = static_cast<std::uint32_t>(indices.size()) - call.firstIndex;
  }
  // The next frame may be slightly larger, and shall not have to allocate memory.
  GrowEarly(vertices);
  GrowEarly(addedIndices);
  GrowEarly(indices);
  GrowEarly(items);
  GrowEarly(sortedItems);
  GrowEarly(groups);
  GrowEarly(solids);
  GrowEarly(calls);
}

}  // namespace Engine
