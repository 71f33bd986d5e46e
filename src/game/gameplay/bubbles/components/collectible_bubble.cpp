#include "game/gameplay/bubbles/components/collectible_bubble.h"

#include "engine/scene/template.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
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

void BubbleComponentCollectibleBubble::Created() {
  using Self = BubbleComponentCollectibleBubble;
  IBubble& bubble = *Object().GetAbove<IBubble>();
  bubble.OnInitialized().RegisterListener(Engine::Listen<&Self::Initialized>(this));
  bubble.OnDropped().RegisterListener(Engine::Listen<&Self::LeftTheRack>(this));
  bubble.OnAboutToBeDestroyed().RegisterListener(Engine::Listen<&Self::AboutToBeDestroyed>(this));
}

void BubbleComponentCollectibleBubble::Initialized(const BubbleComponentDataList&,
                                                   IGameplayServiceForBubbles* level, IRackForBubbles*) {
  gameplayService = level;
}

void BubbleComponentCollectibleBubble::LeftTheRack() {
  gameplayService->BubblePool().GetSpecialPFX(SpecialPFX::CollectionHazardHit, GetTransform().Position());
}

}  // namespace QIV::Gameplay::BubbleComponents
