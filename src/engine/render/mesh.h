// Corners and triangles of a thing in space.
#pragma once
#include <span>
#include <vector>

#include "engine/assets/asset.h"
#include "engine/base/math.h"
#include "engine/render/graphics.h"
#include "engine/render/vertex.h"

namespace Engine {

/// Each channel has a value for every corner or is empty. Triangles run clockwise, seen from their front.
class Mesh : public Resource {
 public:
  ~Mesh() override;

  void SetCorners(std::span<const Vec3> corners);
  /// Channel 0 places the picture; 1 is for the shader.
  void SetUv(int channel, std::span<const Vec2> uv);
  void SetColours(std::span<const Colour> colours);
  /// Three numbers of corners each. Every part is drawn with a material of its own.
  void SetTriangles(std::span<const int> corners, int part = 0);
  void Clear();
  /// Its buffers are kept for the next change.
  void MarkDynamic() { dynamic = true; }

  int Corners() const { return static_cast<int>(vertices.size()); }
  int Parts() const { return static_cast<int>(parts.size()); }
  /// One of the eight of the box around it.
  Vec3 Corner(int number) const;

  /// Draws a part with what is set up, and says how many triangles; for the painter.
  int Draw(int part) const;

 private:
  void Upload() const;
  std::vector<Vertex> vertices;
  std::vector<std::vector<std::uint32_t>> parts;
  Vec3 least{0}, greatest{0};
  bool dynamic = false;
  mutable bool stale = true;
  mutable OnCard array, cornerBuffer, indexBuffer;
};

}  // namespace Engine
