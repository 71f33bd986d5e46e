// The OpenGL layout of a Vertex.
#pragma once
#include <cstdint>

namespace Engine {

/// A new vertex array over these buffers, bound.
std::uint32_t MakeVertexArray(std::uint32_t corners, std::uint32_t indices);
/// Likewise for a ModelVertex.
std::uint32_t MakeModelVertexArray(std::uint32_t corners, std::uint32_t indices);

}  // namespace Engine
