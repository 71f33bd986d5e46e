#include "game/gameplay/bubbles/bubble_templates_pool.h"

#include "game/gameplay/bubbles/bubble_color_type_converter.h"
#include "game/gameplay/bubbles/colored_bubble.h"
#include "game/gameplay/bubbles/components/i_bubble_component.h"

namespace QIV::Gameplay {

using Engine::Listen;

static const Engine::Registered<ParticlePool, SwarmLerperAnimationPool, BubbleTemplatesPool> registered;

void SwarmLerperAnimationPool::DeactivateAll(bool fireReachedTargetEventForStillActiveSwarmElements) {
  ExcecuteActionOnAllInactiveItems([&](Vexo::SwarmLerperAnimation& swarm) {
    swarm.Deactivate(fireReachedTargetEventForStillActiveSwarmElements);
  });
  DespawnAll();
}

void BubbleTemplatesPool::Describe(Engine::Description<BubbleTemplatesPool>& d) {
  using Self = BubbleTemplatesPool;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::bubbleTemplatePools, &Self::bubbleParticleTemplatePools,
              &Self::bubbleParticleTemplatePoolsR2, &Self::bubbleParticleTemplatePoolsR3,
              &Self::bubbleSpecialPFXTemplatePools, &Self::swarmLerperPool>();
}

void BubbleTemplatesPool::Inject(IGameplayServiceForBubbles& service, IRackForBubbles& newRack) {
  gameplayService = &service;
  rack = &newRack;
}

void BubbleTemplatesPool::Initialize(const BubbleColorTypeConverter& levelConverter) {
  if (initialized) {
    for (auto& [family, pool] : bubbleTemplatePools) {
      pool->DespawnAll();
      pool->ExcecuteActionOnAllInactiveItems([](Bubble& bubble) { bubble.Clear(); });
    }
  } else {
    for (auto& [family, pool] : bubbleTemplatePools) {
      poolByFamily.Add(family, pool.Get());
      pool->OnPoolExpanded().RegisterListener(Listen<&BubbleTemplatesPool::PoolGrew>(this));
      pool->Initialize();
    }
    for (auto& pool :
         {bubbleParticleTemplatePools, bubbleParticleTemplatePoolsR2, bubbleParticleTemplatePoolsR3})
      if (pool) pool->Initialize();
    for (auto& [kind, pool] : bubbleSpecialPFXTemplatePools)
      if (pool) pool->Initialize();
    if (swarmLerperPool) swarmLerperPool->Initialize();
    initialized = true;
  }
  converter = &levelConverter;
}

void BubbleTemplatesPool::DespawnAllBubbles() {
  for (auto& [family, pool] : bubbleTemplatePools) pool->DespawnAll();
}

BubblePool* BubbleTemplatesPool::PoolOf(BubbleType family) const {
  BubblePool* pool = nullptr;
  poolByFamily.TryGetValue(family, pool);
  return pool;
}

BubbleTemplatesPool::Made BubbleTemplatesPool::GetBubble(BubbleData* data, Engine::Vec3 position,
                                                         RackHexField* parent) {
  const BubbleType type = data ? data->BubbleType() : BubbleType::None;
  if (type == BubbleType::None) return {};
  const BubbleType family = BubbleTypeExtension::GetTemplateBubbleType(type);
  const bool coloured = BubbleTypeExtension::IsColoredOrRandom(type);
  BubblePool* pool =
      coloured ? poolByFamily[family] : PoolOf(family);  // content must have all coloured families
  if (!pool) return {};
  Bubble& bubble = pool->Spawn(position);
  if (coloured)
    dynamic_cast<IColoredBubble&>(bubble).Initialize(data, gameplayService, rack, converter->Convert(type),
                                                     parent);
  else
    bubble.Initialize(data, gameplayService, rack, true, parent);
  const Facts facts = FactsOf(family, bubble);
  return {&bubble, facts.isBiggerThan1, facts.isAnchor};
}

// All colours of a family share a template, so the first bubble answers for all.
BubbleTemplatesPool::Facts BubbleTemplatesPool::FactsOf(BubbleType family, const IBubble& bubble) {
  Facts facts;
  if (!factsByFamily.TryGetValue(family, facts)) {
    facts = {bubble.GetBubbleComponent<IBubbleComponentBiggerThan1Bubble>() != nullptr,
             bubble.GetBubbleComponent<IAnchorPoint>() != nullptr};
    factsByFamily.Add(family, facts);
  }
  return facts;
}

void BubbleTemplatesPool::PoolGrew(Bubble* bubble) {
  OnBubblePoolExpanded.CallListeners(bubble);
  bubble->OnMatched().RegisterListener(Listen<&BubbleTemplatesPool::ShowMatchingPFX>(this));
  bubble->OnDroppedOutOfScreenWithReference().RegisterListener(
      Listen<&BubbleTemplatesPool::ShowMatchingPFX>(this));
}

void BubbleTemplatesPool::ShowMatchingPFX(IBubble* bubble) {
  GetMatchingPFX(*bubble, bubble->BubbleObject().GetTransform().Position());
}

Vexo::PoolSystem::ScenePoolItem* BubbleTemplatesPool::GetMatchingPFX(const IBubble& bubble,
                                                                     Engine::Vec3 position) {
  if (bubble.Type() == BubbleType::None) return nullptr;
  const auto shape = bubble.HighlightType();
  const auto& pool = shape == HexFieldHighlightTypes::R1   ? bubbleParticleTemplatePools
                     : shape == HexFieldHighlightTypes::R3 ? bubbleParticleTemplatePoolsR3
                                                           : bubbleParticleTemplatePoolsR2;
  return pool ? &pool->Spawn(position) : nullptr;
}

Vexo::PoolSystem::ScenePoolItem* BubbleTemplatesPool::GetSpecialPFX(SpecialPFX kind, Engine::Vec3 position) {
  for (auto& [own, pool] : bubbleSpecialPFXTemplatePools)
    if (own == kind && pool) return &pool->Spawn(position);
  return nullptr;
}

}  // namespace QIV::Gameplay
