// The charge drainer: takes charge from the charge bar when a bubble lands beside it.
#pragma once
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/ui/animation/swarm_lerper.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentChargeDrainerData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentChargeDrainerData>& d) {
    d.Base<BubbleComponentData>();
  }
};

/// When a bubble lands beside this one, the charge bar loses a fixed fraction of a full charge, even if
/// another component has already destroyed the new bubble. A full bar loses nothing. The turn waits for the
/// drain effect.
class BubbleComponentChargeDrainer : public BubbleComponent<BubbleComponentChargeDrainerData>,
                                     public ISuicideDelayingComponent {
 public:
  enum class States { Uninitialized, Initialized, WaitingToDrain, Draining };
  static void Describe(Engine::Description<BubbleComponentChargeDrainer>& d);

  bool IsDelayingSuicide() const override { return turnWaits; }
  DelayEnded& OnSuicideDelayNoLongerNeeded() override { return onSuicideDelayNoLongerNeeded; }
  States CurrentState() const { return currentState; }

  void Created() override;

 private:
  void Initialize() override;
  void Clear();
  void OtherComponentAttemptedBubbleDestruction(bool success);
  void NeighbourPlaced(RackHexField* ownField, RackHexField* newcomerField);
  bool CostsCharge(const RackHexField& newcomerField) const;
  bool DrainingFinished();
  void Drain();
  void AllowDestructionOfBubble();
  void StartFlyingEffect(Engine::Vec3 start);
  void SpawnEffectMover();
  void LerperReachedTarget(Engine::SceneObject*, Engine::Tracked*, Engine::Tracked*) { EndFlight(); }
  void EndFlight();

  SpecialPFX drainPFX = SpecialPFX::None, lerpingFromChargbarPFX = SpecialPFX::None;
  Vexo::SwarmLerperAnimationSettings lerperSettings;
  float drainAmountInPercent = 20;

  States currentState = States::Uninitialized;
  bool turnWaits = false;
  Engine::Ref<Vexo::PoolSystem::ScenePoolItem> flyingEffect;
  Vexo::SwarmLerperAnimation* effectMover = nullptr;  // moves flyingEffect; null while no effect flies
  DelayEnded onSuicideDelayNoLongerNeeded{1};
};

}  // namespace QIV::Gameplay::BubbleComponents
