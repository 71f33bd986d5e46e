#include "engine/render/mesh.h"

#include <GLES3/gl3.h>

#include "engine/assets/bundle.h"
#include "engine/base/stack.h"
#include "engine/render/vertex_array.h"

namespace Engine {

Mesh::~Mesh() {
  const GLuint buffers[] = {cornerBuffer.Name(), indexBuffer.Name()}, name = array.Name();
  if (!name) return;
  glDeleteVertexArrays(1, &name);
  glDeleteBuffers(2, buffers);
  if (const GLuint texture = palette.Name()) glDeleteTextures(1, &texture);
}

std::unique_ptr<Resource> Mesh::FromBundle(Bundle& bundle, std::string_view path) {
  const BundleEntry* entry = bundle.File().Find(path, AssetKind::Mesh);
  const PackedMesh model = entry ? PackedMesh::Read(entry->data) : PackedMesh{};
  if (model.vertices.empty()) return nullptr;
  auto mesh = std::make_unique<Mesh>();
  mesh->model = model;
  mesh->least = model.least - model.margin;
  mesh->greatest = model.greatest + model.margin;
  return mesh;
}

int Mesh::Triangles() const {
  std::size_t count = model.Triangles();
  for (const auto& part : parts) count += part.size() / 3;
  return static_cast<int>(count);
}

void Mesh::SetCorners(std::span<const Vec3> corners) {
  Require(!IsModel(), "the mesh of a model can't be changed");
  vertices.resize(corners.size());
  least = greatest = corners.empty() ? Vec3(0) : corners[0];
  for (std::size_t i = 0; i < corners.size(); ++i) {
    vertices[i].at = corners[i];
    least = glm::min(least, corners[i]);
    greatest = glm::max(greatest, corners[i]);
  }
  stale = true;
}

Vec3 Mesh::BoundsCorner(int number) const {
  return {number & 1 ? greatest.x : least.x, number & 2 ? greatest.y : least.y,
          number & 4 ? greatest.z : least.z};
}

void Mesh::SetUv(int channel, std::span<const Vec2> uv) {
  Require(uv.size() == vertices.size(), "a mesh needs one value for each vertex");
  for (std::size_t i = 0; i < uv.size(); ++i) (channel ? vertices[i].uv2 : vertices[i].uv) = uv[i];
  stale = true;
}

void Mesh::SetColours(std::span<const Colour> colours) {
  Require(colours.size() == vertices.size(), "a mesh needs one value for each vertex");
  for (std::size_t i = 0; i < colours.size(); ++i) vertices[i].colour = Multiplied(colours[i]);
  stale = true;
}

void Mesh::SetTriangles(std::span<const int> corners, int part) {
  if (static_cast<std::size_t>(part) >= parts.size()) parts.resize(static_cast<std::size_t>(part) + 1);
  for (const int corner : corners) Require(corner >= 0 && corner < Corners(), "vertex index out of range");
  parts[static_cast<std::size_t>(part)].assign(corners.begin(), corners.end());
  stale = true;
}

void Mesh::Clear() {
  vertices.clear();
  for (auto& part : parts) part.clear();
  stale = true;
}

void Mesh::Upload() const {
  GLuint buffers[] = {cornerBuffer.Name(), indexBuffer.Name()};
  if (!array) {
    glGenBuffers(2, buffers);
    cornerBuffer.Set(buffers[0]);
    indexBuffer.Set(buffers[1]);
    array.Set(MakeVertexArray(buffers[0], buffers[1]));
  }
  glBindVertexArray(array.Name());
  glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
  const GLenum use = dynamic ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW;
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(vertices.size() * sizeof(Vertex)), vertices.data(),
               use);
  std::size_t size = 0;
  for (auto& part : parts) size += part.size() * sizeof(std::uint32_t);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(size), nullptr, use);
  GLintptr at = 0;
  for (auto& part : parts) {
    const auto length = static_cast<GLsizeiptr>(part.size() * sizeof(std::uint32_t));
    glBufferSubData(GL_ELEMENT_ARRAY_BUFFER, at, length, part.data());
    at += length;
  }
  stale = false;
}

void Mesh::UploadModel() const {
  GLuint buffers[2], texture;
  glGenBuffers(2, buffers);
  cornerBuffer.Set(buffers[0]);
  indexBuffer.Set(buffers[1]);
  array.Set(MakeModelVertexArray(buffers[0], buffers[1]));
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(model.vertices.size_bytes()), model.vertices.data(),
               GL_STATIC_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(model.indices.size()), model.indices.data(),
               GL_STATIC_DRAW);
  glGenTextures(1, &texture);
  palette.Set(texture);
  glBindTexture(GL_TEXTURE_2D, texture);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 4, static_cast<GLsizei>(model.palette.size()), 0, GL_RGBA,
               GL_UNSIGNED_BYTE, model.palette.data());
}

int Mesh::DrawModel(int triangles) const {
  if (!array) UploadModel();
  glBindVertexArray(array.Name());
  glBindTexture(GL_TEXTURE_2D, palette.Name());
  glDrawElements(GL_TRIANGLES, triangles * 3, model.IndexSize() == 2 ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT,
                 nullptr);
  return triangles;
}

int Mesh::Draw(int part) const {
  if (part >= Parts()) return 0;
  if (IsModel()) return DrawModel(Triangles());
  if (stale || !array) Upload();
  glBindVertexArray(array.Name());
  std::size_t first = 0;
  for (int i = 0; i < part; ++i) first += parts[static_cast<std::size_t>(i)].size();
  const std::size_t count = parts[static_cast<std::size_t>(part)].size();
  glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(count), GL_UNSIGNED_INT,
                 reinterpret_cast<const void*>(first * sizeof(std::uint32_t)));
  return static_cast<int>(count / 3);
}

}  // namespace Engine
