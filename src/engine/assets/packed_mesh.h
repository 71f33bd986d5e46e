// A model in a bundle, ready for upload to the GPU.
#pragma once
#include "engine/assets/bundle_file.h"
#include "engine/base/math.h"

namespace Engine {

struct ModelVertex {
  Vec3 at{0};
  std::uint32_t normal = 0;  // ten signed bits for each of x, y and z
  std::uint32_t hull = 0;    // direction in which the outline grows, packed like `normal`
  std::uint8_t tone = 0;     // row of the mesh's palette
  std::uint8_t bones[2] = {0, 0};
  std::uint8_t unused = 0;
  std::uint8_t sky = 255;    // ambient light: 255 where the whole sky is visible
  std::uint8_t share = 255;  // weight of the first bone; the second has the rest
  std::uint8_t padding[2] = {0, 0};

  static std::uint32_t PackDirection(Vec3 direction);
};
static_assert(sizeof(ModelVertex) == 28);

/// A row of a palette: four texels. The shader takes the colours of a tinted row from _TintColor.
struct PackedTone {
  enum class Tinted : std::uint8_t { No = 0, Surface = 128, Line = 255 };
  std::uint8_t light[3], gloss;
  std::uint8_t body[3], glow;
  std::uint8_t deep[3];
  Tinted tinted;
  std::uint8_t ink[3], line;
};
static_assert(sizeof(PackedTone) == 16);

struct PackedMesh {
  static constexpr std::size_t mostBones = 24, mostTones = 256;

  Vec3 least{0}, greatest{0};   // the box around the mesh in the rest pose
  float margin = 0;             // how far the bones may move the mesh out of that box
  std::span<const Mat4> bones;  // matrices from the mesh's space into each bone's, in the rest pose
  std::span<const PackedTone> palette;
  std::span<const ModelVertex> vertices;
  Bytes indexBytes;            // of IndexSize bytes each; triangles run clockwise
  std::uint32_t outlined = 0;  // number of triangles with an outline; they come first

  std::size_t IndexSize() const { return vertices.size() > 0x10000 ? 4 : 2; }
  std::size_t Triangles() const { return indexBytes.size() / IndexSize() / 3; }

  /// Checks only the header. The result has no vertices if the data isn't a mesh.
  static PackedMesh Read(Bytes data);
  static std::vector<std::byte> Write(const PackedMesh& mesh);
};

}  // namespace Engine
