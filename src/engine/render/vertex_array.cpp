#include "engine/render/vertex_array.h"

#include <GLES3/gl3.h>

#include <cstddef>

#include "engine/render/vertex.h"

namespace Engine {

std::uint32_t MakeVertexArray(std::uint32_t corners, std::uint32_t indices) {
  GLuint array;
  glGenVertexArrays(1, &array);
  glBindVertexArray(array);
  glBindBuffer(GL_ARRAY_BUFFER, corners);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices);
  // In the order of the "cornerX" in every shader.
  const struct {
    GLint parts;
    GLenum type;
    std::size_t offset;
  } channels[] = {{3, GL_FLOAT, offsetof(Vertex, at)},
                  {2, GL_FLOAT, offsetof(Vertex, uv)},
                  {4, GL_UNSIGNED_BYTE, offsetof(Vertex, colour)},
                  {2, GL_FLOAT, offsetof(Vertex, uv2)},
                  {4, GL_UNSIGNED_BYTE, offsetof(Vertex, edge)}};
  GLuint location = 0;
  for (auto& c : channels) {
    glEnableVertexAttribArray(location);
    glVertexAttribPointer(location++, c.parts, c.type, c.type == GL_UNSIGNED_BYTE, sizeof(Vertex),
                          reinterpret_cast<const void*>(c.offset));
  }
  return array;
}

}  // namespace Engine
