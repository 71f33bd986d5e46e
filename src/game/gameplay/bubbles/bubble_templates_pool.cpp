/*
 * Makes the pools of bubbles and effects from templates, and hands out items that are ready for
 * use. Inject and Initialize must both run before the first GetBubble, because SpawnBubble passes
 * the service, the rack and the converted colour on to the new bubble. Each bubble is connected to
 * ShowMatchingPFX once, when its pool creates it. After that, its pop effect appears without
 * further calls, whenever it reports a match or a drop out of the screen. Lookups by kind go
 * through dictionaries, whose indexer throws for a missing key, so the code asks first wherever a
 * missing template is allowed.
 */
#include "game/gameplay/bubbles/bubble_templates_pool.h"

#include "game/gameplay/bubbles/colored_bubble.h"
#include "game/gameplay/contracts/bubble_color_type_converter.h"
#include "game/gameplay/contracts/i_bubble_component.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {

void ParticlePool::Describe(Engine::Description<ParticlePool>& d) { d.Base<ScenePool>(); }

void SwarmLerperAnimationPool::Describe(Engine::Description<SwarmLerperAnimationPool>& d) {
  d.Base<ScenePool>();
}

using Engine::Listen;

ENGINE_REGISTER(ParticlePool, SwarmLerperAnimationPool, BubbleTemplatesPool);

void SwarmLerperAnimationPool::DeactivateAll(bool fireReachedTargetEventForStillActiveSwarmElements) {
  ExcecuteActionOnAllInactiveItems([&](Vexo::SwarmLerperAnimation& swarm) {
    swarm.Deactivate(fireReachedTargetEventForStillActiveSwarmElements);
  });
  DespawnAll();
}

void BubbleTemplatesPool::Describe(Engine::Description<BubbleTemplatesPool>& d) {
  using Self = BubbleTemplatesPool;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::popColors, &Self::proxyBubblePool, &Self::coloredProxyBubblePool,
              &Self::bubbleParticleTemplatePools, &Self::bubbleParticleTemplatePoolsR2,
              &Self::bubbleParticleTemplatePoolsR3, &Self::swarmLerperPool, &Self::bubbleCapacities,
              &Self::effectCapacities>();
}

// Keeps only the addresses, so both objects must outlive their use here. Bubbles that are spawned
// after another call get the new pair.
void BubbleTemplatesPool::Inject(IGameplayServiceForBubbles& service, IRackForBubbles& newRack) {
  gameplayService = &service;
  rack = &newRack;
}

/// Makes a pool for each `Kind` that has a template in `folder`. Each pool starts with one item and grows as
/// levels need more.
template <class Pool, class Kind>
void BubbleTemplatesPool::MakePools(const std::string& folder, Vexo::GCFree::Dictionary<Kind, Pool*>& pools) {
  // What the pool holds: bubbles, or effects.
  using Item = std::remove_pointer_t<decltype(std::declval<Pool>().Template())>;
  for (const Kind kind : Engine::NamesOf<Kind>::Values()) {
    // The enumerator's name is also the template's file name. Renaming an enumerator without its
    // template leaves the kind without a pool, and nothing reports it, as the loop just goes on.
    const std::string name(Engine::NamesOf<Kind>::Name(kind));
    const auto itemTemplate = Engine::Template<Item>::Load(folder + name);
    if (!itemTemplate) continue;
    templates.push_back(itemTemplate.Tree());
    pools.Add(kind, &Engine::World::Current().Make(name, &Object()).template Add<Pool>());
    // The listener has to be registered before Initialize, which creates the first item. Otherwise
    // that bubble would miss PrepareCreatedBubble and pop without an effect.
    if constexpr (std::is_same_v<Pool, BubblePool>)  // effects need no preparation
      pools[kind]->OnPoolExpanded().RegisterListener(
          Listen<&BubbleTemplatesPool::PrepareCreatedBubble>(this));
    pools[kind]->Initialize(*itemTemplate, /*capacity=*/1);
  }
}

void BubbleTemplatesPool::Initialize(const BubbleColorTypeConverter& levelConverter) {
  // Pools are built on the first call only. Later calls keep them and just take back the bubbles.
  if (initialized) {
    DespawnAllBubbles();
  } else {
    MakeBubblePools();
    MakeEffectPools();
    initialized = true;
  }
  // Set on both paths, since each level can bring its own converter. Only the address is kept, so
  // the converter must exist for as long as coloured bubbles are spawned.
  converter = &levelConverter;
}

void BubbleTemplatesPool::MakeBubblePools() {
  MakePools("gameplay/bubbles/", bubbleTemplatePools);
  // Needs the pools from MakePools. An entry in bubbleCapacities for a kind without a template
  // makes the indexer throw.
  for (const auto& [kind, capacity] : bubbleCapacities) bubbleTemplatePools[kind]->IncreaseCapacity(capacity);
  // A big bubble covers several fields. A proxy stands for it in each field around its centre.
  if (proxyBubblePool) proxyBubblePool->Initialize();
  if (coloredProxyBubblePool) coloredProxyBubblePool->Initialize();
}

void BubbleTemplatesPool::MakeEffectPools() {
  // The effects of popping bubbles: of plain ones, and of big ones with a radius (R) of 2 and 3 fields.
  for (auto& popEffects :
       {bubbleParticleTemplatePools, bubbleParticleTemplatePoolsR2, bubbleParticleTemplatePoolsR3})
    if (popEffects) popEffects->Initialize();
  MakePools("gameplay/effects/", bubbleSpecialPFXTemplatePools);
  // As with the bubbles, each kind listed here must have a template.
  for (const auto& [kind, capacity] : effectCapacities)
    bubbleSpecialPFXTemplatePools[kind]->IncreaseCapacity(capacity);
  // If this pool isn't set, SwarmLerperPool() returns null.
  if (swarmLerperPool) swarmLerperPool->Initialize();  // its swarms fly effects to a target
}

// Reaches only bubbles in use. Proxies have pools of their own and aren't visited.
void BubbleTemplatesPool::InterruptAllBubbles() {
  for (BubblePool* pool : bubbleTemplatePools.Values())
    for (int i = 0; i < pool->ActiveItemCount(); ++i) pool->GetActiveItemByIndex(i).Interrupt();
}

void BubbleTemplatesPool::DespawnAllBubbles() {
  for (BubblePool* pool : bubbleTemplatePools.Values()) {
    // Must come first. It makes all bubbles of the pool inactive, so that the step below also
    // reaches those that were still in use.
    pool->DespawnAll();
    // Ends whatever outlives its bubble, such as the splinters of a cluster bomb.
    pool->ExcecuteActionOnAllInactiveItems([](Bubble& bubble) { bubble.Clear(); });
  }
}

void BubbleTemplatesPool::FreeRareKinds() {
  const auto freeRare = [](const auto& pools, const auto& capacities) {
    // Bubbles and effects in use are left alone, and so are the pools themselves. Only the key
    // counts: a kind listed with a capacity of 0 is kept too.
    for (const auto& [kind, pool] : pools)
      if (!capacities.ContainsKey(kind))
        pool->ExcecuteActionOnAllInactiveItems([](auto& item) { Engine::Destroy(&item.Object()); });
  };
  freeRare(bubbleTemplatePools, bubbleCapacities);
  freeRare(bubbleSpecialPFXTemplatePools, effectCapacities);
}

BubbleTemplatesPool::NewBubble BubbleTemplatesPool::GetBubble(BubbleData* data, Engine::Vec3 position,
                                                              RackHexField* parent) {
  // Null data counts as BubbleType::None, which gives a result without a bubble.
  return SpawnBubble(data ? data->BubbleType() : BubbleType::None, data, position, parent);
}
BubbleTemplatesPool::NewBubble BubbleTemplatesPool::GetBubble(BubbleType type, Engine::Vec3 position,
                                                              RackHexField* parent) {
  // Without data from the level, SpawnBubble lets the bubble create its own.
  return SpawnBubble(type, nullptr, position, parent);
}

BubbleTemplatesPool::NewBubble BubbleTemplatesPool::SpawnBubble(BubbleType type, BubbleData* data,
                                                                Engine::Vec3 position, RackHexField* parent) {
  if (type == BubbleType::None) return {};
  // Several types can share one template. The family selects the pool, while the exact type is
  // still needed below for the data and the colour.
  const BubbleType family = BubbleTypeExtension::GetTemplateBubbleType(type);
  const bool coloured = BubbleTypeExtension::IsColoredOrRandom(type);
  if (!coloured && !bubbleTemplatePools.ContainsKey(family)) return {};
  BubblePool* pool = bubbleTemplatePools[family];  // throws if a coloured bubble has no template
  Bubble& bubble = pool->Spawn(position);
  // Has to wait for Spawn, as the bubble itself supplies the missing data. From here on, `data`
  // isn't null.
  if (!data) data = &bubble.CreateOwnData(type);
  // The cast throws std::bad_cast if the template of a coloured family isn't an IColoredBubble.
  // This branch also needs the converter from Initialize.
  if (coloured)
    dynamic_cast<IColoredBubble&>(bubble).Initialize(data, gameplayService, rack, converter->Convert(type),
                                                     parent);
  else
    bubble.Initialize(data, gameplayService, rack, /*initializationIsDone=*/true, parent);
  const FamilyTraits traits = TraitsOf(family, bubble);
  return {&bubble, traits.isBiggerThan1, traits.isAnchor};
}

IBubble& BubbleTemplatesPool::GetProxyBubble(IBubble& actualBubble, Engine::Vec3 position) {
  // Whether the actual bubble implements IColoredBubble decides the pool, not its current colour.
  // The chosen pool must be set, as this isn't checked here.
  ProxyBubble& proxy = dynamic_cast<IColoredBubble*>(&actualBubble)
                           ? coloredProxyBubblePool->Spawn(position, /*setActive=*/false)
                           : proxyBubblePool->Spawn(position, /*setActive=*/false);
  proxy.AssignActualBubble(&actualBubble);
  // With setActive = false, the pool leaves these two steps to its caller.
  proxy.Object().SetActive(true);
  // Comes last, so that the listeners find a proxy that is active and already knows its actual
  // bubble.
  proxy.OnSpawn().CallListeners();
  return proxy;
}

/// All bubbles of a family have the same template. So only the first one is examined, and the result is
/// remembered.
BubbleTemplatesPool::FamilyTraits BubbleTemplatesPool::TraitsOf(BubbleType family, const IBubble& bubble) {
  // Has no defined values until either TryGetValue or the branch below fills it.
  FamilyTraits traits;
  if (!traitsByFamily.TryGetValue(family, traits)) {
    traits = {.isBiggerThan1 = bubble.GetBubbleComponent<IBubbleComponentBiggerThan1Bubble>() != nullptr,
              .isAnchor = bubble.GetBubbleComponent<IAnchorPoint>() != nullptr};
    // Families with neither trait are stored as well, which saves examining them again.
    traitsByFamily.Add(family, traits);
  }
  return traits;
}

// Runs once per created bubble, not per spawn. Registering at each spawn would add the same
// listeners again whenever a bubble is reused.
void BubbleTemplatesPool::PrepareCreatedBubble(Bubble* bubble) {
  OnBubblePoolExpanded.CallListeners(bubble);
  bubble->OnMatched().RegisterListener(Listen<&BubbleTemplatesPool::ShowMatchingPFX>(this));
  bubble->OnDroppedOutOfScreenWithReference().RegisterListener(
      Listen<&BubbleTemplatesPool::ShowMatchingPFX>(this));
}

void BubbleTemplatesPool::ShowMatchingPFX(IBubble* bubble) {
  // The returned effect can be ignored: spawning already shows it, and it goes back to its pool by
  // itself.
  GetMatchingPFX(*bubble, bubble->BubbleObject().GetTransform().Position());
}

/// Shows the effect of a popping bubble, in the bubble's size and colour.
Vexo::PoolSystem::ScenePoolItem* BubbleTemplatesPool::GetMatchingPFX(const IBubble& bubble,
                                                                     Engine::Vec3 position) {
  if (bubble.Type() == BubbleType::None) return nullptr;
  // R1 and R3 have effects of their own. Any other shape gets the R2 effect, and so would a newly
  // added one.
  const auto shape = bubble.HighlightType();
  const auto& pool = shape == HexFieldHighlightTypes::R1   ? bubbleParticleTemplatePools
                     : shape == HexFieldHighlightTypes::R3 ? bubbleParticleTemplatePoolsR3
                                                           : bubbleParticleTemplatePoolsR2;
  // A missing pool only means that no effect is shown, so callers must expect null.
  if (!pool) return nullptr;
  auto& popEffect = pool->Spawn(position);
  Engine::Colour popColour;
  const auto* colored = dynamic_cast<const IColoredBubble*>(&bubble);
  // Colourless bubbles and unlisted colours get the default colour. It must be set explicitly,
  // because a reused effect could still have the colour of its last bubble.
  if (!colored || !popColors.TryGetValue(colored->Color(), popColour)) popColour = Engine::Colour();
  // Colours the particle systems in all active parts of the effect, as one effect can consist of
  // several.
  popEffect.Object().Visit(/*inactiveToo=*/false, [popColour](const Engine::SceneObject& part) {
    if (auto* particles = part.Get<Engine::ParticleSystem>()) particles->SetColour(popColour);
    return true;  // visit the next part
  });
  return &popEffect;
}

Vexo::PoolSystem::ScenePoolItem* BubbleTemplatesPool::GetSpecialPFX(SpecialPFX kind, Engine::Vec3 position) {
  ParticlePool* pool = nullptr;
  // TryGetValue instead of the indexer, so that a kind without a template gives null and doesn't
  // throw.
  return bubbleSpecialPFXTemplatePools.TryGetValue(kind, pool) ? &pool->Spawn(position) : nullptr;
}

Vexo::PoolSystem::ScenePoolItem* BubbleTemplatesPool::GetSpecialPFX(SpecialPFX kind,
                                                                    const RackHexField& field) {
  auto* effect = GetSpecialPFX(kind, field.GetTransform().Position());
  // Without the rack as its parent, the effect would stay behind when the rack moves.
  if (effect) effect->Object().SetParent(&field.Rack()->RackObject());
  return effect;
}

}  // namespace QIV::Gameplay
