/*
 * Builds the bytes of a mesh from a shape: packs tones and vertices, flips z, groups the triangles
 * by whether they have an outline, and reorders them for the GPU. The order of the steps matters.
 * The grouping looks up tones in the finished palette, OptimizeForGpu() must keep the two groups
 * apart, and the box is measured on the vertices that remain after it.
 */
#include "pack/model/pack_mesh.h"

#include <meshoptimizer.h>

#include <stdexcept>

namespace Pack::Model {

namespace {

using Engine::ModelVertex, Engine::PackedMesh, Engine::PackedTone;

// Adding 0.5 rounds to the nearest step: 0.5 becomes 128. Values outside 0 to 1 end up as 0 or
// 255.
std::uint8_t ToByte(float part) { return static_cast<std::uint8_t>(std::clamp(part, 0.f, 1.f) * 255 + 0.5f); }

PackedTone PackTone(const Tone& t) {
  return {{ToByte(t.light.r), ToByte(t.light.g), ToByte(t.light.b)}, ToByte(t.gloss),
          {ToByte(t.body.r), ToByte(t.body.g), ToByte(t.body.b)},    ToByte(t.glow),
          {ToByte(t.deep.r), ToByte(t.deep.g), ToByte(t.deep.b)},    t.tinted,
          {ToByte(t.ink.r), ToByte(t.ink.g), ToByte(t.ink.b)},       ToByte(t.outlineWidth)};
}

/// Removes duplicate vertices, and sorts the others for the GPU's caches. The first `outlinedIndices` indices
/// belong to triangles with an outline, which stay at the start.
void OptimizeForGpu(std::vector<ModelVertex>& vertices, std::vector<Index>& indices,
                    std::size_t outlinedIndices) {
  // Vertices count as duplicates if their bytes are equal, so those that differ only before
  // packing are merged too.
  std::vector<Index> newIndices(vertices.size());
  const std::size_t count =
      meshopt_generateVertexRemap(newIndices.data(), indices.data(), indices.size(), vertices.data(),
                                  vertices.size(), sizeof(ModelVertex));
  meshopt_remapIndexBuffer(indices.data(), indices.data(), indices.size(), newIndices.data());
  meshopt_remapVertexBuffer(vertices.data(), vertices.data(), vertices.size(), sizeof(ModelVertex),
                            newIndices.data());
  // Sorts each group by itself, as a single call could mix triangles with and without an outline.
  for (const std::span<Index> triangles :
       {std::span(indices).first(outlinedIndices), std::span(indices).subspan(outlinedIndices)})
    meshopt_optimizeVertexCache(triangles.data(), triangles.data(), triangles.size(), count);
  // Comes last because it arranges the vertices in the order in which the sorted indices first use
  // them. It returns how many are in use, and the rest is cut off.
  vertices.resize(meshopt_optimizeVertexFetch(vertices.data(), indices.data(), indices.size(),
                                              vertices.data(), count, sizeof(ModelVertex)));
}

}  // namespace

Vec3 ToEngine(Vec3 point) { return {point.x, point.y, -point.z}; }

// Read from the right: flips a mesh point into the shape's space, transforms it there, and flips
// it back. A move by (1, 2, 3) becomes one by (1, 2, -3).
Mat4 ToEngine(const Mat4& transform) {
  Mat4 flip(1);
  flip[2][2] = -1;  // z points the other way
  return flip * transform * flip;
}

std::vector<std::byte> PackMesh(const Shape& shape, const std::vector<Tone>& tones,
                                const PackOptions& options) {
  if (shape.indices.empty()) throw std::runtime_error("the model has no triangles");
  std::map<int, std::size_t> paletteIndices;
  std::vector<PackedTone> palette;
  std::vector<ModelVertex> vertices;
  for (const Vertex& vertex : shape.vertices) {
    // Numbers the tones in the order of their first use. If the vertices have the tones 6, 2 and
    // 6, they get the palette indices 0, 1 and 0.
    const auto [paletteIndex, isNew] = paletteIndices.try_emplace(vertex.tone, palette.size());
    // at() throws if the tone isn't in `tones`. This includes the -1 that Kit::FindTone() returns
    // for unknown names, as it turns into a huge index.
    if (isNew) palette.push_back(PackTone(tones.at(std::size_t(vertex.tone))));
    vertices.push_back({.at = ToEngine(vertex.at),
                        .normal = ModelVertex::PackDirection(ToEngine(vertex.normal)),
                        .hull = ModelVertex::PackDirection(ToEngine(vertex.outlineDirection)),
                        .tone = std::uint8_t(paletteIndex->second),
                        .bones = {std::uint8_t(vertex.bones[0]), std::uint8_t(vertex.bones[1])},
                        .sky = ToByte(vertex.visibleSky),
                        .share = ToByte(vertex.share)});
  }
  // Must come before the loop below, which finds tones through the index that each vertex stores
  // in one byte.
  if (palette.size() > PackedMesh::mostTones || options.bones.size() > PackedMesh::mostBones)
    throw std::runtime_error("a model can have at most " + std::to_string(PackedMesh::mostTones) +
                             " colours and " + std::to_string(PackedMesh::mostBones) + " bones");
  std::vector<Index> indices, withoutOutline;
  for (std::size_t i = 0; i < shape.indices.size(); i += 3) {
    // ToEngine() mirrors the triangles, so they need the opposite order of corners.
    const auto corners = {shape.indices[i], shape.indices[i + 2], shape.indices[i + 1]};
    // The first corner decides for the whole triangle. The test uses the packed width, so a width
    // that rounds to 0 counts as no outline.
    auto& list = palette[vertices[shape.indices[i]].tone].line > 0 ? indices : withoutOutline;
    list.insert(list.end(), corners);
  }
  // Must be read before the other triangles are appended, as it marks where they start.
  const std::size_t outlinedIndices = indices.size();
  indices.insert(indices.end(), withoutOutline.begin(), withoutOutline.end());
  OptimizeForGpu(vertices, indices, outlinedIndices);

  std::vector<Mat4> bones;
  // The inverse takes a point from the mesh's space into that of the bone at rest.
  for (const Mat4& rest : options.bones) bones.push_back(glm::inverse(ToEngine(rest)));
  Bounds box;
  for (const ModelVertex& packed : vertices) box.Add(packed.at);
  PackedMesh mesh{.least = box.least,
                  .greatest = box.greatest,
                  .margin = options.margin,
                  .bones = bones,
                  .palette = palette,
                  .vertices = vertices,
                  .indexBytes = {},
                  .outlined = std::uint32_t(outlinedIndices / 3)};
  // Indices above 65535 don't survive this conversion, so the copy is only used if the mesh has
  // indices of two bytes. `indexBytes` merely refers to one of the two lists, so both must live
  // until Write() is done.
  const std::vector<std::uint16_t> shortIndices(indices.begin(), indices.end());
  mesh.indexBytes =
      mesh.IndexSize() == 2 ? std::as_bytes(std::span(shortIndices)) : std::as_bytes(std::span(indices));
  return PackedMesh::Write(mesh);
}

}  // namespace Pack::Model
