// Moves sprites and meshes to another sorting layer, and can make the sprites translucent.
#pragma once
#include "engine/render/mesh_renderer.h"
#include "engine/render/sprite_renderer.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

/// If content lists neither sprites nor meshes, affects all sprites and meshes on this object and its
/// descendants.
class SwitchSortingLayer : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<SwitchSortingLayer>& d);

  /// Returns the texture of each sprite renderer, or null where the renderer has no sprite.
  std::vector<Engine::Asset<Engine::Texture>> Sprites() const;

  void Created() override;
  /// Finds all sprites and meshes on the object and its descendants. Call this after they have changed.
  void CollectRenderers();
  void SwitchToMainSortingLayer() { SwitchSortingLayerOnAllSprites(mainSortingLayer); }
  void SwitchToSecondarySortingLayer() { SwitchSortingLayerOnAllSprites(secondaraySortingLayer); }
  void SwitchSortingLayerOnAllSprites(Engine::SortingLayer layer);

  /// Affects the sprites only.
  void SetTransparency(float alpha);
  void ToggleSemiTransparency(bool enabled, float fadedOutValue, float opaqueValue) {
    SetTransparency(enabled ? fadedOutValue : opaqueValue);
  }

 private:
  std::vector<Engine::Ref<Engine::SpriteRenderer>> spritesToSwitch;
  std::vector<Engine::Ref<Engine::MeshRenderer>> meshesToSwitch;
  Engine::SortingLayer mainSortingLayer, secondaraySortingLayer;
};

}  // namespace Vexo
