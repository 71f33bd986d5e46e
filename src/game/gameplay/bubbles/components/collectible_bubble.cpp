#include "game/gameplay/bubbles/components/collectible_bubble.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/ui/rendering/switch_sorting_layer.h"

namespace QIV::Gameplay::BubbleComponents {

ENGINE_REGISTER(BubbleComponentCollectibleBubble, FoundCollectible);

namespace {
constexpr Engine::Vec2 wordsSize{3.1f, 0.7f};  // in German, whose words are the longest
}

bool CollectibleSkinCopy::CopyFrom(const CollectibleBubbleSkin& newOriginal, Engine::SceneObject& parent) {
  if (copy && original.Get() == &newOriginal) return false;
  if (copy) Engine::Destroy(&copy->Object());
  copy = &Engine::Instantiate(newOriginal, {.parent = &parent});
  original = &newOriginal;
  return true;
}

void CollectibleSkinCopy::SetVisible(bool visible) {
  if (copy) copy->Object().SetActive(visible);
}

void BubbleComponentCollectibleBubble::Init(const CollectibleBubbleSkin& original) {
  if (!skinCopy.CopyFrom(original, *graphicsParent)) return;
  // The skin must change its sorting layer together with the bubble.
  if (auto* layerSwitch = Object().FindInSubtree<Vexo::SwitchSortingLayer>(/*inactiveToo=*/true))
    layerSwitch->CollectRenderers();
}

void BubbleComponentCollectibleBubble::Created() {
  using Self = BubbleComponentCollectibleBubble;
  IBubble& bubble = *Object().FindInSelfOrAncestors<IBubble>();
  bubble.OnInitialized().RegisterListener(Engine::Listen<&Self::Initialized>(this));
  bubble.OnDropped().RegisterListener(Engine::Listen<&Self::ShowCollectibleRising>(this));
  bubble.OnAboutToBeDestroyed().RegisterListener(Engine::Listen<&Self::BubbleIsDestroyed>(this));
}

void BubbleComponentCollectibleBubble::Initialized(const BubbleComponentDataList&,
                                                   IGameplayServiceForBubbles* level, IRackForBubbles*) {
  gameplayService = level;
  skinCopy.SetVisible(true);
}

/// Called when the bubble leaves the rack. The effect then shows the collectible in place of the bubble.
void BubbleComponentCollectibleBubble::ShowCollectibleRising() {
  auto* effect =
      gameplayService->BubblePool().GetSpecialPFX(SpecialPFX::CollectionHazardHit, GetTransform().Position());
  auto* risingCollectible = effect ? effect->Get<FoundCollectible>() : nullptr;
  const CollectibleBubbleSkin* eventSkin = skinCopy.Original();
  if (!risingCollectible || !eventSkin) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayDooberingCoinsSound);
  risingCollectible->Show(*eventSkin);
  skinCopy.SetVisible(false);  // from now on, the effect shows the collectible
}

/// Shows the collectible in this skin. Its words stay on the screen, and don't appear if they would cover
/// others.
void FoundCollectible::Show(const CollectibleBubbleSkin& original) {
  // The words are centred on the collectible, or as near to it as the screen's edge allows. Their local
  // position is relative to this object, so `x` is subtracted.
  const float x = GetTransform().Position().x;
  words->GetTransform().SetLocalPosition({std::clamp(x, -wordsReach, wordsReach) - x, 0, 0});
  words->SetActive(!OverlapsOtherWords());
  if (!skinCopy.CopyFrom(original, *graphicsParent)) return;
  // The new copy must be drawn in the same layer as the rest of the effect.
  auto& layerSwitch = *graphicsParent->Get<Vexo::SwitchSortingLayer>();
  layerSwitch.CollectRenderers();
  layerSwitch.SwitchToMainSortingLayer();
}

/// Whether the words of this collectible would overlap those of another one that was found just before.
bool FoundCollectible::OverlapsOtherWords() const {
  const Engine::Vec3 ownPosition = words->GetTransform().Position();
  // Effects that are shown have no parent, so all are among the scene's roots.
  return std::ranges::any_of(Object().Scene()->Roots(), [&](const auto& object) {
    const auto* other = object->Active() ? object->template Get<FoundCollectible>() : nullptr;
    if (!other || other == this || !other->words->ActiveSelf()) return false;
    const Engine::Vec3 distance = other->words->GetTransform().Position() - ownPosition;
    return std::abs(distance.x) < wordsSize.x && std::abs(distance.y) < wordsSize.y;
  });
}

}  // namespace QIV::Gameplay::BubbleComponents
