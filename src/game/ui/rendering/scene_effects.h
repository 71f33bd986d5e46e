// Small visual behaviours for scene objects.
#pragma once
#include "engine/render/renderer.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

/// Turns its object to face the main camera.
class Billboard : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<Billboard>& d) {
    d.Base<SceneBehaviour>().Fields<&Billboard::mirrorTransform>();
  }
  void Update() override;

 private:
  bool mirrorTransform = true;  // if false, the camera sees the object's back, upside down
};

}  // namespace Vexo

/// Spins about the world's vertical axis.
class RotateParticles : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<RotateParticles>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&RotateParticles::mprSpeed>();
  }
  void Update() override;

 private:
  float mprSpeed = 1.75f;  // degrees in a sixtieth of a second
};

/// Shows one cell of a texture that is a grid of equal cells. Affects all renderers that share the material.
class UvMover : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<UvMover>& d);
  float OffsetX() const { return 1 / static_cast<float>(width) * static_cast<float>(xCoordinate - 1); }
  float OffsetY() const { return 1 / static_cast<float>(height) * static_cast<float>(yCoordinate - 1); }
  void ChangeUVs();
  void Created() override { ChangeUVs(); }

 private:
  void FieldsChanged() {
    if (Object().Active()) ChangeUVs();
  }

  Engine::Ref<Engine::Renderer> currentRenderer;
  std::string textureName = "_MainTex";
  int width = 1, height = 1;             // how many cells
  int xCoordinate = 1, yCoordinate = 1;  // counted from 1 at the lower left
};
