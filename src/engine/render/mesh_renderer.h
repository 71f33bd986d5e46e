// A mesh in the world.
#pragma once
#include "engine/render/mesh.h"
#include "engine/render/renderer.h"

namespace Engine {

/// Draws each part of the mesh with the material of the same slot. Extra materials draw the last part again.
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
