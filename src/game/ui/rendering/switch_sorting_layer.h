// Moves things in front of others, or lets what lies behind them show through.
#pragma once
#include "engine/render/mesh_renderer.h"
#include "engine/render/sprite_renderer.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

/// Without lists it means all sprites and meshes below it.
class SwitchSortingLayer : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<SwitchSortingLayer>& d);

  /// The textures of the sprites, in their order; none for a renderer without a sprite.
  std::vector<Engine::Asset<Engine::Texture>> Sprites() const;

  void Created() override;
  /// In place of its lists, for an object whose pictures have changed.
  void CollectAllBelow();
  void SwitchToMainSortingLayer() { SwitchSortingLayerOnAllSprites(mainSortingLayer); }
  void SwitchToSecondarySortingLayer() { SwitchSortingLayerOnAllSprites(secondaraySortingLayer); }
  void SwitchSortingLayerOnAllSprites(Engine::SortingLayer layer);

  /// Of the sprites alone.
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
