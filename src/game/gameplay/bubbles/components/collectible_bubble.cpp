#include "game/gameplay/bubbles/components/collectible_bubble.h"

#include "engine/scene/template.h"

namespace QIV::Gameplay::BubbleComponents {

ENGINE_REGISTER(BubbleComponentCollectibleBubble);

void BubbleComponentCollectibleBubble::Init(const CollectibleBubbleSkin& original) {
  if (!skin) skin = &Engine::Instantiate(original, {.parent = graphicsParent.Get()});
}

}  // namespace QIV::Gameplay::BubbleComponents
