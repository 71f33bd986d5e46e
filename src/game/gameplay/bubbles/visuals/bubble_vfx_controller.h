// The effects of a special bubble: as it comes onto the launcher, waits there, flies and lands.
#pragma once
#include "game/core/pools/pool_item.h"
#include "game/core/time/duration.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/contracts/special_pfx.h"

namespace QIV::Gameplay {

class BubbleVFXController : public Vexo::SceneBehaviour {
 public:
  enum class BubbleVFXState { Uninitialized, Initialized, PlacedOnLauncher, Launched, Impact };
  struct ParticleCycle {
    static void Describe(Engine::Description<ParticleCycle>& d) {
      d.Fields<&ParticleCycle::particle, &ParticleCycle::timeOffset>();
    }
    SpecialPFX particle = SpecialPFX::None;
    float timeOffset = 0;  // seconds after the bubble is placed on the launcher
  };
  static void Describe(Engine::Description<BubbleVFXController>& d);
  BubbleVFXController() { currentActiveItems.reserve(5); }

  BubbleVFXState CurrentState() const { return currentState; }
  bool ParticeOfKindIsRunning(SpecialPFX kind) const;

  void Created() override;
  void Update() override;

 private:
  struct RunningEffect {
    Engine::Ref<Vexo::PoolSystem::ScenePoolItem> item;
    SpecialPFX kind;
  };
  void Initialize(const BubbleComponentDataList&, IGameplayServiceForBubbles* service, IRackForBubbles*);
  void OnPlacedOnLauncher();
  void OnLaunched(Engine::Vec2 direction, float power);
  void OnImpact();
  void Clear();
  void SwitchState(BubbleVFXState state);
  void StartEffect(const ParticleCycle& cycle, bool movesWithBubble);
  Engine::SceneObject& EffectParent() const;
  void StartWhenDue(const ParticleCycle& cycle);
  void ShowVisuals(bool show);

  Engine::Ref<Engine::SceneObject> bubbleVisuals;  // hidden until timeTillBubbleAppears has passed
  std::vector<ParticleCycle> introductionParticles;
  ParticleCycle idleParticle, trailParticle, explosionParticle;
  float timeTillBubbleAppears = 0;  // seconds
  // Effects that move with the bubble are children of this object. If null, they are children of the bubble.
  Engine::Ref<Engine::SceneObject> vfxParent;

  IBubble* bubble = nullptr;  // on this object or one of its parents
  IGameplayServiceForBubbles* gameplayService = nullptr;
  BubbleVFXState currentState = BubbleVFXState::Uninitialized;
  Vexo::Duration currentTimer{3};
  std::vector<RunningEffect> currentActiveItems;
};

}  // namespace QIV::Gameplay
