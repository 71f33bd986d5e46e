/*
 * Records in OpenGL vertex arrays how the bytes of the two vertex types feed the shader inputs.
 * Both public functions get a bound array from the same helper and then describe one attribute for
 * each location, counting from 0. The new array is still bound when they return, and the caller
 * receives its name.
 */
#include "engine/render/vertex_array.h"

#include <GLES3/gl3.h>

#include <cstddef>

#include "engine/assets/packed_mesh.h"
#include "engine/render/vertex.h"

namespace Engine {

// The array must be bound before the index buffer, because that binding is stored in the array.
// The vertex buffer's binding isn't: each glVertexAttribPointer call captures it, so it must stay
// bound until the attributes are set.
static GLuint NewVertexArray(GLuint vertexBuffer, GLuint indexBuffer) {
  GLuint array;
  glGenVertexArrays(1, &array);
  glBindVertexArray(array);
  glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
  return array;
}

std::uint32_t MakeModelVertexArray(std::uint32_t vertexBuffer, std::uint32_t indexBuffer) {
  const GLuint array = NewVertexArray(vertexBuffer, indexBuffer);
  constexpr GLsizei stride = sizeof(ModelVertex);
  const auto toPointer = [](std::size_t offset) { return reinterpret_cast<const void*>(offset); };
  // In the order of the "corner…" inputs in model_text.h.
  glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, stride, toPointer(offsetof(ModelVertex, at)));
  glVertexAttribPointer(1, 4, GL_INT_2_10_10_10_REV, GL_TRUE, stride,
                        toPointer(offsetof(ModelVertex, normal)));
  glVertexAttribPointer(2, 4, GL_INT_2_10_10_10_REV, GL_TRUE, stride, toPointer(offsetof(ModelVertex, hull)));
  glVertexAttribIPointer(3, 4, GL_UNSIGNED_BYTE, stride, toPointer(offsetof(ModelVertex, tone)));
  // Normalized, so a byte of 255 arrives as 1.
  glVertexAttribPointer(4, 2, GL_UNSIGNED_BYTE, GL_TRUE, stride, toPointer(offsetof(ModelVertex, sky)));
  for (GLuint location = 0; location < 5; ++location) glEnableVertexAttribArray(location);
  return array;
}

std::uint32_t MakeVertexArray(std::uint32_t vertexBuffer, std::uint32_t indexBuffer) {
  const GLuint array = NewVertexArray(vertexBuffer, indexBuffer);
  // In the order of the "corner…" inputs in shader_text.h.
  const struct {
    GLint numberCount;
    GLenum type;
    std::size_t offset;
  } attributes[] = {{3, GL_FLOAT, offsetof(Vertex, at)},
                    {2, GL_FLOAT, offsetof(Vertex, uv)},
                    {4, GL_UNSIGNED_BYTE, offsetof(Vertex, colour)},
                    {2, GL_FLOAT, offsetof(Vertex, uv2)},
                    {4, GL_UNSIGNED_BYTE, offsetof(Vertex, edge)}};
  // Locations follow the order of the table, so moving a row changes which shader input it feeds.
  GLuint location = 0;
  for (auto& attribute : attributes) {
    // Colour bytes are scaled to 0 to 1, while floats are passed unchanged.
    const bool normalized = attribute.type == GL_UNSIGNED_BYTE;
    glEnableVertexAttribArray(location);
    glVertexAttribPointer(location, attribute.numberCount, attribute.type, normalized, sizeof(Vertex),
                          reinterpret_cast<const void*>(attribute.offset));
    ++location;
  }
  return array;
}

}  // namespace Engine
