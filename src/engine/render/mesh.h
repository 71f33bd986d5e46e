// The vertices and triangles of a 3D shape.
#pragma once
#include <span>
#include <vector>

#include "engine/assets/asset.h"
#include "engine/assets/packed_mesh.h"
#include "engine/base/math.h"
#include "engine/render/graphics.h"
#include "engine/render/vertex.h"

namespace Engine {

/// SetUv and SetColours need a value for every vertex. Triangles run clockwise, seen from the front.
class Mesh : public Resource {
 public:
  ~Mesh() override;
  /// Loads a packed model, which code can't change. Its material needs a shader for models, such as "model"
  /// or "outline".
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);
  /// Whether this is a packed model. All other meshes are made in code, with the functions below.
  bool IsModel() const { return !model.vertices.empty(); }
  /// A model's inverse bind matrices. They convert from mesh space to the space of each bone at rest.
  std::span<const Mat4> InverseRestPoses() const { return model.bones; }

  void SetVertices(std::span<const Vec3> positions);
  /// Channel 0 maps the texture; channel 1 is free for the shader.
  void SetUv(int channel, std::span<const Vec2> uv);
  void SetColours(std::span<const Colour> colours);
  /// Three vertex indices for each triangle. Each part is drawn with a material of its own.
  void SetTriangles(std::span<const int> indices, int part = 0);
  void Clear();
  /// Tells the graphics card that the mesh will change often.
  void MarkDynamic() { dynamic = true; }

  int VertexCount() const { return static_cast<int>(IsModel() ? model.vertices.size() : vertices.size()); }
  int PartCount() const { return IsModel() ? 1 : static_cast<int>(parts.size()); }
  int TriangleCount() const;
  /// One of the eight corners of the bounding box, which has room for every pose of the bones.
  Vec3 BoundsCorner(int number) const;
  /// The packed model; it has no vertices if the mesh was made in code.
  const PackedMesh& Packed() const { return model; }
  bool IsUploaded() const { return static_cast<bool>(vertexArray); }

  /// Called by painter.cpp. Draws a part with the current OpenGL state, and returns its number of triangles.
  /// A model has only part 0, and binds its palette to the active texture unit.
  int Draw(int part) const;
  /// Like Draw, but only for the triangles of a model that have an outline.
  int DrawOutline() const;

 private:
  void Upload() const;
  void UploadModel() const;
  /// Draws the first triangles of a packed model, and returns their number.
  int DrawModel(int triangleCount) const;
  PackedMesh model;
  std::vector<Vertex> vertices;
  std::vector<std::vector<std::uint32_t>> parts;  // vertex indices
  Vec3 least{0}, greatest{0};                     // corners of the bounding box
  bool dynamic = false;
  mutable bool mustUpload = true;
  mutable GpuObject vertexArray, vertexBuffer, indexBuffer, palette;
};

}  // namespace Engine
