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

/// How many points a curve gets for each point that the line gives.
int CurveSteps(const Line& line) { return WholeNumber(line, "soft", 3, /*least=*/1); }
/// How many corners the cross-section of a round shape has.
int SideCount(const Line& line, int otherwise) { return WholeNumber(line, "sides", otherwise, /*least=*/3); }

std::vector<float> ReadRadii(const Line& line) {
  std::vector<float> radii = line.Numbers("r");
  if (radii.empty()) line.Fail("missing radius: r=…");
  return radii;
}

/// Returns rings around the y axis. The points of the profile say how wide and how high each is.
std::vector<Ring> UprightRings(const std::vector<Vec2>& profile) {
  std::vector<Ring> rings;
  for (const Vec2 point : profile)
    rings.push_back({.at = {0, point.y, 0}, .xAxis = {1, 0, 0}, .yAxis = {0, 0, 1}, .size = point.x});
  return rings;
}

/// A box around the origin, with an extra facet along each edge, so that shading makes the edges look round.
Shape SoftBox(Vec3 half, float round) {
  round = std::min({round, half.x, half.y, half.z});
  Shape shape;
  // Bit 0 of a corner's number says on which side of the x axis it is, and so on. Each corner has three
  // vertices, one for each side of the box that meets there.
  const auto vertexAt = [](int corner, int axis) { return Index(corner * 3 + axis); };
  for (int corner = 0; corner < 8; ++corner)
    for (int axis = 0; axis < 3; ++axis) {
      const Vec3 side(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
      Vec3 normal(0);
      normal[axis] = side[axis];
      shape.vertices.push_back({.at = (half - round) * side + normal * round, .normal = normal});
    }
  // The corners may be in any order, as Shape::Finish() turns all triangles outward.
  const auto addQuad = [&](Index a, Index b, Index c, Index d) {
    shape.indices.insert(shape.indices.end(), {a, b, c, a, c, d});
  };
  for (int corner = 0; corner < 8; ++corner) {
    // The small triangle that cuts off the corner.
    shape.indices.insert(shape.indices.end(),
                         {vertexAt(corner, 0), vertexAt(corner, 1), vertexAt(corner, 2)});
    for (int axis = 0; axis < 3; ++axis) {
      const int u = (axis + 1) % 3, v = (axis + 2) % 3;  // the other two axes
      const int uBit = 1 << u, vBit = 1 << v, neighbour = corner | 1 << axis;
      if (neighbour != corner)  // the facet along the edge to the neighbour
        addQuad(vertexAt(corner, u), vertexAt(neighbour, u), vertexAt(neighbour, v), vertexAt(corner, v));
      if (!(corner & (uBit | vBit)))  // the whole side of the box, which begins at this corner
        addQuad(vertexAt(corner, axis), vertexAt(corner | uBit, axis), vertexAt(corner | uBit | vBit, axis),
                vertexAt(corner | vBit, axis));
    }
  }
  return shape;
}

/// Makes a round shape from the outline of its right half, as if it was turned on a lathe.
Shape MakeLathe(const Line& line) {
  line.AllowOnly({placingWords, surfaceWords, "profile wide square sides soft cell"});
  return Sweep(UprightRings(SmoothCurve(line.Points2("profile"), CurveSteps(line), /*closed=*/false)),
               Superellipse(SideCount(line, 16), line.Number("square", 2), line.Vector("wide", Vec3(1))));
}

/// Makes a tube along a path. Its ends are round.
Shape MakeTube(const Line& line) {
  line.AllowOnly({placingWords, surfaceWords, "path r flat sides soft cell"});
  const std::vector<Vec3> path = line.Points3("path");
  const std::vector<float> radii = ReadRadii(line);
  const bool isStraight = path.size() == 2 && radii.size() <= 2;
  const int steps = isStraight ? 1 : CurveSteps(line);
  const int sides = SideCount(line, std::ranges::max(radii) > 0.06f ? 8 : 5);  // thin tubes need fewer
  return Sweep(RingsAlong(SmoothCurve(path, steps, /*closed=*/false), radii),
               Superellipse(sides, /*square=*/2, {line.Number("flat", 1), 1}));
}

/// Makes a ball, and stretches it if it has several radii. Small balls have fewer triangles.
Shape MakeSphere(const Line& line) {
  line.AllowOnly({placingWords, surfaceWords, "r sides cell"});
  const Vec3 radius = line.Vector("r", Vec3(1));
  const float largest = std::max({radius.x, radius.y, radius.z});
  const int sides = SideCount(line, largest > 0.3f ? 16 : largest > 0.12f ? 10 : 7);
  std::vector<Vec2> profile;  // from the bottom to the top; both ends are points, with the radius 0
  for (int i = 0, rows = sides / 2 + 1; i <= rows; ++i) {
    const float angle = std::numbers::pi_v<float> * float(i) / float(rows);
    profile.emplace_back(i % rows ? std::sin(angle) : 0, -std::cos(angle));
  }
  Shape ball = Sweep(UprightRings(profile), Superellipse(sides, /*square=*/2, Vec2(1)));
  for (Vertex& vertex : ball.vertices) vertex.normal = vertex.at;  // as the ball has the radius 1
  Shape stretched;
  stretched.Add(ball, Mat4(Vec4(radius.x, 0, 0, 0), Vec4(0, radius.y, 0, 0), Vec4(0, 0, radius.z, 0),
                           Vec4(0, 0, 0, 1)));
  return stretched;
}

Shape MakeBox(const Line& line) {
  line.AllowOnly({placingWords, surfaceWords, "r round cell"});
  return SoftBox(line.Vector("r", Vec3(0.5f)), line.Number("round", 0.04f));
}

float DistanceToPath(Vec2 point, const std::vector<Vec2>& path) {
  float leastSquared = 1e9f;
  for (std::size_t i = 0; i + 1 < path.size(); ++i) {
    const Vec2 segment = path[i + 1] - path[i], fromStart = point - path[i];
    // The point of the segment that is nearest to `point`, as a fraction of the way along the segment.
    const float fraction =
        std::clamp(glm::dot(fromStart, segment) / std::max(glm::dot(segment, segment), 1e-9f), 0.f, 1.f);
    const Vec2 toPoint = fromStart - segment * fraction;
    leastSquared = std::min(leastSquared, glm::dot(toPoint, toPoint));
  }
  return std::sqrt(leastSquared);
}

/// The outline of a flat mark, and its spine: the middle of a dab, or the line that a stroke follows.
/// Triangles fill the space between them. Both have the same number of points.
struct Mark {
  std::vector<Vec2> outline, spine;
};

/// Reads a `stroke`: a line along path=, which is as wide as its radii r= say.
Mark ReadStroke(const Line& line) {
  const std::vector<Ring> rings =
      RingsAlong(SmoothCurve(line.Points3("path"), CurveSteps(line), /*closed=*/false), ReadRadii(line));
  Mark mark;
  const auto add = [&](const Ring& ring, float side) {
    mark.outline.emplace_back(ring.at + ring.xAxis * (ring.size * side));
    mark.spine.emplace_back(ring.at);
  };
  // Along one side of the path, and back along the other.
  for (const Ring& ring : rings) add(ring, 1);
  for (auto ring = rings.rbegin(); ring != rings.rend(); ++ring) add(*ring, -1);
  return mark;
}

/// Returns all triangles that are closer than `radius` to the line through `point`, and some that are a
/// little farther away.
Shape TrianglesNearLine(const Shape& surface, Vec3 point, Vec3 direction, float radius) {
  return surface.TrianglesWhere([&](const Vertex& a, const Vertex& b, const Vertex& c) {
    const Vec3 fromPoint = a.at - point;
    const float distanceFromLine = glm::length(fromPoint - direction * glm::dot(fromPoint, direction));
    return distanceFromLine <= radius + std::max(glm::distance(a.at, b.at), glm::distance(a.at, c.at));
  });
}

/// Projects the mark onto the surface, against the z axis of `transform`, and lifts it a little. Returns no
/// triangles if the mark would hang over an edge. `rings` is the number of rows of triangles between the
/// mark's spine, which is the line or point in its middle, and its outline.
Shape ProjectMark(const Mark& mark, const Mat4& transform, Index rings, float lift, const Shape& surface) {
  const Vec3 direction = -glm::normalize(Vec3(transform[2]));
  float radius = 0;
  for (const Vec2 point : mark.outline)
    radius = std::max(radius, glm::length(Vec3(transform * Vec4(point, 0, 0))));
  // To save time, search only the triangles near the line on which the mark's middle moves.
  const Shape near = TrianglesNearLine(surface, Vec3(transform[3]), direction, radius);
  Shape projected;
  const auto count = Index(mark.outline.size());
  // Project the points row by row: first the spine, then those between it and the outline, last the outline.
  // The spine has a point for each point of the outline.
  for (Index i = 0; i < count * (rings + 1); ++i) {
    const Vec2 point =
        glm::mix(mark.spine[i % count], mark.outline[i % count], float(i / count) / float(rings));
    auto vertex = near.Raycast(Vec3(transform * Vec4(point, 0, 1)), direction);
    // The mark misses the surface here, or the surface is too steep.
    if (!vertex || glm::dot(vertex->normal, direction) > -0.2f) return {};
    // If this point is far from the first one, the mark would hang over an edge.
    if (i > 0 && glm::distance(vertex->at, projected.vertices[0].at) > radius * 4) return {};
    vertex->at += vertex->normal * lift;
    projected.vertices.push_back(*vertex);
    const Index next = i / count * count + (i + 1) % count;  // the next point in the same row
    // Two triangles connect both points to the next row.
    if (i < count * rings)
      projected.indices.insert(projected.indices.end(), {i, i + count, next + count, i, next + count, next});
  }
  return projected;
}

}  // namespace

/// Makes the surface that the line describes, with what its child lines paint and lay on it.
Shape Builder::GenerateSurface(const Line& line) {
  const bool isClay = line.head == "clay";
  const float cell = line.Number("cell", 0.2f);
  Clay clay;
  if (isClay) {
    line.AllowOnly({placingWords, surfaceWords, "cell blend"});
    clay = ReadClay(line);
    if (clay.Box().Empty()) line.Fail("clay needs a ball, limb, disc or block below it");
    const Vec3 cells = clay.Box().Size() / cell;
    if (cell <= 0 || cells.x * cells.y * cells.z > mostClayCells)
      line.Fail("cell is too small for the size of this shape");
  }
  Shape shape = isClay ? clay.MakeSurface(cell) : MakeSweep(line);
  shape.Finish();
  Simplify(shape, line.Number("error", 0));
  if (line.Has("facet")) shape.Facet(line.Number("facet", 0));

  const int tone = ToneOf(line);
  for (Vertex& vertex : shape.vertices) vertex.tone = tone, vertex.bones[0] = vertex.bones[1] = bone;
  for (const Line& child : line.children)
    if (child.head == "paint") PaintArea(child, ToneOf(child), cell * 0.6f, shape);
  if (std::ranges::any_of(clay.lumps, [&](const Lump& lump) { return lump.bone != bone; }))
    for (Vertex& vertex : shape.vertices) clay.AttachToBones(vertex);

  Shape marks;
  for (const Line& child : line.children) {
    const bool isLump =
        child.head == "ball" || child.head == "limb" || child.head == "disc" || child.head == "block";
    if (child.head == "dab" || child.head == "stroke")
      AddMarks(child, shape, marks);
    else if (child.head != "paint" && !(isLump && isClay))
      child.Fail("unexpected \"" + child.head + "\" below " + line.head);
  }
  shape.Add(marks);
  return shape;
}

/// Makes any surface but clay. It has no colours yet.
Shape Builder::MakeSweep(const Line& line) const {
  CurveSteps(line);  // reports a wrong soft= even if this shape doesn't need it
  if (line.head == "lathe") return MakeLathe(line);
  if (line.head == "tube") return MakeTube(line);
  if (line.head == "sphere") return MakeSphere(line);
  if (line.head == "box") return MakeBox(line);
  return MakeSlab(line);
}

/// Makes a flat board with the outline that the line sets.
Shape Builder::MakeSlab(const Line& line) const {
  line.AllowOnly({placingWords, surfaceWords, "outline shape r thick soft cell"});
  const float half = line.Number("thick", 0.1f) / 2;
  // The board's profile, from the middle of its upper side over the rounded rim to the middle of its lower
  // side. x is the distance from the middle, where 1 is the outline. y is the height. A point that appears
  // twice makes a sharp edge.
  const Vec2 rim[] = {{0, 1}, {0.9, 1}, {0.9, 1}, {1, 0.6}, {1, -0.6}, {0.9, -1}, {0.9, -1}, {0, -1}};
  std::vector<Ring> rings;  // copies of the outline, which shrink towards its centre
  const Vec2 centre = OutlineCentre(line);
  for (const Vec2 point : rim)
    rings.push_back({.at = Vec3(centre * (1 - point.x), half * point.y),
                     .xAxis = {1, 0, 0},
                     .yAxis = {0, 1, 0},
                     .size = point.x});
  return Sweep(rings, ReadOutline(line));
}

/// Returns the lumps of clay that the child lines describe: balls, limbs, discs and blocks. Ignores other
/// lines, such as `paint`.
Clay Builder::ReadClay(const Line& line) const {
  Clay clay;
  for (const Line& child : line.children) {
    Lump lump;
    if (child.head == "limb")
      lump.form = Lump::Form::Limb, lump.to = child.Vector("to", {0, 1, 0});
    else if (child.head == "disc")
      lump.form = Lump::Form::Disc;
    else if (child.head == "block")
      lump.form = Lump::Form::Box;
    else if (child.head != "ball")
      continue;
    child.AllowOnly({placingWords, "r to round blend carve bone"});
    lump.radius = child.Vector("r", Vec3(1));
    const float thinnest = std::min({lump.radius.x, lump.radius.y, lump.radius.z});
    if (thinnest <= 0) child.Fail("r must be above 0");
    lump.round = child.Number("round", lump.form == Lump::Form::Box ? thinnest / 3 : thinnest);
    lump.blend = std::max(child.Number("blend", line.Number("blend", 0.1f)), 1e-4f);
    lump.carve = child.Has("carve");
    const std::vector<Mat4> copies = Copies(child);
    for (std::size_t i = 0; i < copies.size(); ++i) {
      lump.transform = copies[i];
      lump.inverse = glm::inverse(copies[i]);
      // The smallest stretch of all axes, so that Lump::Distance() is rather too small than too large.
      lump.scale =
          std::min({glm::length(copies[i][0]), glm::length(copies[i][1]), glm::length(copies[i][2])});
      // The second half of the copies is mirrored, so the bones of the other side move them.
      const bool isMirrored = child.Has("mirror") && i >= copies.size() / 2;
      lump.bone = BoneOf(child, isMirrored);
      clay.lumps.push_back(lump);
    }
  }
  return clay;
}

/// Returns a closed outline: a soft curve through the points of outline=, the kit's shape that shape= names,
/// or else an oval with the radii r=.
std::vector<Vec2> Builder::ReadOutline(const Line& line) const {
  if (line.Has("outline")) return SmoothCurve(line.Points2("outline", 3), CurveSteps(line), /*closed=*/true);
  if (!line.Has("shape")) {
    const Vec2 radius = line.Vector("r", Vec3(0.1f));
    return Superellipse(SideCount(line, 16), /*square=*/2, radius);
  }
  return SmoothCurve(FindOutlineShape(line).Points2("outline", 3), CurveSteps(line), /*closed=*/true);
}

/// Returns the point from which triangles fill the line's outline. All of the outline must be visible from
/// there. Only outlines from the kit can have another centre than 0,0.
Vec2 Builder::OutlineCentre(const Line& line) const {
  const bool isFromKit = line.Has("shape") && !line.Has("outline");  // as in ReadOutline()
  return isFromKit ? Vec2(FindOutlineShape(line).Vector("centre", Vec3(0))) : Vec2(0);
}

const Line& Builder::FindOutlineShape(const Line& line) const {
  const std::string name = ResolveName(
      line.Text("shape"), [&](std::string_view other) { return kit.FindShape(other) != nullptr; });
  const Line* shape = kit.FindShape(name);
  if (!shape) line.Fail("unknown shape \"" + name + '"');
  return *shape;
}

/// Gives a part of the shape another colour. Each keyword of the line limits the painted area: `r` to an
/// ellipsoid, `above` and `below` to a range of heights, `path` to a path on the ground, `stripes` and
/// `bands` to every second stripe or band.
void Builder::PaintArea(const Line& line, int tone, float detail, Shape& shape) const {
  line.AllowOnly({placingWords, "c r above below path width stripes bands detail lift"});
  std::vector<Mat4> toAreas = Copies(line);  // inverted below: from the shape to each painted area
  for (Mat4& toArea : toAreas) toArea = glm::inverse(toArea);
  const Vec3 radius = line.Vector("r", Vec3(1e4f));
  const float thinnest = std::min({radius.x, radius.y, radius.z});
  const float lowest = line.Number("above", -1e9f), highest = line.Number("below", 1e9f);
  const float stripes = line.Number("stripes", 0), bands = line.Number("bands", 0),
              width = line.Number("width", 1);
  const std::vector<Vec2> path = line.Has("path")
                                     ? SmoothCurve(line.Points2("path"), /*steps=*/5, /*closed=*/false)
                                     : std::vector<Vec2>();
  // Returns roughly how far a point is from the area; negative inside. The keyword that limits it most
  // counts.
  const auto distanceToArea = [&](Vec3 p) {
    float distance = std::max({(glm::length(p / radius) - 1) * thinnest, lowest - p.y, p.y - highest});
    // Stripes run outwards from the y axis, and bands lie above each other. The sine is negative in every
    // second one. Its factor turns it into a rough distance.
    if (stripes > 0) distance = std::max(distance, std::sin(std::atan2(p.z, p.x) * stripes) * 0.3f);
    if (bands > 0)
      distance = std::max(distance, std::sin(p.y / bands * std::numbers::pi_v<float>) * bands / 3);
    if (path.empty()) return distance;
    // Makes the edges of the path wavy.
    const float unevenWidth = width * (1 + 0.12f * std::sin(p.x * 2.3f + p.z * 3.1f));
    return std::max(distance, DistanceToPath({p.x, p.z}, path) - unevenWidth);
  };
  shape.Paint(
      [&](Vec3 point) {
        float distance = 1e9f;
        for (const Mat4& toArea : toAreas)
          distance = std::min(distance, distanceToArea(Vec3(toArea * Vec4(point, 1))));
        return distance;
      },
      tone, line.Number("detail", detail));
}

/// Lays a mark onto the shape: a flat outline (`dab`) or a line (`stroke`). Leaves out copies that would hang
/// over an edge.
void Builder::AddMarks(const Line& line, const Shape& shape, Shape& marks) const {
  line.AllowOnly({placingWords, "c r outline shape path soft sides lift down bone rings"});
  const bool isStroke = line.head == "stroke";
  Mark mark;
  if (isStroke) {
    mark = ReadStroke(line);
  } else {
    mark.outline = ReadOutline(line);
    mark.spine.assign(mark.outline.size(), OutlineCentre(line));  // a dab's spine is a single point
  }
  const int tone = ToneOf(line);
  const float lift = line.Number("lift", 0.01f);
  const auto rings = Index(WholeNumber(line, "rings", isStroke ? 1 : 2, /*least=*/1));
  const std::vector<Mat4> copies = Copies(line);
  for (std::size_t i = 0; i < copies.size(); ++i) {
    // A mark is projected against its z axis. With `down`, this axis points up.
    const Mat4 transform = line.Has("down") ? copies[i] * Rotation(-90, {1, 0, 0}) : copies[i];
    Shape projected = ProjectMark(mark, transform, rings, lift, shape);
    if (projected.vertices.empty()) continue;  // it would hang over an edge

    // The second half of the copies is mirrored, so the bones of the other side move them.
    const bool isMirrored = line.Has("mirror") && i >= copies.size() / 2;
    const int markBone = BoneOf(line, isMirrored);
    for (Vertex& vertex : projected.vertices) {
      vertex.tone = tone;
      // Without this keyword, the mark moves with what it lies on.
      if (line.Has("bone")) vertex.bones[0] = vertex.bones[1] = markBone;
    }
    projected.Finish();
    marks.Add(projected);
  }
}

}  // namespace Pack::Model
