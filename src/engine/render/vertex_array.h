// The OpenGL layout of a Vertex.
#pragma once
#include <cstdint>

namespace Engine {

/// Creates and binds a vertex array for these buffers.
std::uint32_t MakeVertexArray(std::uint32_t corners, std::uint32_t indices);
/// Creates and binds a vertex array for corners of the type ModelVertex.
std::uint32_t MakeModelVertexArray(std::uint32_t corners, std::uint32_t indices);

}  // namespace Engine
