// The only place where bubbles and their effects are made.
#pragma once
#include "game/collections/dictionary.h"
#include "game/core/pools/particle_pool_item.h"
#include "game/gameplay/bubbles/bubble.h"
#include "game/gameplay/bubbles/proxy_bubble.h"
#include "game/gameplay/contracts/special_pfx.h"
#include "game/ui/animation/swarm_lerper.h"

namespace QIV::Gameplay {

class BubbleColorTypeConverter;

/// Effects that return to their pool when their particles are gone.
class ParticlePool : public Vexo::PoolSystem::ScenePool<Vexo::PoolSystem::PFX::ParticlePoolItem> {
 public:
  static void Describe(Engine::Description<ParticlePool>& d);
};

class SwarmLerperAnimationPool : public Vexo::PoolSystem::ScenePool<Vexo::SwarmLerperAnimation> {
 public:
  static void Describe(Engine::Description<SwarmLerperAnimationPool>& d);
  /// Stops all swarms and returns them to the pool.
  void DeactivateAll(bool fireReachedTargetEventForStillActiveSwarmElements);
};

/// Has a pool for each family of bubbles and for each effect. Templates are found by name, such as
/// gameplay/bubbles/Wheel and gameplay/effects/OilBubbleSplash. All levels share one BubbleTemplatesPool.
class BubbleTemplatesPool : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<BubbleTemplatesPool>& d);

  EventList<Bubble*> OnBubblePoolExpanded{2};  // called for each bubble that is created

  void Inject(IGameplayServiceForBubbles& gameplayService, IRackForBubbles& rack);
  /// Creates the pools, or returns the previous level's bubbles to them.
  void Initialize(const BubbleColorTypeConverter& converter);

  struct NewBubble {
    Bubble* bubble = nullptr;  // null for BubbleType::None, and for a colourless type without a template
    bool isBiggerThan1 = false, isAnchor = false;
  };
  /// If `parent` isn't null, it becomes the bubble's field.
  NewBubble GetBubble(BubbleData* data, Engine::Vec3 position = {0, 0, 0}, RackHexField* parent = nullptr);
  /// For bubbles that have no entry in the level's data.
  NewBubble GetBubble(BubbleType type, Engine::Vec3 position = {0, 0, 0}, RackHexField* parent = nullptr);
  /// Returns a proxy for a field that a larger bubble covers. It has a colour if the actual bubble has one.
  IBubble& GetProxyBubble(IBubble& actualBubble, Engine::Vec3 position = {0, 0, 0});
  /// Shows the effect and returns it. Returns null if there is no effect for this kind.
  Vexo::PoolSystem::ScenePoolItem* GetSpecialPFX(SpecialPFX kind, Engine::Vec3 position);
  /// Shows the effect in this field, and moves it with the rack.
  Vexo::PoolSystem::ScenePoolItem* GetSpecialPFX(SpecialPFX kind, const RackHexField& field);
  Vexo::PoolSystem::ScenePoolItem* GetMatchingPFX(const IBubble& bubble, Engine::Vec3 position);
  void InterruptAllBubbles();
  void DespawnAllBubbles();
  /// Destroys unused bubbles and effects, except kinds that have an entry in bubbleCapacities or
  /// effectCapacities.
  void FreeRareKinds();
  SwarmLerperAnimationPool* SwarmLerperPool() const { return swarmLerperPool.Get(); }

 private:
  /// What all bubbles with the same template have in common.
  struct FamilyTraits {
    bool isBiggerThan1, isAnchor;
  };
  template <class Pool, class Kind>
  void MakePools(const std::string& folder, Vexo::GCFree::Dictionary<Kind, Pool*>& pools);
  void MakeBubblePools();
  void MakeEffectPools();
  NewBubble SpawnBubble(BubbleType type, BubbleData* data, Engine::Vec3 position, RackHexField* parent);
  FamilyTraits TraitsOf(BubbleType family, const IBubble& bubble);
  void PrepareCreatedBubble(Bubble* bubble);
  void ShowMatchingPFX(IBubble* bubble);

  Vexo::GCFree::Dictionary<BubbleColor, Engine::Colour> popColors;  // white if a colour isn't listed
  Engine::Ref<ProxyBubblePool> proxyBubblePool;
  Engine::Ref<ColoredProxyBubblePool> coloredProxyBubblePool;
  Engine::Ref<ParticlePool> bubbleParticleTemplatePools, bubbleParticleTemplatePoolsR2,
      bubbleParticleTemplatePoolsR3;
  Engine::Ref<SwarmLerperAnimationPool> swarmLerperPool;
  // Initial pool sizes of the kinds that appear in large numbers.
  Vexo::GCFree::Dictionary<BubbleType, int> bubbleCapacities;
  Vexo::GCFree::Dictionary<SpecialPFX, int> effectCapacities;

  Vexo::GCFree::Dictionary<BubbleType, BubblePool*> bubbleTemplatePools{64};
  Vexo::GCFree::Dictionary<SpecialPFX, ParticlePool*> bubbleSpecialPFXTemplatePools{64};
  std::vector<Engine::Asset<Engine::ObjectTree>> templates;  // keeps them loaded while the pools need them
  Vexo::GCFree::Dictionary<BubbleType, FamilyTraits> traitsByFamily{64};
  const BubbleColorTypeConverter* converter = nullptr;
  IGameplayServiceForBubbles* gameplayService = nullptr;
  IRackForBubbles* rack = nullptr;
  bool initialized = false;
};

}  // namespace QIV::Gameplay
