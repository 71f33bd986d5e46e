#include "game/ui/rendering/switch_sorting_layer.h"

namespace Vexo {

static const Engine::Registered<SwitchSortingLayer> registered;

void SwitchSortingLayer::SetTransparency(float alpha) {
  for (auto& sprite : spritesToSwitch) sprite->SetColour(sprite->GetColour().WithAlpha(alpha));
}

void SwitchSortingLayer::SwitchSortingLayerOnAllSprites(Engine::SortingLayer layer) {
  for (auto& sprite : spritesToSwitch) sprite->SetSortingLayer(layer.id);
  for (auto& mesh : meshesToSwitch) mesh->SetSortingLayer(layer.id);
}

}  // namespace Vexo
