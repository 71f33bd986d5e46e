#include "game/ui/rendering/line_2d.h"

namespace Vexo::Line2D {

using Engine::Vec2, Engine::Vec3;
ENGINE_REGISTER(Line2DRenderer);

static Vec3 Unit(Vec3 v) {
  const float length = glm::length(v);
  return length > 1e-5f ? v / length : Vec3(0);
}
static Vec3 Across(Vec3 v) { return {-v.y, v.x, v.z}; }
static float FlatDistance(Vec3 a, Vec3 b) { return glm::distance(Vec2(a), Vec2(b)); }

void Line2DMeshBuffer::FindJoints(std::vector<Line2DPoint>& points, bool straightTangent) {
  for (std::size_t i = 0; i < points.size(); ++i) {
    Line2DPoint& p = points[i];
    const bool first = i == 0, last = i + 1 == points.size();
    const Vec3 before = first ? Vec3(0) : points[i - 1].direction;
    p.direction = last ? before : Unit(points[i + 1].pos - p.pos);
    if (first || last) {
      p.tangent = Unit(Across(p.direction));
      p.normal = p.tangent * p.width;
      continue;
    }
    p.tangent = straightTangent ? Unit(Across(before + p.direction))
                                : Unit(Unit(Across(p.direction)) + points[i - 1].tangent);
    const Vec3 joint = Unit(Across(before + p.direction));
    const float cosine = glm::dot(joint, before);
    const float sine = std::sqrt(std::max(0.f, 1 - cosine * cosine));
    const float next = glm::distance(points[i + 1].pos, p.pos);
    if (sine > 1e-5f && next > std::abs(cosine) * glm::length(joint) * p.width / sine / 2) {
      p.normal = joint * (p.width / sine);
      continue;
    }
    p.direction = Unit(points[i - 1].pos - p.pos);
    p.normal = Unit(-Across(p.direction)) * p.width;
    points.resize(i + 1);
  }
}

void Line2DMeshBuffer::UpdateVertices(const std::vector<Line2DPoint>& points, float widthMultiplier,
                                      const Engine::Transform* worldTo) {
  vertices.clear();
  triangles.clear();
  rightEdgePointDistances.assign(1, 0);
  leftEdgePointDistances.assign(1, 0);
  for (std::size_t i = 0; i + 1 < points.size(); ++i) {
    const int corner = static_cast<int>(vertices.size());
    for (const Line2DPoint* p : {&points[i], &points[i + 1]})
      for (float side : {0.5f, -0.5f}) {
        const Vec3 vertex = p->pos + p->normal * (side * widthMultiplier);
        vertices.push_back(worldTo ? worldTo->PointToLocal(vertex) : vertex);
      }
    triangles.insert(triangles.end(), {corner, corner + 2, corner + 1, corner + 2, corner + 3, corner + 1});
    const Vec3* v = &vertices[std::size_t(corner)];
    rightEdgePointDistances.push_back(rightEdgePointDistances.back() + FlatDistance(v[0], v[2]));
    leftEdgePointDistances.push_back(leftEdgePointDistances.back() + FlatDistance(v[1], v[3]));
  }
}

void Line2DMeshBuffer::UpdateUVs(const Look& look) {
  const auto& right = rightEdgePointDistances;
  const auto& left = leftEdgePointDistances;
  uvs.clear();
  float v = look.tilingV;
  for (std::size_t s = 0; s + 1 < right.size(); ++s) {
    if (s == 1) v *= right[1] > 0 ? look.uvAdjuster / right[1] * left[1] : 1;
    uvs.insert(uvs.end(), {Vec2(0, 0), Vec2(1, 0), Vec2(0, v), Vec2(1, v)});
  }
}

void Line2DMeshBuffer::UpdateUV2() {
  const auto& left = leftEdgePointDistances;
  uvs2.clear();
  for (std::size_t s = 0; s + 1 < left.size(); ++s) {
    const float whole = left.back() > 0 ? left.back() : 1;
    UpdateUV2(s, left[s] / whole, left[s + 1] / whole, 0, 1);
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

void Line2DMeshBuffer::UpdateColors() {
  const auto& right = rightEdgePointDistances;
  const auto& left = leftEdgePointDistances;
  colors.clear();
  for (std::size_t s = 0; s + 1 < right.size(); ++s)
    for (float distance : {right[s], left[s], right[s + 1], left[s + 1]}) {
      const float grey = distance / PhysicalMaxLength;
      colors.push_back({grey, grey, grey, 1});
    }
}

void Line2DMeshBuffer::UpdateLine(std::vector<Line2DPoint>& points, const Look& look,
                                  const Engine::Transform* worldTo, Channels channels) {
  if (points.size() < 2) return;
  if (channels.verts) {
    FindJoints(points, look.useStraightTangent);
    UpdateVertices(points, look.widthMultiplier, worldTo);
  }
  if (channels.uvs) UpdateUVs(look);
  if (channels.colors) UpdateColors();
  if (channels.uv2) UpdateUV2();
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
  d.Base<SceneBehaviour>()
      .Fields<&L::points, &L::useWorldSpace, &L::isStatic>()
      .Part<&L::Part<&Look::tilingV>>("tilingV")
      .Part<&L::Part<&Look::uvAdjuster>>("uvAdjuster")
      .Part<&L::Part<&Look::widthMultiplier>>("widthMultiplier")
      .Part<&L::Part<&Look::useStraightTangent>>("useStraightTangent")
      .Part<&L::Channel<&Channels::verts>>("updateVerts")
      .Part<&L::Channel<&Channels::uvs>>("updateUvs")
      .Part<&L::Channel<&Channels::uv2>>("updateUv2")
      .Part<&L::Channel<&Channels::colors>>("updateColors");
}

Engine::MeshRenderer& Line2DRenderer::GetMeshRenderer() {
  if (!meshRenderer) meshRenderer = Get<Engine::MeshRenderer>();
  if (!meshRenderer) meshRenderer = &Object().Add<Engine::MeshRenderer>();
  return *meshRenderer;
}

void Line2DRenderer::Started() {
  Engine::MeshRenderer& shown = GetMeshRenderer();
  shown.SetMesh(lineMeshBuffer.Mesh());
  if (!shown.GetMaterial()) shown.SetMaterial(Engine::Load<Engine::Material>("Line2DRenderer-Default"));
  if (points.empty()) points = {Line2DPoint({0, 1, 0}), Line2DPoint({0, 2, 0})};
  UpdateCompleteLine();
  if (isStatic) SetEnabled(false);
}

void Line2DRenderer::UpdateCompleteLine() {
  lineMeshBuffer.UpdateLine(points, look, useWorldSpace ? &GetTransform() : nullptr, {});
}

void Line2DRenderer::LateUpdate() {
  lineMeshBuffer.UpdateLine(points, look, useWorldSpace ? &GetTransform() : nullptr, eachFrame);
}

}  // namespace Vexo::Line2D
