// The part of the builder that makes surfaces, paints them and puts marks on them.
#include <cmath>
#include <numbers>

#include "pack/model/builder.h"
#include "pack/model/copies.h"
#include "pack/model/sweep.h"

namespace Pack::Model {

namespace {

constexpr std::string_view surfaceWords = "c bone drop on facet error";
constexpr float maxClayCells = 2e7f;

int ReadWholeNumber(const TextLine& line, std::string_view key, int otherwise, int least) {
  const float number = line.Number(key, float(otherwise));
  if (number < float(least) || number > 200)
    line.Fail(std::string(key) + " must be from " + std::to_string(least) + " to 200");
  return int(number);
}

/// How many points a curve gets for each point that the line gives.
int CurveSteps(const TextLine& line) { return ReadWholeNumber(line, "soft", 3, /*least=*/1); }
/// How many corners the cross-section of a round shape has.
int SideCount(const TextLine& line, int otherwise) {
  return ReadWholeNumber(line, "sides", otherwise, /*least=*/3);
}

std::vector<float> ReadRadii(const TextLine& line) {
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
/// there. `sideAxis` says which side: 0 for the one at right angles to the x axis, and so on.
Index SoftBoxVertex(int corner, int sideAxis) { return Index(corner * 3 + sideAxis); }

/// Each vertex belongs to a corner of a box that is smaller by `round`, and is moved outward to one side.
std::vector<Vertex> SoftBoxVertices(Vec3 halfSize, float round) {
  std::vector<Vertex> vertices;
  for (int corner = 0; corner < 8; ++corner)
    for (int axis = 0; axis < 3; ++axis) {
      Vec3 ends(-1);  // 1 for each axis that has the corner at its positive end
      for (int i = 0; i < 3; ++i)
        if (IsAtPositiveEnd(corner, i)) ends[i] = 1;
      Vec3 normal(0);
      normal[axis] = ends[axis];
      vertices.push_back({.at = (halfSize - round) * ends + normal * round, .normal = normal});
    }
  return vertices;
}

/// The vertices may be in any order, as Shape::TurnTrianglesOutward() corrects it.
void AddQuad(Index a, Index b, Index c, Index d, Shape& shape) {
  shape.indices.insert(shape.indices.end(), {a, b, c, a, c, d});
}

/// Adds the small triangle between the three sides that meet at this corner of a soft box.
void AddCornerFacet(int corner, Shape& shape) {
  shape.indices.insert(shape.indices.end(),
                       {SoftBoxVertex(corner, 0), SoftBoxVertex(corner, 1), SoftBoxVertex(corner, 2)});
}

/// Whether an edge of the soft box begins at this corner and follows the axis.
bool BeginsEdge(int corner, int axis) { return !IsAtPositiveEnd(corner, axis); }
/// Adds the narrow facet along the edge of a soft box that begins at this corner and follows the axis.
void AddEdgeFacet(int corner, int axis, Shape& shape) {
  const int u = (axis + 1) % 3, v = (axis + 2) % 3;  // the axes of the two sides that meet at this edge
  const int end = CornerAtPositiveEnd(corner, axis);
  AddQuad(SoftBoxVertex(corner, u), SoftBoxVertex(end, u), SoftBoxVertex(end, v), SoftBoxVertex(corner, v),
          shape);
}

/// Whether the side at right angles to the axis begins at this corner. Of the side's four corners, this is
/// the one with the lowest coordinates.
bool BeginsSide(int corner, int axis) {
  return !IsAtPositiveEnd(corner, (axis + 1) % 3) && !IsAtPositiveEnd(corner, (axis + 2) % 3);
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
Shape SoftBox(Vec3 halfSize, float round) {
  Shape shape;
  shape.vertices = SoftBoxVertices(halfSize, std::min({round, halfSize.x, halfSize.y, halfSize.z}));
  for (int corner = 0; corner < 8; ++corner) {
    AddCornerFacet(corner, shape);
    // Each edge and each side begins at only one corner, so this adds it once.
    for (int axis = 0; axis < 3; ++axis) {
      if (BeginsEdge(corner, axis)) AddEdgeFacet(corner, axis, shape);
      if (BeginsSide(corner, axis)) AddSide(corner, axis, shape);
    }
  }
  return shape;
}

/// Makes a round shape from the outline of its right half, as if it was turned on a lathe.
Shape MakeLathe(const TextLine& line) {
  line.AllowOnly({placingWords, surfaceWords, "profile wide square sides soft cell"});
  const std::vector<Vec2> profile = SmoothCurve(line.Points2("profile"), CurveSteps(line), /*closed=*/false);
  const std::vector<Vec2> section =
      Superellipse(SideCount(line, 16), line.Number("square", 2), line.Vector("wide", Vec3(1)));
  return Sweep(UprightRings(profile), section);
}

/// Makes a tube along a path. RingsAlong() gives it round ends.
Shape MakeTube(const TextLine& line) {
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
Shape MakeSphere(const TextLine& line) {
  line.AllowOnly({placingWords, surfaceWords, "r sides cell"});
  const Vec3 radius = line.Vector("r", Vec3(1));
  const float largest = std::max({radius.x, radius.y, radius.z});
  const int sides = SideCount(line, largest > 0.3f ? 16 : largest > 0.12f ? 10 : 7);
  std::vector<Vec2> profile;  // half a circle from the bottom to the top; both ends have the radius 0
  const int last = sides / 2 + 1;
  for (int i = 0; i <= last; ++i) {
    const float angle = std::numbers::pi_v<float> * float(i) / float(last);
    const bool isEnd = i == 0 || i == last;
    profile.emplace_back(isEnd ? 0 : std::sin(angle), -std::cos(angle));
  }
  Shape ball = Sweep(UprightRings(profile), Oval(sides, Vec2(1)));
  for (Vertex& vertex : ball.vertices) vertex.normal = vertex.at;  // as the ball has the radius 1
  Shape stretched;
  stretched.Add(ball, Mat4(Vec4(radius.x, 0, 0, 0), Vec4(0, radius.y, 0, 0), Vec4(0, 0, radius.z, 0),
                           Vec4(0, 0, 0, 1)));
  return stretched;
}

Shape MakeBox(const TextLine& line) {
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
  explicit PaintedArea(const TextLine& line);
  /// Returns roughly how far the point is from the nearest copy of the area; negative inside.
  float Distance(Vec3 point) const;
  /// The same for a single copy. `point` is relative to this copy.
  float DistanceToCopy(Vec3 point) const;

  std::vector<Mat4> toCopies;  // turn a point of the shape into one relative to each copy
  Vec3 radius;                 // of an ellipsoid around 0,0,0
  float lowest, highest;       // a range of heights
  float stripes;               // paints this many stripes, which run outwards from the y axis; 0: no stripes
  float bandHeight;            // paints every second of the bands that lie above each other; 0: no bands
  std::vector<Vec2> path;      // a path on the ground; empty: no path
  float pathWidth;             // from the middle of the path to each side
};

PaintedArea::PaintedArea(const TextLine& line)
    : radius(line.Vector("r", Vec3(1e4f))),
      lowest(line.Number("above", -1e9f)),
      highest(line.Number("below", 1e9f)),
      stripes(line.Number("stripes", 0)),
      bandHeight(line.Number("bands", 0)),
      pathWidth(line.Number("width", 1)) {
  for (const Mat4& copy : Copies(line)) toCopies.push_back(glm::inverse(copy));
  if (line.Has("path")) path = SmoothCurve(line.Points2("path"), /*steps=*/5, /*closed=*/false);
}

float PaintedArea::Distance(Vec3 point) const {
  float distance = 1e9f;
  for (const Mat4& toCopy : toCopies)
    distance = std::min(distance, DistanceToCopy(Vec3(toCopy * Vec4(point, 1))));
  return distance;
}

float PaintedArea::DistanceToCopy(Vec3 p) const {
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

/// A point on the outline of a flat mark, and its partner on the mark's spine: the middle of a dab, or the
/// line that a stroke follows. Triangles fill the space between them.
struct MarkPoint {
  Vec2 onOutline, onSpine;
};
using Mark = std::vector<MarkPoint>;

Mark MakeDab(const std::vector<Vec2>& outline, Vec2 centre) {
  Mark mark;
  for (const Vec2 point : outline) mark.push_back({.onOutline = point, .onSpine = centre});
  return mark;
}

/// Reads a `stroke`: a line along path=, which is as wide as its radii r= say. Each point of its outline also
/// gets the point of the path beside it, as triangles will fill the space between the two.
Mark ReadStroke(const TextLine& line) {
  const std::vector<Ring> rings =
      RingsAlong(SmoothCurve(line.Points3("path"), CurveSteps(line), /*closed=*/false), ReadRadii(line));
  Mark mark;
  // The outline follows one side of the path, and comes back along the other.
  for (const Ring& ring : rings)
    mark.push_back({.onOutline = Vec2(ring.at + ring.xAxis * ring.size), .onSpine = Vec2(ring.at)});
  for (auto ring = rings.rbegin(); ring != rings.rend(); ++ring)
    mark.push_back({.onOutline = Vec2(ring->at - ring->xAxis * ring->size), .onSpine = Vec2(ring->at)});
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

/// Returns how far the mark reaches from the place to which `transform` moves its middle.
float ReachOf(const Mark& mark, const Mat4& transform) {
  float reach = 0;
  for (const MarkPoint& point : mark)
    reach = std::max(reach, glm::length(Vec3(transform * Vec4(point.onOutline, 0, 0))));
  return reach;
}

/// Returns how many rows of triangles lie around the middle of a mark, like rings.
Index TriangleRowsOf(const TextLine& markLine) {
  const int usualRows = markLine.head == "stroke" ? 1 : 2;
  return Index(ReadWholeNumber(markLine, "rings", usualRows, /*least=*/1));
}

/// Projects the mark onto the surface, against the z axis of `transform`, and lifts it a little. Returns no
/// triangles if the mark would hang over an edge. Makes `triangleRows` rows of triangles between the mark's
/// spine and its outline.
Shape ProjectMark(const Mark& mark, const Mat4& transform, Index triangleRows, float lift,
                  const Shape& surface) {
  const Vec3 direction = -glm::normalize(Vec3(transform[2]));
  const float reach = ReachOf(mark, transform);
  // To save time, search only the triangles near the line on which the mark's middle moves.
  const Shape near = TrianglesNearLine(surface, Vec3(transform[3]), direction, reach);
  Shape projected;
  // Project the points row by row: first the spine, then those between it and the outline, last the outline.
  for (Index row = 0; row <= triangleRows; ++row)
    for (const MarkPoint& markPoint : mark) {
      const Vec2 point = glm::mix(markPoint.onSpine, markPoint.onOutline, float(row) / float(triangleRows));
      auto vertex = near.Raycast(Vec3(transform * Vec4(point, 0, 1)), direction);
      // The mark misses the surface here, or the surface is too steep.
      if (!vertex || glm::dot(vertex->normal, direction) > -0.2f) return {};
      // If this point is far from the first one, the mark would hang over an edge.
      const bool isFirst = projected.vertices.empty();
      if (!isFirst && glm::distance(vertex->at, projected.vertices[0].at) > reach * 4) return {};
      vertex->at += vertex->normal * lift;
      projected.vertices.push_back(*vertex);
    }
  for (Index row = 0; row < triangleRows; ++row) ConnectToNextRing(row, mark.size(), projected);
  projected.TurnTrianglesOutward();
  projected.SetOutlineDirections();
  return projected;
}

/// Returns the form of the lump of clay that a line describes. Returns nullopt for other lines.
std::optional<Lump::Form> LumpForm(const TextLine& line) {
  if (line.head == "ball") return Lump::Form::Ball;
  if (line.head == "limb") return Lump::Form::Limb;
  if (line.head == "disc") return Lump::Form::Disc;
  if (line.head == "block") return Lump::Form::Box;
  return std::nullopt;
}

/// Fails if the model's text has a line below a surface that is neither paint nor a lump of clay.
void CheckIsPartOfSurface(const TextLine& line, const TextLine& surfaceLine) {
  const bool isPaint = line.head == "paint";
  const bool isLumpOfClay = surfaceLine.head == "clay" && LumpForm(line).has_value();
  if (!isPaint && !isLumpOfClay) line.Fail("unexpected \"" + line.head + "\" below " + surfaceLine.head);
}

/// Reads a lump of clay, but not its place and its bone, as these differ between its copies. `clayLine` is
/// the line above, which can set `blend` for all lumps.
Lump ReadLump(const TextLine& line, Lump::Form form, const TextLine& clayLine) {
  line.AllowOnly({placingWords, "r to round blend carve bone"});
  Lump lump{.form = form, .radius = line.Vector("r", Vec3(1))};
  if (form == Lump::Form::Limb) lump.to = line.Vector("to", {0, 1, 0});
  const float thinnest = std::min({lump.radius.x, lump.radius.y, lump.radius.z});
  if (thinnest <= 0) line.Fail("r must be above 0");
  // How round its edges are.
  lump.round = line.Number("round", form == Lump::Form::Box ? thinnest / 3 : thinnest);
  // How softly it flows into the lumps before it.
  lump.blend = std::max(line.Number("blend", clayLine.Number("blend", 0.1f)), 1e-4f);
  lump.carve = line.Has("carve");  // cuts a hole into them instead
  return lump;
}

/// Returns a copy of the lump at this place.
Lump PlaceLump(Lump lump, const Mat4& transform) {
  lump.transform = transform;
  lump.inverse = glm::inverse(transform);
  // The smallest stretch of all axes, so that Lump::Distance() is rather too small than too large.
  lump.scale = std::min({glm::length(transform[0]), glm::length(transform[1]), glm::length(transform[2])});
  return lump;
}

/// Reports clay without lumps, and cells that are so small that the clay would need too many.
void CheckSize(const Clay& clay, float cell, const TextLine& line) {
  if (clay.Box().Empty()) line.Fail("clay needs a ball, limb, disc or block below it");
  const Vec3 cells = clay.Box().Size() / cell;
  if (cell <= 0 || cells.x * cells.y * cells.z > maxClayCells)
    line.Fail("cell is too small for the size of this shape");
}

/// Returns the transforms of a mark's copies. ProjectMark() moves each copy against its z axis until it meets
/// the shape: backwards, or downwards if the line has `down`.
std::vector<Mat4> MarkCopies(const TextLine& line) {
  std::vector<Mat4> copies = Copies(line);
  if (line.Has("down"))
    for (Mat4& copy : copies) copy = copy * Rotation(-90, {1, 0, 0});  // turns the z axis up
  return copies;
}

/// Returns about how long the sides of a surface's triangles are.
float CellSize(const TextLine& line) { return line.Number("cell", 0.2f); }

void SetTone(int tone, Shape& shape) {
  for (Vertex& vertex : shape.vertices) vertex.tone = tone;
}

}  // namespace

/// Makes the surface that the line describes, with what its child lines paint and lay on it.
Shape Builder::GenerateSurface(const TextLine& line) {
  Shape shape;
  if (line.head == "clay") {
    const Clay clay = ReadClay(line);
    CheckSize(clay, CellSize(line), line);
    shape = clay.MakeSurface(CellSize(line));
    SimplifyAndPaint(line, shape);
    AttachClayToBones(clay, shape);
  } else {
    shape = MakeGeometricShape(line);
    SimplifyAndPaint(line, shape);
    SetBone(currentBone, shape);
  }
  shape.Add(MakeMarks(line, shape));
  return shape;
}

/// Gives a new surface its final triangles and its colours.
void Builder::SimplifyAndPaint(const TextLine& line, Shape& shape) const {
  shape.TurnTrianglesOutward();
  shape.SetOutlineDirections();
  Simplify(shape, /*maxError=*/line.Number("error", 0));
  if (line.Has("facet")) shape.Facet(/*jitter=*/line.Number("facet", 0));  // flat triangles, as on rock
  SetTone(ToneOf(line), shape);
  for (const TextLine& child : line.children)
    if (child.head == "paint") PaintArea(child, ToneOf(child), /*detail=*/CellSize(line) * 0.6f, shape);
}

/// Makes a lathe, tube, sphere, box or slab. It has no colours yet.
Shape Builder::MakeGeometricShape(const TextLine& line) const {
  CurveSteps(line);  // reports a wrong soft= even if this shape doesn't need it
  if (line.head == "lathe") return MakeLathe(line);
  if (line.head == "tube") return MakeTube(line);
  if (line.head == "sphere") return MakeSphere(line);
  if (line.head == "box") return MakeBox(line);
  return MakeSlab(line);
}

/// Makes a flat board with the outline that the line sets.
Shape Builder::MakeSlab(const TextLine& line) const {
  line.AllowOnly({placingWords, surfaceWords, "outline shape r thick soft cell"});
  const float halfThickness = line.Number("thick", 0.1f) / 2;
  // The board's profile, from the middle of its upper side over the rounded rim to the middle of its lower
  // side. x is the distance from the middle, where 1 is the outline. y is the height. A point that appears
  // twice makes a sharp edge.
  const Vec2 rim[] = {{0, 1}, {0.9, 1}, {0.9, 1}, {1, 0.6}, {1, -0.6}, {0.9, -1}, {0.9, -1}, {0, -1}};
  std::vector<Ring> rings;  // copies of the outline, which shrink towards its centre
  const Vec2 centre = OutlineCentre(line);
  for (const Vec2 point : rim)
    rings.push_back({.at = Vec3(centre * (1 - point.x), halfThickness * point.y),
                     .xAxis = {1, 0, 0},
                     .yAxis = {0, 1, 0},
                     .size = point.x});
  return Sweep(rings, ReadOutline(line));
}

/// Returns the lumps of clay that the child lines describe: balls, limbs, discs and blocks.
Clay Builder::ReadClay(const TextLine& line) const {
  line.AllowOnly({placingWords, surfaceWords, "cell blend"});
  Clay clay;
  for (const TextLine& child : line.children) {
    const std::optional<Lump::Form> form = LumpForm(child);
    if (!form) continue;  // another line, such as `paint`
    const Lump lump = ReadLump(child, *form, line);
    const std::vector<Mat4> copies = Copies(child);
    for (std::size_t i = 0; i < copies.size(); ++i) {
      Lump copy = PlaceLump(lump, copies[i]);
      copy.bone = BoneOf(child, IsMirrored(child, i, copies.size()));
      clay.lumps.push_back(copy);
    }
  }
  return clay;
}

/// Attaches each vertex to the bones that move the lumps near it.
void Builder::AttachClayToBones(const Clay& clay, Shape& shape) const {
  SetBone(currentBone, shape);
  const bool hasOtherBones =
      std::ranges::any_of(clay.lumps, [&](const Lump& lump) { return lump.bone != currentBone; });
  if (!hasOtherBones) return;  // the current bone moves all of the clay
  for (Vertex& vertex : shape.vertices) clay.AttachToBones(vertex);
}

/// Returns a closed outline: a soft curve through the points of outline=, the kit's shape that shape= names,
/// or else an oval with the radii r=.
std::vector<Vec2> Builder::ReadOutline(const TextLine& line) const {
  if (line.Has("outline")) return SmoothCurve(line.Points2("outline", 3), CurveSteps(line), /*closed=*/true);
  if (line.Has("shape"))
    return SmoothCurve(FindOutlineShape(line).Points2("outline", 3), CurveSteps(line), /*closed=*/true);
  const Vec2 radius = line.Vector("r", Vec3(0.1f));
  return Oval(SideCount(line, 16), radius);
}

/// Returns the point from which triangles fill the line's outline. All of the outline must be visible from
/// there. Only outlines from the kit can have another centre than 0,0.
Vec2 Builder::OutlineCentre(const TextLine& line) const {
  const bool isFromKit = line.Has("shape") && !line.Has("outline");  // as in ReadOutline()
  return isFromKit ? Vec2(FindOutlineShape(line).Vector("centre", Vec3(0))) : Vec2(0);
}

const TextLine& Builder::FindOutlineShape(const TextLine& line) const {
  const std::string name = ResolveName(
      line.Text("shape"), [&](std::string_view other) { return kit.FindShape(other) != nullptr; });
  const TextLine* shape = kit.FindShape(name);
  if (!shape) line.Fail("unknown shape \"" + name + '"');
  return *shape;
}

/// Gives a part of the shape another colour: the part that a line such as `paint r=0.2 below=1` describes. At
/// its border, triangles are divided until their sides are about as long as `detail`, or as the line's own
/// detail=.
void Builder::PaintArea(const TextLine& line, int tone, float detail, Shape& shape) const {
  // `lift` is only for `cover` lines, which also select an area of the ground with this function.
  line.AllowOnly({placingWords, "c r above below path width stripes bands detail lift"});
  const PaintedArea area(line);
  const auto distanceToArea = [&](Vec3 point) { return area.Distance(point); };
  shape.Paint(distanceToArea, tone, line.Number("detail", detail));
}

/// Makes the flat marks on a surface, such as eyes. In the model's text, they have lines of their own below
/// the surface's line.
Shape Builder::MakeMarks(const TextLine& surfaceLine, const Shape& surface) const {
  Shape marks;
  for (const TextLine& child : surfaceLine.children) {
    const bool isMark = child.head == "dab" || child.head == "stroke";
    if (isMark)
      AddMarkCopies(child, surface, marks);
    else
      CheckIsPartOfSurface(child, surfaceLine);  // the surface itself already has its paint and its clay
  }
  return marks;
}

/// Lays a flat mark, such as an eye, onto the surface, once for each copy that its line asks for. Leaves out
/// copies that would hang over an edge of the surface.
void Builder::AddMarkCopies(const TextLine& markLine, const Shape& surface, Shape& marks) const {
  markLine.AllowOnly({placingWords, "c r outline shape path soft sides lift down bone rings"});
  const bool isStroke = markLine.head == "stroke";  // a line, such as a mouth; else a filled outline
  const Mark mark = isStroke ? ReadStroke(markLine) : MakeDab(ReadOutline(markLine), OutlineCentre(markLine));
  const int colour = ToneOf(markLine);
  const float lift = markLine.Number("lift", 0.01f);  // distance from the surface
  const std::vector<Mat4> copies = MarkCopies(markLine);
  for (std::size_t i = 0; i < copies.size(); ++i) {
    Shape copy = ProjectMark(mark, copies[i], TriangleRowsOf(markLine), lift, surface);
    if (copy.vertices.empty()) continue;  // it would hang over an edge
    SetTone(colour, copy);
    // Without bone=, the mark moves with the surface below it.
    if (markLine.Has("bone")) SetBone(BoneOf(markLine, IsMirrored(markLine, i, copies.size())), copy);
    marks.Add(copy);
  }
}

}  // namespace Pack::Model
