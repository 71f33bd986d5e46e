#include "engine/assets/packed_mesh.h"

#include <cmath>
#include <cstring>

namespace Engine {

namespace {

struct MeshHeader {
  Vec3 least, greatest;
  float margin;
  std::uint32_t bones, tones, vertices, indexBytes, outlined;
  std::uint32_t unused[4];  // keeps the data after it aligned to 64 bytes
};
static_assert(sizeof(MeshHeader) == 64);

/// Returns the first `count` items of `unread`, and removes them from `unread`.
template <class T>
std::span<const T> TakeItems(Bytes& unread, std::size_t count) {
  const std::span items(reinterpret_cast<const T*>(unread.data()), count);
  unread = unread.subspan(items.size_bytes());
  return items;
}

}  // namespace

std::uint32_t ModelVertex::PackDirection(Vec3 direction) {
  const auto bits = [](float component) {
    return static_cast<std::uint32_t>(std::lround(std::clamp(component, -1.f, 1.f) * 511)) & 1023;
  };
  return bits(direction.x) | bits(direction.y) << 10 | bits(direction.z) << 20;
}

PackedMesh PackedMesh::Read(Bytes data) {
  if (data.size() < sizeof(MeshHeader)) return {};
  Bytes unread = data;  // each TakeItems removes what it returns
  const MeshHeader header = TakeItems<MeshHeader>(unread, 1)[0];
  if (header.bones > mostBones || header.tones > mostTones) return {};
  const std::size_t sizeAfterHeader = header.bones * sizeof(Mat4) + header.tones * sizeof(PackedTone) +
                                      header.vertices * sizeof(ModelVertex) + header.indexBytes;
  if (unread.size() != sizeAfterHeader) return {};
  PackedMesh mesh;
  // The corners of the bounding box, and how far the bones may move the mesh out of it.
  mesh.least = header.least;
  mesh.greatest = header.greatest;
  mesh.margin = header.margin;
  mesh.bones = TakeItems<Mat4>(unread, header.bones);
  mesh.palette = TakeItems<PackedTone>(unread, header.tones);
  mesh.vertices = TakeItems<ModelVertex>(unread, header.vertices);
  mesh.indexBytes = unread;  // all that is left
  // The number of triangles with an outline. Damaged data may claim more than there are.
  mesh.outlined = std::min(header.outlined, std::uint32_t(mesh.Triangles()));
  return mesh;
}

std::vector<std::byte> PackedMesh::Write(const PackedMesh& mesh) {
  const MeshHeader header{.least = mesh.least,
                          .greatest = mesh.greatest,
                          .margin = mesh.margin,
                          .bones = std::uint32_t(mesh.bones.size()),
                          .tones = std::uint32_t(mesh.palette.size()),
                          .vertices = std::uint32_t(mesh.vertices.size()),
                          .indexBytes = std::uint32_t(mesh.indexBytes.size()),
                          .outlined = mesh.outlined,
                          .unused = {}};
  std::vector<std::byte> data;
  for (const Bytes piece : {Bytes(std::as_bytes(std::span(&header, 1))), std::as_bytes(mesh.bones),
                            std::as_bytes(mesh.palette), std::as_bytes(mesh.vertices), mesh.indexBytes})
    data.insert(data.end(), piece.begin(), piece.end());
  return data;
}

}  // namespace Engine
