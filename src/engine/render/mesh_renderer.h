// A mesh in the world.
#pragma once
#include "engine/render/mesh.h"
#include "engine/render/renderer.h"

namespace Engine {

/// Draws the first part of the mesh with the first material, and so on. If there are more materials than
/// parts, the remaining materials draw the last part again.
class MeshRenderer : public Renderer {
 public:
  static void Describe(Description<MeshRenderer>& d) { d.Base<Renderer>().Fields<&MeshRenderer::mesh>(); }

  const Asset<Engine::Mesh>& Mesh() const { return mesh; }
  void SetMesh(Asset<Engine::Mesh> value) { mesh = std::move(value); }

  void Draw(DrawList& list) override;

 private:
  Asset<Engine::Mesh> mesh;
};

}  // namespace Engine
