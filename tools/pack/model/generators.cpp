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

/// A soft box has the corners 0 to 7. Bit 0 of this number is set for corners at the positive end of the x
/// axis, bit 1 for the y axis, and bit 2 for the z axis.
bool IsAtPositiveEnd(int corner, int axis) { return corner >> axis & 1; }
/// Returns the corner at the other end of the edge that begins at this corner and follows the axis.
int CornerAtPositiveEnd(int corner, int axis) { return corner | 1 << axis; }

/// Returns the index of a corner's vertex. Each corner has three, for the three sides of the box that meet
/// there: the vertex 0 is for the side at right angles to the x axis, and so on.
Index SoftBoxVertex(int corner, int axis) { return Index(corner * 3 + axis); }

/// Each vertex belongs to a corner of a box that is smaller by `round`, and is moved outward to one side.
std::vector<Vertex> SoftBoxVertices(Vec3 half, float round) {
  std::vector<Vertex> vertices;
  for (int corner = 0; corner < 8; ++corner)
    for (int axis = 0; axis < 3; ++axis) {
      Vec3 ends(-1);  // 1 for each axis that has the corner at its positive end
      for (int i = 0; i < 3; ++i)
        if (IsAtPositiveEnd(corner, i)) ends[i] = 1;
      Vec3 normal(0);
      normal[axis] = ends[axis];
      vertices.push_back({.at = (half - round) * ends + normal * round, .normal = normal});
    }
  return vertices;
}

/// The vertices may be in any order, as Shape::Finish() turns all triangles outward.
void AddQuad(Index a, Index b, Index c, Index d, Shape& shape) {
  shape.indices.insert(shape.indices.end(), {a, b, c, a, c, d});
}

/// Adds the narrow facet along the edge of a soft box that begins at this corner and follows the axis.
void AddEdgeFacet(int corner, int axis, Shape& shape) {
  const int u = (axis + 1) % 3, v = (axis + 2) % 3;  // the axes of the two sides that meet at this edge
  const int end = CornerAtPositiveEnd(corner, axis);
  AddQuad(SoftBoxVertex(corner, u), SoftBoxVertex(end, u), SoftBoxVertex(end, v), SoftBoxVertex(corner, v),
          shape);
}

/// Adds the side of a soft box that begins at this corner and is at right angles to the axis.
void AddSide(int corner, int axis, Shape& shape) {
  const int u = (axis + 1) % 3, v = (axis + 2) % 3;  // the axes that the side's edges follow
  const int second = CornerAtPositiveEnd(corner, u), third = CornerAtPositiveEnd(second, v),
            fourth = CornerAtPositiveEnd(corner, v);
  AddQuad(SoftBoxVertex(corner, axis), SoftBoxVertex(second, axis), SoftBoxVertex(third, axis),
          SoftBoxVertex(fourth, axis), shape);
}

/// A box around the origin, with an extra facet along each edge, so that shading makes the edges look round.
Shape SoftBox(Vec3 half, float round) {
  Shape shape;
  shape.vertices = SoftBoxVertices(half, std::min({round, half.x, half.y, half.z}));
  for (int corner = 0; corner < 8; ++corner) {
    // A small triangle cuts off the corner.
    shape.indices.insert(shape.indices.end(),
                         {SoftBoxVertex(corner, 0), SoftBoxVertex(corner, 1), SoftBoxVertex(corner, 2)});
    // Edges and sides begin at the negative ends of the axes that they follow.
    for (int axis = 0; axis < 3; ++axis) {
      const bool beginsEdge = !IsAtPositiveEnd(corner, axis);
      const bool beginsSide =
          !IsAtPositiveEnd(corner, (axis + 1) % 3) && !IsAtPositiveEnd(corner, (axis + 2) % 3);
      if (beginsEdge) AddEdgeFacet(corner, axis, shape);
      if (beginsSide) AddSide(corner, axis, shape);
    }
  }
  return shape;
}

/// Makes a round shape from the outline of its right half, as if it was turned on a lathe.
Shape MakeLathe(const Line& line) {
  line.AllowOnly({placingWords, surfaceWords, "profile wide square sides soft cell"});
  const std::vector<Vec2> profile = SmoothCurve(line.Points2("profile"), CurveSteps(line), /*closed=*/false);
  const std::vector<Vec2> section =
      Superellipse(SideCount(line, 16), line.Number("square", 2), line.Vector("wide", Vec3(1)));
  return Sweep(UprightRings(profile), section);
}

/// Makes a tube along a path. RingsAlong() gives it round ends.
Shape MakeTube(const Line& line) {
  line.AllowOnly({placingWords, surfaceWords, "path r flat sides soft cell"});
  const std::vector<Vec3> path = line.Points3("path");
  const std::vector<float> radii = ReadRadii(line);
  const bool isStraight = path.size() == 2 && radii.size() <= 2;
  const int steps = isStraight ? 1 : CurveSteps(line);
  const int sides = SideCount(line, std::ranges::max(radii) > 0.06f ? 8 : 5);  // thin tubes need fewer
  return Sweep(RingsAlong(SmoothCurve(path, steps, /*closed=*/false), radii),
               Oval(sides, {line.Number("flat", 1), 1}));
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
  Shape ball = Sweep(UprightRings(profile), Oval(sides, Vec2(1)));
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

/// The area that a `paint` line colours. Each keyword of the line limits this area.
struct PaintedArea {
  explicit PaintedArea(const Line& line);
  /// Returns roughly how far the point is from the area; negative inside.
  float Distance(Vec3 point) const;

  Vec3 radius;             // of an ellipsoid around 0,0,0
  float lowest, highest;   // a range of heights
  float stripes;           // paints this many stripes, which run outwards from the y axis; 0: no stripes
  float bandHeight;        // paints every second of the bands that lie above each other; 0: no bands
  std::vector<Vec2> path;  // a path on the ground; empty: no path
  float pathWidth;         // from the middle of the path to each side
};

PaintedArea::PaintedArea(const Line& line)
    : radius(line.Vector("r", Vec3(1e4f))),
      lowest(line.Number("above", -1e9f)),
      highest(line.Number("below", 1e9f)),
      stripes(line.Number("stripes", 0)),
      bandHeight(line.Number("bands", 0)),
      pathWidth(line.Number("width", 1)) {
  if (line.Has("path")) path = SmoothCurve(line.Points2("path"), /*steps=*/5, /*closed=*/false);
}

float PaintedArea::Distance(Vec3 p) const {
  // A point is only inside the area if it is inside all limits. So the largest distance counts.
  const float toEllipsoid = (glm::length(p / radius) - 1) * std::min({radius.x, radius.y, radius.z});
  float distance = std::max({toEllipsoid, lowest - p.y, p.y - highest});
  // The sine is negative in every second stripe or band. Its factor turns it into a rough distance.
  if (stripes > 0) distance = std::max(distance, std::sin(std::atan2(p.z, p.x) * stripes) * 0.3f);
  if (bandHeight > 0)
    distance = std::max(distance, std::sin(p.y / bandHeight * std::numbers::pi_v<float>) * bandHeight / 3);
  if (!path.empty()) {
    const float unevenWidth = pathWidth * (1 + 0.12f * std::sin(p.x * 2.3f + p.z * 3.1f));  // wavy edges
    distance = std::max(distance, DistanceToPath({p.x, p.z}, path) - unevenWidth);
  }
  return distance;
}

/// A flat mark: its outline, and its spine, which is the middle of a dab or the line that a stroke follows.
/// Triangles fill the space between them. For this, each point of the outline has its own point on the spine.
struct Mark {
  std::vector<Vec2> outline, spine;
};

Mark MakeDab(std::vector<Vec2> outline, Vec2 centre) {
  const std::size_t count = outline.size();
  return {.outline = std::move(outline), .spine = std::vector(count, centre)};
}

/// Reads a `stroke`: a line along path=, which is as wide as its radii r= say.
Mark ReadStroke(const Line& line) {
  const std::vector<Ring> rings =
      RingsAlong(SmoothCurve(line.Points3("path"), CurveSteps(line), /*closed=*/false), ReadRadii(line));
  Mark mark;
  // The outline follows one side of the path, and comes back along the other. The spine stays in the middle.
  for (const Ring& ring : rings) {
    mark.outline.emplace_back(ring.at + ring.xAxis * ring.size);
    mark.spine.emplace_back(ring.at);
  }
  for (auto ring = rings.rbegin(); ring != rings.rend(); ++ring) {
    mark.outline.emplace_back(ring->at - ring->xAxis * ring->size);
    mark.spine.emplace_back(ring->at);
  }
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
/// triangles if the mark would hang over an edge. `triangleRows` counts the rows of triangles between the
/// mark's spine, which is the line or point in its middle, and its outline.
Shape ProjectMark(const Mark& mark, const Mat4& transform, Index triangleRows, float lift,
                  const Shape& surface) {
  const Vec3 direction = -glm::normalize(Vec3(transform[2]));
  float radius = 0;
  for (const Vec2 point : mark.outline)
    radius = std::max(radius, glm::length(Vec3(transform * Vec4(point, 0, 0))));
  // To save time, search only the triangles near the line on which the mark's middle moves.
  const Shape near = TrianglesNearLine(surface, Vec3(transform[3]), direction, radius);
  Shape projected;
  const auto count = Index(mark.outline.size());
  // Project the points row by row: first the spine, then those between it and the outline, last the outline.
  for (Index row = 0; row <= triangleRows; ++row)
    for (Index i = 0; i < count; ++i) {
      const Vec2 point = glm::mix(mark.spine[i], mark.outline[i], float(row) / float(triangleRows));
      auto vertex = near.Raycast(Vec3(transform * Vec4(point, 0, 1)), direction);
      // The mark misses the surface here, or the surface is too steep.
      if (!vertex || glm::dot(vertex->normal, direction) > -0.2f) return {};
      // If this point is far from the first one, the mark would hang over an edge.
      const bool isFirst = projected.vertices.empty();
      if (!isFirst && glm::distance(vertex->at, projected.vertices[0].at) > radius * 4) return {};
      vertex->at += vertex->normal * lift;
      projected.vertices.push_back(*vertex);
      if (row == triangleRows) continue;
      // Two triangles connect this point and the next one in the row to the next row.
      const Index a = row * count + i, b = row * count + (i + 1) % count;
      projected.indices.insert(projected.indices.end(), {a, a + count, b + count, a, b + count, b});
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
  Shape shape = isClay ? clay.MakeSurface(cell) : MakeGeometricShape(line);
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
Shape Builder::MakeGeometricShape(const Line& line) const {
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
  if (line.Has("shape"))
    return SmoothCurve(FindOutlineShape(line).Points2("outline", 3), CurveSteps(line), /*closed=*/true);
  const Vec2 radius = line.Vector("r", Vec3(0.1f));
  return Oval(SideCount(line, 16), radius);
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

/// Gives a part of the shape another colour. At the border of this part, triangles are divided until their
/// sides are about as long as `detail`, or as the line's own detail=.
void Builder::PaintArea(const Line& line, int tone, float detail, Shape& shape) const {
  // `lift` is only for `cover` lines, which also select an area of the ground with this function.
  line.AllowOnly({placingWords, "c r above below path width stripes bands detail lift"});
  std::vector<Mat4> toCopies;  // from the shape to each copy of the area
  for (const Mat4& copy : Copies(line)) toCopies.push_back(glm::inverse(copy));
  const PaintedArea area(line);
  const auto distanceToNearestCopy = [&](Vec3 point) {
    float distance = 1e9f;
    for (const Mat4& toCopy : toCopies)
      distance = std::min(distance, area.Distance(Vec3(toCopy * Vec4(point, 1))));
    return distance;
  };
  shape.Paint(distanceToNearestCopy, tone, line.Number("detail", detail));
}

/// Lays a mark onto the shape: a flat outline (`dab`) or a line (`stroke`). Leaves out copies that would hang
/// over an edge.
void Builder::AddMarks(const Line& line, const Shape& shape, Shape& marks) const {
  line.AllowOnly({placingWords, "c r outline shape path soft sides lift down bone rings"});
  const bool isStroke = line.head == "stroke";
  const Mark mark = isStroke ? ReadStroke(line) : MakeDab(ReadOutline(line), OutlineCentre(line));
  const int tone = ToneOf(line);
  const float lift = line.Number("lift", 0.01f);
  const auto triangleRows = Index(WholeNumber(line, "rings", isStroke ? 1 : 2, /*least=*/1));
  const std::vector<Mat4> copies = Copies(line);
  for (std::size_t i = 0; i < copies.size(); ++i) {
    // ProjectMark() moves the mark against its z axis until it meets the shape. With `down`, this axis points
    // up, so the mark moves down.
    const Mat4 transform = line.Has("down") ? copies[i] * Rotation(-90, {1, 0, 0}) : copies[i];
    Shape projected = ProjectMark(mark, transform, triangleRows, lift, shape);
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
