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

/// A newcomer beside its bubble costs a share of a full charge bar, also when another component of the bubble
/// has destroyed it already. A bar that is full keeps what it holds. The turn waits for the drain effect.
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
  void NeighbourPlaced(RackHexField* own, RackHexField* newcomers);
  bool DrainingFinished();
  void Drain();
  void LerperReachedTarget(Engine::SceneObject*, Engine::Tracked* effect, Engine::Tracked*);
  void GiveSwarmBack();

  SpecialPFX drainPFX = SpecialPFX::None, lerpingFromChargbarPFX = SpecialPFX::None;
  Vexo::SwarmLerperAnimationSettings lerperSettings;
  float drainAmountInPercent = 20;

  States currentState = States::Uninitialized;
  bool turnWaits = false;
  Vexo::SwarmLerperAnimation* swarm = nullptr;  // while light flies
  DelayEnded onSuicideDelayNoLongerNeeded{1};
};

}  // namespace QIV::Gameplay::BubbleComponents
