#include "game/gameplay/bubbles/components/collectible_bubble.h"

#include "engine/scene/template.h"

namespace QIV::Gameplay::BubbleComponents {

static const Engine::Registered<BubbleComponentCollectibleBubble> registered;

void BubbleComponentCollectibleBubble::Init(const CollectibleBubbleSkin& original) {
  if (!skin) skin = &Engine::Instantiate(original, {.parent = graphicsParent.Get()});
}

}  // namespace QIV::Gameplay::BubbleComponents
