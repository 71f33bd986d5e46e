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

bool WornCollectibleSkin::Wear(const CollectibleBubbleSkin& newOriginal, Engine::SceneObject& parent) {
  if (copy && original.Get() == &newOriginal) return false;
  if (copy) Engine::Destroy(&copy->Object());
  copy = &Engine::Instantiate(newOriginal, {.parent = &parent});
  original = &newOriginal;
  return true;
}

void WornCollectibleSkin::Show(bool show) {
  if (copy) copy->Object().SetActive(show);
}

void BubbleComponentCollectibleBubble::Init(const CollectibleBubbleSkin& original) {
  if (!skin.Wear(original, *graphicsParent)) return;
  // The skin must change its sorting layer together with the bubble.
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
  skin.Show(true);
}

void BubbleComponentCollectibleBubble::LeftTheRack() {
  auto* effect =
      gameplayService->BubblePool().GetSpecialPFX(SpecialPFX::CollectionHazardHit, GetTransform().Position());
  auto* found = effect ? effect->Get<FoundCollectible>() : nullptr;
  if (!found || !skin.Original()) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayDooberingCoinsSound);
  found->Show(*skin.Original());
  skin.Show(false);
}

void FoundCollectible::Show(const CollectibleBubbleSkin& original) {
  const float x = GetTransform().Position().x;
  words->GetTransform().SetLocalPosition({std::clamp(x, -wordsReach, wordsReach) - x, 0, 0});
  words->SetActive(!CoversOtherWords());
  if (!skin.Wear(original, *graphicsParent)) return;
  auto& layers = *graphicsParent->Get<Vexo::SwitchSortingLayer>();
  layers.CollectAllBelow();
  layers.SwitchToMainSortingLayer();
}

/// True for a neighbour of a collectible that was found just before.
bool FoundCollectible::CoversOtherWords() const {
  const Engine::Vec3 here = words->GetTransform().Position();
  // Effects that are shown have no parent, so all are among the scene's roots.
  return std::ranges::any_of(Object().Scene()->Roots(), [&](const auto& object) {
    const auto* other = object->Active() ? object->template Get<FoundCollectible>() : nullptr;
    if (!other || other == this || !other->words->ActiveSelf()) return false;
    const Engine::Vec3 distance = other->words->GetTransform().Position() - here;
    return std::abs(distance.x) < wordsSize.x && std::abs(distance.y) < wordsSize.y;
  });
}

}  // namespace QIV::Gameplay::BubbleComponents
