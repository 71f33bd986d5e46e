// The part of the builder that makes surfaces, paints them and puts marks on them.
#include <cmath>
#include <numbers>

#include "pack/model/builder.h"
#include "pack/model/copies.h"
#include "pack/model/sweep.h"

namespace Pack::Model {

namespace {

constexpr std::string_view surfaceWords = "c bone drop on facet error";
constexpr float mostClayCells = 2e7f;

int WholeNumber(const Line& line, std::string_view key, int otherwise, int least) {
  const float number = line.Number(key, float(otherwise));
  if (number < float(least) || number > 200)
    line.Fail(std::string(key) + " must be from " + std::to_string(least) + " to 200");
  return int(number);
}

std::vector<float> Radii(const Line& line) {
  std::vector<float> radii = line.Numbers("r");
  if (radii.empty()) line.Fail("missing radius: r=…");
  return radii;
}

std::vector<Ring> Upright(const std::vector<Vec2>& profile) {
  std::vector<Ring> rings;
  for (const Vec2 p : profile) rings.push_back({{0, p.y, 0}, {1, 0, 0}, {0, 0, 1}, p.x});
  return rings;
}

/// A box around the origin, with an extra facet along each edge, so that shading makes the edges look round.
Shape SoftBox(Vec3 half, float round) {
  round = std::min({round, half.x, half.y, half.z});
  Shape shape;
  const auto vertex = [](int corner, int axis) { return Index(corner * 3 + axis); };
  for (int corner = 0; corner < 8; ++corner)
    for (int axis = 0; axis < 3; ++axis) {
      const Vec3 side(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
      Vec3 normal(0);
      normal[axis] = side[axis];
      shape.vertices.push_back({.at = (half - round) * side + normal * round, .normal = normal});
    }
  const auto quad = [&](Index a, Index b, Index c, Index d) {
    shape.indices.insert(shape.indices.end(), {a, b, c, a, c, d});
  };
  for (int corner = 0; corner < 8; ++corner) {
    shape.indices.insert(shape.indices.end(), {vertex(corner, 0), vertex(corner, 1), vertex(corner, 2)});
    for (int axis = 0; axis < 3; ++axis) {
      const int u = (axis + 1) % 3, v = (axis + 2) % 3, next = corner | 1 << axis;
      if (next != corner) quad(vertex(corner, u), vertex(next, u), vertex(next, v), vertex(corner, v));
      if (!(corner & (1 << u | 1 << v)))
        quad(vertex(corner, axis), vertex(corner | 1 << u, axis), vertex(corner | 1 << u | 1 << v, axis),
             vertex(corner | 1 << v, axis));
    }
  }
  return shape;
}

float DistanceToPath(Vec2 point, const std::vector<Vec2>& path) {
  float nearest = 1e9f;
  for (std::size_t i = 0; i + 1 < path.size(); ++i) {
    const Vec2 way = path[i + 1] - path[i], from = point - path[i];
    const Vec2 aside =
        from - way * std::clamp(glm::dot(from, way) / std::max(glm::dot(way, way), 1e-9f), 0.f, 1.f);
    nearest = std::min(nearest, glm::dot(aside, aside));
  }
  return std::sqrt(nearest);
}

}  // namespace

Shape Builder::Generate(const Line& line) {
  Shape shape;
  Clay clay;
  const float cell = line.Number("cell", 0.2f);
  if (line.head == "clay") {
    line.Allow({placingWords, surfaceWords, "cell blend"});
    clay = ClayOf(line);
    if (clay.Box().Empty()) line.Fail("clay needs a ball, limb, disc or block below it");
    const Vec3 cells = clay.Box().Size() / cell;
    if (cell <= 0 || cells.x * cells.y * cells.z > mostClayCells)
      line.Fail("cell is too small for the size of this shape");
    shape = clay.Skin(cell);
  } else {
    shape = SweepOf(line);
  }
  shape.Finish();
  Simplify(shape, line.Number("error", 0));
  if (line.Has("facet")) shape.Facet(line.Number("facet", 0));

  const int tone = ToneOf(line);
  for (Vertex& vertex : shape.vertices) vertex.tone = tone, vertex.bones[0] = vertex.bones[1] = bone;
  for (const Line& below : line.lines)
    if (below.head == "paint") Paint(below, ToneOf(below), cell * 0.6f, shape);
  if (std::ranges::any_of(clay.lumps, [&](const Lump& lump) { return lump.bone != bone; }))
    for (Vertex& vertex : shape.vertices) clay.Follow(vertex);

  Shape laid;
  for (const Line& below : line.lines) {
    const bool lump =
        below.head == "ball" || below.head == "limb" || below.head == "disc" || below.head == "block";
    if (below.head == "dab" || below.head == "stroke")
      Lay(below, shape, laid);
    else if (below.head != "paint" && !(lump && line.head == "clay"))
      below.Fail("unexpected \"" + below.head + "\" below " + line.head);
  }
  shape.Add(laid);
  return shape;
}

Shape Builder::SweepOf(const Line& line) const {
  const int steps = WholeNumber(line, "soft", 3, 1);
  if (line.head == "lathe") {
    line.Allow({placingWords, surfaceWords, "profile wide square sides soft cell"});
    return Sweep(
        Upright(Soften(line.Points2("profile"), steps, false)),
        Section(WholeNumber(line, "sides", 16, 3), line.Number("square", 2), line.Vector("wide", Vec3(1))));
  }
  if (line.head == "tube") {
    line.Allow({placingWords, surfaceWords, "path r flat sides soft cell"});
    const std::vector<Vec3> path = line.Points3("path");
    const std::vector<float> radii = Radii(line);
    const bool straight = path.size() == 2 && radii.size() <= 2;
    const int sides = WholeNumber(line, "sides", std::ranges::max(radii) > 0.06f ? 8 : 5, 3);
    return Sweep(RingsAlong(Soften(path, straight ? 1 : steps, false), radii),
                 Section(sides, 2, {line.Number("flat", 1), 1}));
  }
  if (line.head == "sphere") {
    line.Allow({placingWords, surfaceWords, "r sides cell"});
    const Vec3 radius = line.Vector("r", Vec3(1));
    const float largest = std::max({radius.x, radius.y, radius.z});
    const int sides = WholeNumber(line, "sides", largest > 0.3f ? 16 : largest > 0.12f ? 10 : 7, 3);
    std::vector<Vec2> profile;
    for (int i = 0, rows = sides / 2 + 1; i <= rows; ++i) {
      const float angle = std::numbers::pi_v<float> * float(i) / float(rows);
      profile.emplace_back(i % rows ? std::sin(angle) : 0, -std::cos(angle));
    }
    Shape round = Sweep(Upright(profile), Section(sides, 2, Vec2(1))), egg;
    for (Vertex& vertex : round.vertices) vertex.normal = vertex.at;
    egg.Add(round, Mat4(Vec4(radius.x, 0, 0, 0), Vec4(0, radius.y, 0, 0), Vec4(0, 0, radius.z, 0),
                        Vec4(0, 0, 0, 1)));
    return egg;
  }
  if (line.head == "box") {
    line.Allow({placingWords, surfaceWords, "r round cell"});
    return SoftBox(line.Vector("r", Vec3(0.5f)), line.Number("round", 0.04f));
  }
  line.Allow({placingWords, surfaceWords, "outline shape r thick soft cell"});
  const float half = line.Number("thick", 0.1f) / 2;
  const Vec2 rim[] = {{0, 1}, {0.9, 1}, {0.9, 1}, {1, 0.6}, {1, -0.6}, {0.9, -1}, {0.9, -1}, {0, -1}};
  std::vector<Ring> rings;
  const Vec2 centre = OutlineCentre(line);
  for (const Vec2 p : rim) rings.push_back({Vec3(centre * (1 - p.x), half * p.y), {1, 0, 0}, {0, 1, 0}, p.x});
  return Sweep(rings, Outline(line));
}

Clay Builder::ClayOf(const Line& line) const {
  Clay clay;
  for (const Line& below : line.lines) {
    Lump lump;
    if (below.head == "limb")
      lump.form = Lump::Form::Limb, lump.to = below.Vector("to", {0, 1, 0});
    else if (below.head == "disc")
      lump.form = Lump::Form::Disc;
    else if (below.head == "block")
      lump.form = Lump::Form::Box;
    else if (below.head != "ball")
      continue;
    below.Allow({placingWords, "r to round blend carve bone"});
    lump.radius = below.Vector("r", Vec3(1));
    const float thinnest = std::min({lump.radius.x, lump.radius.y, lump.radius.z});
    if (thinnest <= 0) below.Fail("r must be above 0");
    lump.round = below.Number("round", lump.form == Lump::Form::Box ? thinnest / 3 : thinnest);
    lump.blend = std::max(below.Number("blend", line.Number("blend", 0.1f)), 1e-4f);
    lump.carve = below.Has("carve");
    const std::vector<Mat4> copies = Copies(below);
    for (std::size_t i = 0; i < copies.size(); ++i) {
      lump.place = copies[i];
      lump.inverse = glm::inverse(copies[i]);
      lump.scale =
          std::min({glm::length(copies[i][0]), glm::length(copies[i][1]), glm::length(copies[i][2])});
      lump.bone = BoneOf(below, below.Has("mirror") && i >= copies.size() / 2);
      clay.lumps.push_back(lump);
    }
  }
  return clay;
}

/// A closed shape: a soft curve through points, one of the kit's shapes, or an oval.
std::vector<Vec2> Builder::Outline(const Line& line) const {
  if (line.Has("outline")) return Soften(line.Points2("outline", 3), WholeNumber(line, "soft", 3, 1), true);
  if (!line.Has("shape")) {
    const Vec2 radius = line.Vector("r", Vec3(0.1f));
    return Section(WholeNumber(line, "sides", 16, 3), 2, radius);
  }
  return Soften(ShapeOf(line).Points2("outline", 3), WholeNumber(line, "soft", 3, 1), true);
}

/// Returns the common corner of the triangles that fill an outline. All of the outline must be visible from
/// there.
Vec2 Builder::OutlineCentre(const Line& line) const {
  return line.Has("outline") || !line.Has("shape") ? Vec2(0) : Vec2(ShapeOf(line).Vector("centre", Vec3(0)));
}

const Line& Builder::ShapeOf(const Line& line) const {
  const std::string name =
      Role(line.Text("shape"), [&](std::string_view n) { return kit.FindShape(n) != nullptr; });
  const Line* shape = kit.FindShape(name);
  if (!shape) line.Fail("unknown shape \"" + name + '"');
  return *shape;
}

/// Each keyword of the line limits the painted area: `r` to an ellipsoid, `above` and `below` to a range of
/// heights, `path` to a path on the ground, `stripes` and `bands` to every second stripe or band.
void Builder::Paint(const Line& line, int tone, float detail, Shape& shape) const {
  line.Allow({placingWords, "c r above below path width stripes bands detail lift"});
  std::vector<Mat4> spaces = Copies(line);
  for (Mat4& space : spaces) space = glm::inverse(space);
  const Vec3 radius = line.Vector("r", Vec3(1e4f));
  const float thinnest = std::min({radius.x, radius.y, radius.z});
  const float above = line.Number("above", -1e9f), below = line.Number("below", 1e9f);
  const float stripes = line.Number("stripes", 0), bands = line.Number("bands", 0),
              width = line.Number("width", 1);
  const std::vector<Vec2> path =
      line.Has("path") ? Soften(line.Points2("path"), 5, false) : std::vector<Vec2>();
  const auto field = [&](Vec3 p) {
    float value = std::max({(glm::length(p / radius) - 1) * thinnest, above - p.y, p.y - below});
    if (stripes > 0) value = std::max(value, std::sin(std::atan2(p.z, p.x) * stripes) * 0.3f);
    if (bands > 0) value = std::max(value, std::sin(p.y / bands * std::numbers::pi_v<float>) * bands / 3);
    if (path.empty()) return value;
    return std::max(
        value, DistanceToPath({p.x, p.z}, path) - width * (1 + 0.12f * std::sin(p.x * 2.3f + p.z * 3.1f)));
  };
  shape.Paint(
      [&](Vec3 point) {
        float nearest = 1e9f;
        for (const Mat4& space : spaces) nearest = std::min(nearest, field(Vec3(space * Vec4(point, 1))));
        return nearest;
      },
      tone, line.Number("detail", detail));
}

/// Projects a mark onto the shape. The mark is a flat outline (`dab`) or a line (`stroke`). Leaves out marks
/// that would hang over an edge.
void Builder::Lay(const Line& line, const Shape& shape, Shape& laid) const {
  line.Allow({placingWords, "c r outline shape path soft sides lift down bone rings"});
  std::vector<Vec2> outline, spine;  // triangles fill the space between them
  if (line.head == "stroke") {
    const std::vector<Ring> path =
        RingsAlong(Soften(line.Points3("path"), WholeNumber(line, "soft", 3, 1), false), Radii(line));
    for (std::size_t i = 0; i < path.size() * 2; ++i) {
      const Ring& ring = path[i < path.size() ? i : path.size() * 2 - 1 - i];
      outline.emplace_back(ring.at + ring.x * (i < path.size() ? ring.size : -ring.size));
      spine.emplace_back(ring.at);
    }
  } else {
    outline = Outline(line);
    spine.assign(outline.size(), OutlineCentre(line));
  }
  const int tone = ToneOf(line);
  const float lift = line.Number("lift", 0.01f);
  const auto count = Index(outline.size());
  const auto rings = Index(WholeNumber(line, "rings", line.head == "stroke" ? 1 : 2, 1));
  const std::vector<Mat4> copies = Copies(line);
  for (std::size_t copy = 0; copy < copies.size(); ++copy) {
    const Mat4 place = line.Has("down") ? copies[copy] * Turned(-90, {1, 0, 0}) : copies[copy];
    const Vec3 direction = -glm::normalize(Vec3(place[2]));
    float reach = 0;
    for (const Vec2 point : outline) reach = std::max(reach, glm::length(Vec3(place * Vec4(point, 0, 0))));
    const Shape near = shape.Part([&](const Vertex& a, const Vertex& b, const Vertex& c) {
      const Vec3 from = a.at - Vec3(place[3]);
      return glm::length(from - direction * glm::dot(from, direction)) <=
             reach + std::max(glm::distance(a.at, b.at), glm::distance(a.at, c.at));
    });
    Shape flat;
    for (Index i = 0; i < count * (rings + 1); ++i) {
      const Vec2 point = glm::mix(spine[i % count], outline[i % count], float(i / count) / float(rings));
      auto vertex = near.Hit(Vec3(place * Vec4(point, 0, 1)), direction);
      if (!vertex || glm::dot(vertex->normal, direction) > -0.2f) break;
      // If this point is far from the first one, the mark would hang over an edge.
      if (i > 0 && glm::distance(vertex->at, flat.vertices[0].at) > reach * 4) break;
      vertex->at += vertex->normal * lift;
      vertex->tone = tone;
      if (line.Has("bone"))
        vertex->bones[0] = vertex->bones[1] = BoneOf(line, line.Has("mirror") && copy >= copies.size() / 2);
      flat.vertices.push_back(*vertex);
      const Index next = i / count * count + (i + 1) % count;
      if (i < count * rings)
        flat.indices.insert(flat.indices.end(), {i, i + count, next + count, i, next + count, next});
    }
    if (flat.vertices.size() < count * (rings + 1)) continue;
    flat.Finish();
    laid.Add(flat);
  }
}

}  // namespace Pack::Model
