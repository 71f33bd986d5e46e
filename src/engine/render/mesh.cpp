/*
 * Holds either a packed model from a bundle or a mesh made in code, and copies it to the GPU when
 * it is first drawn. The setters change only the copy in memory and set mustUpload, so that the
 * next Draw uploads everything once, however many setters ran. The GPU objects count as missing
 * after a change of the OpenGL context, so both kinds are then uploaded again from the data kept
 * here.
 */
#include "engine/render/mesh.h"

#include <GLES3/gl3.h>

#include "engine/assets/bundle.h"
#include "engine/base/stack.h"
#include "engine/render/vertex_array.h"

namespace Engine {

// Name returns 0 for objects of an earlier context, so nothing is deleted then. The same numbers
// could belong to other objects in the current context.
Mesh::~Mesh() {
  const GLuint buffers[] = {vertexBuffer.Name(), indexBuffer.Name()}, name = vertexArray.Name();
  if (!name) return;
  glDeleteVertexArrays(1, &name);
  glDeleteBuffers(2, buffers);
  if (const GLuint texture = palette.Name()) glDeleteTextures(1, &texture);
}

std::unique_ptr<Resource> Mesh::FromBundle(Bundle& bundle, std::string_view path) {
  const BundleEntry* entry = bundle.File().Find(path, AssetKind::Mesh);
  // A missing entry and a model without vertices end alike: the function returns null.
  const PackedMesh model = entry ? PackedMesh::Read(entry->data) : PackedMesh{};
  if (model.vertices.empty()) return nullptr;
  auto mesh = std::make_unique<Mesh>();
  mesh->model = model;
  // The bones can move the mesh out of its box by the margin.
  mesh->least = model.least - model.margin;
  mesh->greatest = model.greatest + model.margin;
  return mesh;
}

int Mesh::TriangleCount() const {
  std::size_t count = model.Triangles();
  for (const auto& part : parts) count += part.size() / 3;
  return static_cast<int>(count);
}

void Mesh::SetVertices(std::span<const Vec3> positions) {
  Require(!IsModel(), "the mesh of a model can't be changed");
  vertices.resize(positions.size());
  // The box starts at the first vertex. If it started at 0, it would also enclose the origin, even
  // for a mesh far away from it.
  least = greatest = positions.empty() ? Vec3(0) : positions[0];
  for (std::size_t i = 0; i < positions.size(); ++i) {
    vertices[i].at = positions[i];
    least = glm::min(least, positions[i]);
    greatest = glm::max(greatest, positions[i]);
  }
  mustUpload = true;
}

// Bits 0, 1 and 2 of the number choose the greatest x, y and z. Corner 5, binary 101, has the
// greatest x, the least y and the greatest z.
Vec3 Mesh::BoundsCorner(int number) const {
  return {number & 1 ? greatest.x : least.x, number & 2 ? greatest.y : least.y,
          number & 4 ? greatest.z : least.z};
}

void Mesh::SetUv(int channel, std::span<const Vec2> uv) {
  Require(uv.size() == vertices.size(), "a mesh needs one value for each vertex");
  const auto target = channel == 0 ? &Vertex::uv : &Vertex::uv2;
  for (std::size_t i = 0; i < uv.size(); ++i) vertices[i].*target = uv[i];
  mustUpload = true;
}

void Mesh::SetColours(std::span<const Colour> colours) {
  Require(colours.size() == vertices.size(), "a mesh needs one value for each vertex");
  for (std::size_t i = 0; i < colours.size(); ++i) vertices[i].colour = Premultiplied(colours[i]);
  mustUpload = true;
}

void Mesh::SetTriangles(std::span<const int> indices, int part) {
  if (static_cast<std::size_t>(part) >= parts.size()) parts.resize(static_cast<std::size_t>(part) + 1);
  // Indices are checked against the current vertices, so SetVertices must come before
  // SetTriangles.
  for (const int index : indices) Require(index >= 0 && index < VertexCount(), "vertex index out of range");
  parts[static_cast<std::size_t>(part)].assign(indices.begin(), indices.end());
  mustUpload = true;
}

void Mesh::Clear() {
  vertices.clear();
  // The parts are emptied but not removed, so PartCount stays the same.
  for (auto& part : parts) part.clear();
  mustUpload = true;
}

/// Copies a mesh that was made in code to the GPU, and the indices of all its parts into one buffer.
void Mesh::Upload() const {
  GLuint buffers[] = {vertexBuffer.Name(), indexBuffer.Name()};
  if (!vertexArray) {
    glGenBuffers(2, buffers);
    vertexBuffer.Set(buffers[0]);
    indexBuffer.Set(buffers[1]);
    vertexArray.Set(MakeVertexArray(buffers[0], buffers[1]));
  }
  // The vertex array must be bound first, because the binding of the index buffer belongs to it.
  // GL_ARRAY_BUFFER doesn't, and is bound separately.
  glBindVertexArray(vertexArray.Name());
  glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
  const GLenum usage = dynamic ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW;
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(vertices.size() * sizeof(Vertex)), vertices.data(),
               usage);
  std::size_t indexBytes = 0;
  for (auto& part : parts) indexBytes += part.size() * sizeof(std::uint32_t);
  // Reserves room for all parts; the loop below then copies them in one after the other.
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indexBytes), nullptr, usage);
  GLintptr offset = 0;
  for (auto& part : parts) {
    const auto length = static_cast<GLsizeiptr>(part.size() * sizeof(std::uint32_t));
    glBufferSubData(GL_ELEMENT_ARRAY_BUFFER, offset, length, part.data());
    offset += length;
  }
  mustUpload = false;
}

/// Copies a packed model and its palette of colours to the GPU.
void Mesh::UploadModel() const {
  GLuint buffers[2], texture;
  glGenBuffers(2, buffers);
  vertexBuffer.Set(buffers[0]);
  indexBuffer.Set(buffers[1]);
  vertexArray.Set(MakeModelVertexArray(buffers[0], buffers[1]));  // also binds the buffers, for glBufferData
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(model.vertices.size_bytes()), model.vertices.data(),
               GL_STATIC_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(model.indexBytes.size()),
               model.indexBytes.data(), GL_STATIC_DRAW);
  glGenTextures(1, &texture);
  palette.Set(texture);
  glBindTexture(GL_TEXTURE_2D, texture);
  // The filter must be set, as OpenGL's default for shrinking needs mipmaps, which this texture
  // lacks. Without them it would be incomplete. Blending would also mix the tones of neighbouring
  // rows.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
  // Each row of the palette has four texels.
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 4, static_cast<GLsizei>(model.palette.size()), 0, GL_RGBA,
               GL_UNSIGNED_BYTE, model.palette.data());
}

int Mesh::DrawModel(int triangleCount) const {
  if (!vertexArray) UploadModel();
  glBindVertexArray(vertexArray.Name());
  glBindTexture(GL_TEXTURE_2D, palette.Name());
  glDrawElements(GL_TRIANGLES, triangleCount * 3,
                 model.IndexSize() == 2 ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT, nullptr);
  return triangleCount;
}

// The triangles with an outline come first in the index buffer, so drawing a shorter run from its
// start is enough.
int Mesh::DrawOutline() const { return DrawModel(static_cast<int>(model.outlined)); }

int Mesh::Draw(int part) const {
  if (part >= PartCount()) return 0;
  if (IsModel()) return DrawModel(TriangleCount());
  if (mustUpload || !vertexArray) Upload();
  glBindVertexArray(vertexArray.Name());
  std::size_t firstIndex = 0;  // the parts follow each other in one buffer
  // If parts 0 and 1 have 6 and 9 indices, part 2 starts at index 15, which is byte 60.
  for (int i = 0; i < part; ++i) firstIndex += parts[static_cast<std::size_t>(i)].size();
  const std::size_t indexCount = parts[static_cast<std::size_t>(part)].size();
  glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(indexCount), GL_UNSIGNED_INT,
                 reinterpret_cast<const void*>(firstIndex * sizeof(std::uint32_t)));
  return static_cast<int>(indexCount / 3);
}

}  // namespace Engine
