// The OpenGL layout of a Vertex.
#pragma once
#include <cstdint>

namespace Engine {

/// Creates and binds a vertex array for these buffers.
std::uint32_t MakeVertexArray(std::uint32_t vertexBuffer, std::uint32_t indexBuffer);
/// Creates and binds a vertex array for vertices of the type ModelVertex.
std::uint32_t MakeModelVertexArray(std::uint32_t vertexBuffer, std::uint32_t indexBuffer);

}  // namespace Engine
