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

/// A bubble that lands beside this one drains the charge bar by a share of a full one, even if another
/// component has already destroyed it. A full bar isn't drained. The turn waits for the drain effect.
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
  Vexo::SwarmLerperAnimation* swarm = nullptr;  // while the drain effect flies
  DelayEnded onSuicideDelayNoLongerNeeded{1};
};

}  // namespace QIV::Gameplay::BubbleComponents
