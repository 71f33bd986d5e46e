#include "game/ui/rendering/line_2d.h"

#include <optional>

namespace Vexo::Line2D {

using Engine::Vec2, Engine::Vec3;
ENGINE_REGISTER(Line2DRenderer);

/// Returns 0,0,0 for a vector that is too short to have a direction.
static Vec3 Normalised(Vec3 v) {
  const float length = glm::length(v);
  return length > 1e-5f ? v / length : Vec3(0);
}
/// Turns the vector by 90 degrees, so that it points across a line with this direction.
static Vec3 Across(Vec3 direction) { return {-direction.y, direction.x, direction.z}; }
/// Two pieces of a line meet in a slanted cut, the mitre, which runs from one edge of the line to the other.
/// Returns the mitre as a vector. Returns nothing if the bend is so sharp that the mitre would reach beyond
/// the next piece. `mitreDirection` and `previousDirection` have the length 1.
static std::optional<Vec3> FitMitre(Vec3 mitreDirection, Vec3 previousDirection, float width,
                                    float nextLength) {
  // Cosine and sine of the angle between the mitre and the previous piece: 90 degrees in a straight line.
  const float cosine = glm::dot(mitreDirection, previousDirection);
  const float sine = std::sqrt(std::max(0.f, 1 - cosine * cosine));
  if (sine <= 1e-5f) return {};  // the next piece turns back
  // How far the mitre reaches along the next piece, on the inner side of the bend.
  const float reach = std::abs(cosine) * glm::length(mitreDirection) * width / sine / 2;
  return nextLength > reach ? std::optional(mitreDirection * (width / sine)) : std::nullopt;
}
static float FlatDistance(Vec3 a, Vec3 b) { return glm::distance(Vec2(a), Vec2(b)); }

/// Lets the line begin or end with an edge straight across it. `end` is its first or last point.
static void SetTangentAndNormal(Line2DPoint& end) {
  end.tangent = Normalised(Across(end.direction));
  end.normal = end.tangent * end.width;
}

/// Joins the two pieces that meet at `point`. Returns false if their bend is too sharp for that.
static bool JoinPieces(const Line2DPoint& previous, Line2DPoint& point, const Line2DPoint& next,
                       bool straightTangent) {
  point.direction = Normalised(next.pos - point.pos);
  const Vec3 mitreDirection = Normalised(Across(previous.direction + point.direction));
  const Vec3 smoothedTangent = Normalised(Normalised(Across(point.direction)) + previous.tangent);
  point.tangent = straightTangent ? mitreDirection : smoothedTangent;
  const float nextLength = glm::distance(next.pos, point.pos);
  const auto mitre = FitMitre(mitreDirection, previous.direction, point.width, nextLength);
  if (mitre) point.normal = *mitre;
  return mitre.has_value();
}

/// Makes this the last point, with an edge straight across the piece before it.
static void EndLineAt(std::vector<Line2DPoint>& points, std::size_t index) {
  const Vec3 previousDirection = points[index - 1].direction;
  points[index].direction = -previousDirection;  // back along the line, as no piece follows
  points[index].normal = Normalised(Across(previousDirection)) * points[index].width;
  points.resize(index + 1);
}

// Computes each point's direction, tangent and normal. Ends the line at the first bend that is too sharp to
// join its pieces.
void Line2DMeshBuffer::FindJoints(std::vector<Line2DPoint>& points, bool straightTangent) {
  points[0].direction = Normalised(points[1].pos - points[0].pos);
  SetTangentAndNormal(points[0]);
  for (std::size_t i = 1; i + 1 < points.size(); ++i) {
    const bool joined = JoinPieces(points[i - 1], points[i], points[i + 1], straightTangent);
    if (!joined) return EndLineAt(points, i);
  }
  points.back().direction = points[points.size() - 2].direction;
  SetTangentAndNormal(points.back());
}

// Each piece gets four corners. `localSpace` converts points in world space; null leaves them as they are.
void Line2DMeshBuffer::UpdateVertices(const std::vector<Line2DPoint>& points, float widthMultiplier,
                                      const Engine::Transform* localSpace) {
  vertices.clear();
  triangles.clear();
  rightEdgePointDistances.assign(1, 0);
  leftEdgePointDistances.assign(1, 0);
  for (std::size_t i = 0; i + 1 < points.size(); ++i) {
    const int first = static_cast<int>(vertices.size());
    for (const Line2DPoint* point : {&points[i], &points[i + 1]})
      for (float side : {0.5f, -0.5f}) {
        const Vec3 vertex = point->pos + point->normal * (side * widthMultiplier);
        vertices.push_back(localSpace ? localSpace->PointToLocal(vertex) : vertex);
      }
    triangles.insert(triangles.end(), {first, first + 2, first + 1, first + 2, first + 3, first + 1});
    const Vec3* corners = &vertices[std::size_t(first)];
    rightEdgePointDistances.push_back(rightEdgePointDistances.back() + FlatDistance(corners[0], corners[2]));
    leftEdgePointDistances.push_back(leftEdgePointDistances.back() + FlatDistance(corners[1], corners[3]));
  }
}

// Repeats the texture along each piece.
void Line2DMeshBuffer::UpdateUVs(const Look& look) {
  uvs.clear();
  for (std::size_t piece = 0; piece < PieceCount(); ++piece) {
    const float repeats = piece == 0 ? look.tilingV : RepeatsAfterFirstPiece(look);
    uvs.insert(uvs.end(), {Vec2(0, 0), Vec2(1, 0), Vec2(0, repeats), Vec2(1, repeats)});
  }
}

// Returns how many times the texture repeats along the second piece, and along each piece after that: tilingV
// times uvAdjuster, times the ratio of the first piece's edges. These differ in length if a bend follows.
float Line2DMeshBuffer::RepeatsAfterFirstPiece(const Look& look) const {
  const float rightLength = rightEdgePointDistances[1], leftLength = leftEdgePointDistances[1];
  return rightLength > 0 ? look.tilingV * (look.uvAdjuster / rightLength * leftLength) : look.tilingV;
}

// Sets the second UVs of all pieces. Their Y runs along the line, from 0 at its start to 1 at its end. Their
// X runs across the line, from 0 at one edge to 1 at the other.
void Line2DMeshBuffer::ResetUV2() {
  const auto& distancesFromStart = leftEdgePointDistances;  // one for each point of the line
  uvs2.clear();
  for (std::size_t piece = 0; piece < PieceCount(); ++piece) {
    const float lineLength = distancesFromStart.back() > 0 ? distancesFromStart.back() : 1;
    const float startValueY = distancesFromStart[piece] / lineLength;
    const float endValueY = distancesFromStart[piece + 1] / lineLength;
    UpdateUV2(piece, startValueY, endValueY, /*startValueX=*/0, /*endValueX=*/1);
  }
}

void Line2DMeshBuffer::UpdateUV2(std::size_t piece, float startValueY, float endValueY, float startValueX,
                                 float endValueX) {
  uvs2.resize(vertices.size());
  const std::size_t corner = piece * 4;
  uvs2.at(corner) = {startValueX, startValueY};
  uvs2.at(corner + 1) = {endValueX, startValueY};
  uvs2.at(corner + 2) = {startValueX, endValueY};
  uvs2.at(corner + 3) = {endValueX, endValueY};
}

// Gives each corner a grey that tells shaders its distance from the line's start: black is 0, and white is
// PhysicalMaxLength.
void Line2DMeshBuffer::UpdateColors() {
  const auto& right = rightEdgePointDistances;
  const auto& left = leftEdgePointDistances;
  colors.clear();
  for (std::size_t piece = 0; piece < PieceCount(); ++piece)
    for (float distance : {right[piece], left[piece], right[piece + 1], left[piece + 1]}) {
      const float grey = distance / PhysicalMaxLength;
      colors.push_back({grey, grey, grey, 1});
    }
}

void Line2DMeshBuffer::UpdateLine(std::vector<Line2DPoint>& points, const Look& look,
                                  const Engine::Transform* localSpace, Channels channels) {
  if (points.size() < 2) return;
  if (channels.verts) {
    FindJoints(points, look.useStraightTangent);
    UpdateVertices(points, look.widthMultiplier, localSpace);
  }
  if (channels.uvs) UpdateUVs(look);
  if (channels.colors) UpdateColors();
  if (channels.uv2) ResetUV2();
  // If only the second UVs have changed, they are uploaded later, together with other data.
  if (!channels.verts && !channels.uvs && !channels.colors) return;
  uvs.resize(vertices.size());
  uvs2.resize(vertices.size());
  colors.resize(vertices.size(), {0, 0, 0, 0});
  mesh->Clear();
  mesh->SetVertices(vertices);
  mesh->SetUv(0, uvs);
  mesh->SetUv(1, uvs2);
  mesh->SetColours(colors);
  mesh->SetTriangles(triangles);
}

void Line2DRenderer::Describe(Engine::Description<Line2DRenderer>& d) {
  using L = Line2DRenderer;
  using Look = Line2DMeshBuffer::Look;
  using Channels = Line2DMeshBuffer::Channels;
  // Content sets the fields of `look` and `eachFrame` as if they were the line's own. For example, tilingV=2
  // sets look.tilingV, and updateVerts=no sets eachFrame.verts.
  d.Base<SceneBehaviour>()
      .Fields<&L::points, &L::useWorldSpace, &L::isStatic>()
      .Part<&L::LookField<&Look::tilingV>>("tilingV")
      .Part<&L::LookField<&Look::uvAdjuster>>("uvAdjuster")
      .Part<&L::LookField<&Look::widthMultiplier>>("widthMultiplier")
      .Part<&L::LookField<&Look::useStraightTangent>>("useStraightTangent")
      .Part<&L::EachFrameField<&Channels::verts>>("updateVerts")
      .Part<&L::EachFrameField<&Channels::uvs>>("updateUvs")
      .Part<&L::EachFrameField<&Channels::uv2>>("updateUv2")
      .Part<&L::EachFrameField<&Channels::colors>>("updateColors");
}

Engine::MeshRenderer& Line2DRenderer::GetMeshRenderer() {
  if (!meshRenderer) meshRenderer = Get<Engine::MeshRenderer>();
  if (!meshRenderer) meshRenderer = &Object().Add<Engine::MeshRenderer>();
  return *meshRenderer;
}

void Line2DRenderer::Started() {
  Engine::MeshRenderer& renderer = GetMeshRenderer();
  renderer.SetMesh(lineMeshBuffer.Mesh());
  if (!renderer.GetMaterial()) renderer.SetMaterial(Engine::Load<Engine::Material>("Line2DRenderer-Default"));
  if (points.empty()) points = {Line2DPoint({0, 1, 0}), Line2DPoint({0, 2, 0})};  // a short default line
  UpdateCompleteLine();
  if (isStatic) SetEnabled(false);  // so that LateUpdate doesn't rebuild the line
}

void Line2DRenderer::UpdateCompleteLine() {
  lineMeshBuffer.UpdateLine(points, look, useWorldSpace ? &GetTransform() : nullptr, {});
}

void Line2DRenderer::LateUpdate() {
  lineMeshBuffer.UpdateLine(points, look, useWorldSpace ? &GetTransform() : nullptr, eachFrame);
}

}  // namespace Vexo::Line2D
