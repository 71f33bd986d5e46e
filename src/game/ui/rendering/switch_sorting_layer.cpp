/*
 * Applies a sorting layer or an alpha value to two lists of renderers. The lists come from
 * content, or from a search of the object's subtree when Created() finds both empty. The switching
 * functions work on whatever the lists hold at that moment, so renderers added later are left out
 * until CollectRenderers() runs again.
 */
#include "game/ui/rendering/switch_sorting_layer.h"

namespace Vexo {

void SwitchSortingLayer::Describe(Engine::Description<SwitchSortingLayer>& d) {
  d.Base<SceneBehaviour>()
      .Fields<&SwitchSortingLayer::spritesToSwitch, &SwitchSortingLayer::meshesToSwitch,
              &SwitchSortingLayer::mainSortingLayer, &SwitchSortingLayer::secondaraySortingLayer>()
      .Operations<&SwitchSortingLayer::SwitchToMainSortingLayer,
                  &SwitchSortingLayer::SwitchToSecondarySortingLayer, &SwitchSortingLayer::SetTransparency>();
}

ENGINE_REGISTER(SwitchSortingLayer);

std::vector<Engine::Asset<Engine::Texture>> SwitchSortingLayer::Sprites() const {
  std::vector<Engine::Asset<Engine::Texture>> textures;
  // The null entries keep the result in step with spritesToSwitch, index by index.
  for (const auto& renderer : spritesToSwitch)
    textures.push_back(renderer->Sprite() ? renderer->Sprite()->AsTexturePart().texture : nullptr);
  return textures;
}

void SwitchSortingLayer::Created() {
  // One filled list is enough to prevent the search: if content lists only sprites, no meshes are
  // switched.
  if (spritesToSwitch.empty() && meshesToSwitch.empty()) CollectRenderers();
}

void SwitchSortingLayer::CollectRenderers() {
  std::vector<Engine::SpriteRenderer*> sprites;
  std::vector<Engine::MeshRenderer*> meshes;
  // Includes inactive objects, so that they are already on the right layer when they become
  // active.
  Object().FindAllInSubtree(sprites, /*inactiveToo=*/true);
  Object().FindAllInSubtree(meshes, /*inactiveToo=*/true);
  // Replaces both lists, so entries from content outside this subtree are dropped.
  spritesToSwitch.assign(sprites.begin(), sprites.end());
  meshesToSwitch.assign(meshes.begin(), meshes.end());
}

void SwitchSortingLayer::SetTransparency(float alpha) {
  for (auto& sprite : spritesToSwitch) sprite->SetColour(sprite->GetColour().WithAlpha(alpha));
}

void SwitchSortingLayer::SwitchSortingLayerOnAllSprites(Engine::SortingLayer layer) {
  for (auto& sprite : spritesToSwitch) sprite->SetSortingLayer(layer.id);
  for (auto& mesh : meshesToSwitch) mesh->SetSortingLayer(layer.id);
}

}  // namespace Vexo
