// Lines as textured strips.
#pragma once
#include "engine/render/mesh_renderer.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::Line2D {

struct Line2DPoint {
  Line2DPoint(Engine::Vec3 pos = {0, 0, 0}, float width = 1, Engine::Colour color = {})
      : pos(pos), width(width), color(color) {}
  static void Describe(Engine::Description<Line2DPoint>& d) {
    d.Fields<&Line2DPoint::pos, &Line2DPoint::width, &Line2DPoint::color>();
  }

  Engine::Vec3 pos;
  float width;
  Engine::Colour color;  // unused
  /// Computed when the line is built. `normal` reaches across the line, from one edge to the other. Despite
  /// its name, `tangent` also points across the line, but its length is 1.
  Engine::Vec3 direction{0, 1, 0}, tangent{0, 1, 0}, normal{0, 1, 0};
};

/// The mesh of a line. If the piece after a sharp bend is too short, the line ends at the bend. Vertex
/// colours run from black at the line's start to white at the distance PhysicalMaxLength. The second UVs run
/// from 0,0 to 1,1 over the whole line.
class Line2DMeshBuffer {
 public:
  float PhysicalMaxLength = 20;  // units from the line's start to the point where vertex colours are white
  struct Look {
    float tilingV = 1;     // repeats of the texture along the first piece
    float uvAdjuster = 1;  // factor on tilingV for all further pieces
    float widthMultiplier = 1;
    bool useStraightTangent = false;  // if false, tangents are smoothed along the line
  };
  /// The vertex data that an update recomputes. The rest stays as it is.
  struct Channels {
    bool verts = true, uvs = true, uv2 = true, colors = true;
  };
  Line2DMeshBuffer() { mesh->MarkDynamic(); }

  /// Does nothing with fewer than two points.
  void UpdateLine(std::vector<Line2DPoint>& points, const Look& look, const Engine::Transform* localSpace,
                  Channels channels);
  /// Sets the second UVs of one piece. Then call UpdateLine to upload them, with `uv2` = false, so that it
  /// doesn't overwrite them.
  void UpdateUV2(std::size_t piece, float startValueY, float endValueY, float startValueX, float endValueX);
  const Engine::Asset<Engine::Mesh>& Mesh() const { return mesh; }
  const std::vector<Engine::Vec3>& Vertices() const { return vertices; }
  const std::vector<Engine::Vec2>& Uvs() const { return uvs; }
  const std::vector<Engine::Vec2>& Uvs2() const { return uvs2; }
  const std::vector<Engine::Colour>& Colors() const { return colors; }

 private:
  std::size_t PieceCount() const { return vertices.size() / 4; }
  static void FindJoints(std::vector<Line2DPoint>& points, bool straightTangent);
  void UpdateVertices(const std::vector<Line2DPoint>& points, float widthMultiplier,
                      const Engine::Transform* localSpace);
  void UpdateUVs(const Look& look);
  float RepeatsAfterFirstPiece(const Look& look) const;
  void ResetUV2();
  void UpdateColors();

  Engine::Asset<Engine::Mesh> mesh{new Engine::Mesh};
  std::vector<Engine::Vec3> vertices;  // for each piece, two corners at its start and two at its end
  std::vector<int> triangles;
  std::vector<Engine::Vec2> uvs, uvs2;
  std::vector<Engine::Colour> colors;
  // For each point of the line, the lengths of the right and the left edge from the line's start to there.
  std::vector<float> rightEdgePointDistances, leftEdgePointDistances;
};

/// Draws a line through its points. Rebuilds the mesh each frame, unless the line is static. The default
/// material is Line2DRenderer-Default. In content:
///
///   Rope
///     +Line2DRenderer isStatic=yes
///       points
///         - pos=0,0,0 width=0.2
///         - pos=2,1,0 width=0.2
class Line2DRenderer : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<Line2DRenderer>& d);

  std::vector<Line2DPoint> points;
  bool useWorldSpace = false;
  bool isStatic = false;
  Line2DMeshBuffer::Look look;
  Line2DMeshBuffer::Channels eachFrame;  // what LateUpdate recomputes
  Line2DMeshBuffer lineMeshBuffer;

  void UpdateCompleteLine();
  Engine::MeshRenderer& GetMeshRenderer();
  void Started() override;
  void LateUpdate() override;

 private:
  // These two return a field of `look` or `eachFrame`, so that content can set it like a field of this class.
  template <auto Member>
  static auto& LookField(Line2DRenderer& line) {
    return line.look.*Member;
  }
  template <auto Member>
  static bool& EachFrameField(Line2DRenderer& line) {
    return line.eachFrame.*Member;
  }

  Engine::Ref<Engine::MeshRenderer> meshRenderer;
};

}  // namespace Vexo::Line2D
