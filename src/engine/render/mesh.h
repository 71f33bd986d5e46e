// Corners and triangles of a thing in space.
#pragma once
#include <span>
#include <vector>

#include "engine/assets/asset.h"
#include "engine/assets/packed_mesh.h"
#include "engine/base/math.h"
#include "engine/render/graphics.h"
#include "engine/render/vertex.h"

namespace Engine {

/// Each channel has a value for every corner or is empty. Triangles run clockwise, seen from their front.
class Mesh : public Resource {
 public:
  ~Mesh() override;
  /// A model of the packer, for shaders of the stages model and outline. It is read in place, goes to the
  /// card when it is first drawn, and can't be changed.
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);
  bool IsModel() const { return !model.vertices.empty(); }
  /// Of a model: from its space into that of each bone at rest.
  std::span<const Mat4> Bones() const { return model.bones; }

  void SetCorners(std::span<const Vec3> corners);
  /// Channel 0 places the picture; 1 is for the shader.
  void SetUv(int channel, std::span<const Vec2> uv);
  void SetColours(std::span<const Colour> colours);
  /// Three numbers of corners each. Every part is drawn with a material of its own.
  void SetTriangles(std::span<const int> corners, int part = 0);
  void Clear();
  /// Its buffers are kept for the next change.
  void MarkDynamic() { dynamic = true; }

  int Corners() const { return static_cast<int>(IsModel() ? model.vertices.size() : vertices.size()); }
  int Parts() const { return IsModel() ? 1 : static_cast<int>(parts.size()); }
  int Triangles() const;
  /// One of the eight of the box around it, wherever its bones may take it.
  Vec3 Corner(int number) const;
  /// What the packer has made; without vertices for a mesh of code.
  const PackedMesh& Packed() const { return model; }
  bool IsOnCard() const { return static_cast<bool>(array); }

  /// Draws a part with what is set up, and says how many triangles; for the painter. A model puts its palette
  /// on the active texture unit.
  int Draw(int part) const;

 private:
  void Upload() const;
  void UploadModel() const;
  int DrawModel() const;
  PackedMesh model;
  std::vector<Vertex> vertices;
  std::vector<std::vector<std::uint32_t>> parts;
  Vec3 least{0}, greatest{0};
  bool dynamic = false;
  mutable bool stale = true;
  mutable OnCard array, cornerBuffer, indexBuffer, palette;
};

}  // namespace Engine
