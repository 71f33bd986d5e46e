#include "game/gameplay/bubbles/components/collectible_bubble.h"

#include "engine/scene/template.h"
#include "game/ui/rendering/switch_sorting_layer.h"

namespace QIV::Gameplay::BubbleComponents {

ENGINE_REGISTER(BubbleComponentCollectibleBubble);

void BubbleComponentCollectibleBubble::Init(const CollectibleBubbleSkin& original) {
  if (skin && skinOriginal.Get() == &original) return;
  if (skin) Engine::Destroy(&skin->Object());
  skin = &Engine::Instantiate(original, {.parent = graphicsParent.Get()});
  skinOriginal = &original;
  // The skin leaves the rack's layer with its globe when the bubble falls.
  if (auto* layers = Object().GetBelow<Vexo::SwitchSortingLayer>(true)) layers->CollectAllBelow();
}

}  // namespace QIV::Gameplay::BubbleComponents
