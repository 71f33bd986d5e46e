// Spikes: they destroy, or suck in, what lands beside them.
#pragma once
#include "engine/animate/animator.h"
#include "engine/base/curve.h"
#include "game/core/time/duration.h"
#include "game/gameplay/bubbles/components/bubble_component.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentSpikesData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentSpikesData>& d) { d.Base<BubbleComponentData>(); }
};

/// Destroys a new neighbour that hasn't matched. If suckInOtherBubble is set, the neighbour first spirals
/// into this bubble and shrinks. The turn waits until this is over.
class BubbleComponentSpikes : public BubbleComponent<BubbleComponentSpikesData>,
                              public IDestroyNewNeigbours,
                              public ISuicideDelayingComponent {
 public:
  enum class States { Uninitialized, Initialized, WaitingForDelayedExecution, WaitingToSuckIn, SuckingIn };
  static void Describe(Engine::Description<BubbleComponentSpikes>& d);

  EventList<bool>& OnAttemptedToDestroyNewNeigbour() override { return onAttemptedToDestroyNewNeigbour; }
  bool IsDelayingSuicide() const override { return turnWaits; }
  DelayEnded& OnSuicideDelayNoLongerNeeded() override { return onSuicideDelayNoLongerNeeded; }
  States CurrentState() const { return currentState; }

  void Created() override;

 private:
  /// The bubble that is being sucked in, and its scale and distance at the start.
  struct BubbleSuckingInValues {
    IBubble* bubbleToSuckIn = nullptr;
    Engine::Vec3 initialLocalBubbleScale{1};
    float initialLocalBubbleDistanceToCenter = 0;
  };

  void Initialize() override;
  void Clear();
  void NeighbourPlaced(RackHexField* ownField, RackHexField* newcomerField);
  void ExecuteEffect();
  void ExecuteEffectWhileTurnWaits();
  void ShowHit() const;
  void DespawnOrSuckIn(IBubble& newcomer);
  void PrepareSuckingIn(IBubble& newcomer);
  void StartSuckingIn();
  void SuckIn();
  void DespawnSuckedInBubble();
  bool ReactiveAnimationFinished();
  void LetTurnContinue();

  SpecialPFX pfxOnOtherBubble = SpecialPFX::None, pfxOnThisBubble = SpecialPFX::None;
  Engine::Ref<Engine::Animator> animator;
  std::string animationTriggerOnPoppingAnotherBubble = "ExtendSpikes";
  bool destroyOtherBubbleRightOnContact = false, suckInOtherBubble = false;
  // Curves over suckingInDuration: x is 0 at its start and 1 at its end.
  Engine::Curve suckingInDistanceToCenterOverTime{{{0, 1}, {1, 0}}};
  Engine::Curve suckingInRotationSpeedFactor{{{0, 0.5f}, {1, 0.1f}}};
  Engine::Curve suckingInSizeOverTime{{{0, 1}, {1, 0.1f}}};
  bool rotateClockwise = true;
  float rotationSpeed = 3;
  Vexo::DurationAnimation suckingInDuration{0.4f};

  States currentState = States::Uninitialized;
  BubbleSuckingInValues bubbleSuckingInValues;
  bool turnWaits = false;
  // The fields of this bubble and of its newest neighbour, which is destroyed:
  RackHexField *spikesField = nullptr, *victimField = nullptr;
  EventList<bool> onAttemptedToDestroyNewNeigbour{2};
  DelayEnded onSuicideDelayNoLongerNeeded{1};
};

}  // namespace QIV::Gameplay::BubbleComponents
