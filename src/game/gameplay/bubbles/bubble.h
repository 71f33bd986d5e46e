// A bubble: on the launcher, in flight, in a field of the rack, popping, falling.
#pragma once
#include "engine/animate/animator.h"
#include "game/core/pools/pool.h"
#include "game/core/time/duration.h"
#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay {

/// Protects its bubble from being matched, destroyed or dropped.
class IIndestructibilityBubbleComponent {
 public:
  virtual ~IIndestructibilityBubbleComponent() = default;
  virtual bool IsIndestructible() const = 0;
};

/// The usual changes of state:
/// - Idle -> ShotAtRack -> LerpingToParentHexField -> Idle
/// - Idle -> AboutToBeMatched -> WaitForMatching -> Destroyed -> Despawned
/// - Idle -> Destroyed -> Despawned
/// - Idle -> Dropping -> Despawned
/// - Idle -> ResolvingBubbleComponents -> Idle
///
/// RulesOf lists all that are allowed. Any other change is logged, but still made.
class Bubble : public Vexo::PoolSystem::ScenePoolItem,
               public Vexo::PoolSystem::IPoolable,
               public IBubble,
               public ILaunchableBubble {
 public:
  static void Describe(Engine::Description<Bubble>& d);
  Bubble();

  // IBasicBubbleInfo
  BubbleType Type() const override { return data ? data->BubbleType() : BubbleType::None; }
  void SetType(BubbleType type);
  BubbleStatus Status() const override { return status; }
  void SetStatus(BubbleStatus value) override { status = value; }
  Engine::Colour DefaultColor() const override { return {0.51372f, 0.1411f, 0.839215f, 1}; }
  float Radius() const override { return radius * 1.27f; }
  BubbleData* GetData() const override { return data; }
  Engine::SceneObject& BubbleObject() const override { return Object(); }
  void Despawn() override;

  // IBubble
  void SetRadius(float value) override { radius = value; }
  /// Returns Destroyed while the bubble is in its pool.
  BubbleState CurrentState() const override {
    return Object().ActiveSelf() ? currentState : BubbleState::Destroyed;
  }
  RackHexField* ParentHexField() const override { return parentHexField; }
  void AssignParentHexField(RackHexField* field) override { parentHexField = field; }
  bool Initialized() const override { return initialized; }
  int NumberOfBounces() const override { return bounceInfo ? bounceInfo->NumberOfBounces() : 0; }
  bool WasPlacedOnRackSinceStart() const override { return wasPlacedOnRackSinceStart; }
  void SetWasPlacedOnRackSinceStart(bool value) override { wasPlacedOnRackSinceStart = value; }
  ExecutedTurnAction ReasonForBubbleBeingConvertedToEnergy() const override { return reasonForLeaving; }
  bool IsIndestructible() const override { return IsProtected() || currentState != BubbleState::Idle; }
  HexFieldHighlightTypes HighlightType() const override { return highlightType; }
  std::vector<BubbleType>& AffectedByHazards() override { return affectedByHazards; }

  /// Creates data that belong to this bubble, not to the level or the hopper.
  BubbleData& CreateOwnData(BubbleType type) { return ownData = BubbleData(type); }
  void Initialize(BubbleData* data, IGameplayServiceForBubbles* gameplayService, IRackForBubbles* rack,
                  bool initializationIsDone = true,
                  RackHexField* parentIfDirectlyPlacedOnRack = nullptr) override;
  void Clear() override;
  void NeedToBeRevealed() override { onNeedToBeRevealed.CallListeners(); }
  void AddImpactInfoProvider(IImpactInfoProvider* provider) override { infoProviders.push_back(provider); }
  IBubble* Matched(int resolutionStepNumber, bool triggerMatchedParticles = true, float delay = 0) override;
  using ScenePoolItem::Destroyed;  // otherwise hidden by the overload below
  IBubble* Destroyed(RackHexField*& parent, bool triggerMatchedParticles = false) override;
  void CollidedWithRack(RackHexField* field, Engine::Vec2 flightDirection,
                        Engine::Vec2 relativeVelocity) override;
  IBubble* Drop(ExecutedTurnAction action) override;
  virtual void StopDropping();
  /// Returns the bubble to Idle from any state, so that it can be despawned at the end of a level.
  void Interrupt();
  void NotificationAfterBubbleWasPlaced(RackHexField* field) override {
    onAfterBubbleWasPlaced.CallListeners(field);
  }
  void NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(RackHexField* parent,
                                                             RackHexField* neighbour) override;
  void NotificationAfterBubbleWasPlacedInNeighbourHood(RackHexField* parent,
                                                       RackHexField* neighbour) override {
    onAfterBubbleWasPlacedInNeighbourHood.CallListeners(parent, neighbour);
  }
  void PlayHitAnimation(float delay, RackHexField* field, Engine::Vec2 direction) override {
    onBubbleNeedsImpactAnimation.CallListeners({delay, field, direction});
  }
  void BubbleWasPlacedInRackAfterCollision() override;
  bool ResolveBubbleComponents(RackHexField* parentHexField) override;
  Engine::SceneObject& ComponentObject() const override { return Object(); }

  // ILaunchableBubble
  IBubble& AsBubble() override { return *this; }
  void PlacedOnLauncher() override { onPlacedOnLauncher.CallListeners(); }
  void Launch(Engine::Vec2 direction, float power) override;
  int GetImpactExtent() const override {
    return infoProviders.empty() ? -1 : infoProviders[0]->GetImpactExtent();
  }
  ImpactType GetImpactType() const override {
    return infoProviders.empty() ? ImpactType::None : infoProviders[0]->GetImpactType();
  }
  float LaunchDelay() const override {
    return data && !data->BubbleComponentData().empty() ? data->LaunchDelay() : 0;
  }
  EventList<ILaunchableBubble*>& OnLaunchedBubble() override { return onLaunchedBubble; }
  OrderedEventList<IBubble*>& OnDespawnedWithReference() override { return onDespawnedWithReference; }

  void Created() override;
  void Spawned() override {}
  void Despawned() override;

 protected:
  void CompleteInitialization();

 private:
  struct StateRules;
  static const StateRules& RulesOf(BubbleState state);
  void ChangeState(BubbleState next);
  void LogIfForbidden(BubbleState next) const;
  void StartUpdating(BubbleState newState);
  void StopUpdating();
  bool IsProtected() const;
  void FireTrigger(std::string_view name);
  void PlayEnergySound();

  // The BubbleManager calls these functions to update the bubble in its current state.
  void UpdateLerping();
  void UpdateAboutToBeMatched();
  void UpdateWaitForMatching();
  void UpdateDestroyed();
  void UpdateDropping();

  EventList<ILaunchableBubble*> onLaunchedBubble{1};

  BubbleData* data = nullptr;
  BubbleData ownData;
  float lifeTimeOverride = -1;  // seconds that the bubble falls; if negative, the shared settings apply
  HexFieldHighlightTypes highlightType = HexFieldHighlightTypes::R1;
  Vexo::DurationGamePlay lerpingToParentHexfieldDuration{0.2f};
  std::vector<Engine::Ref<IIndestructibilityBubbleComponent>> indestructibilityComponents;
  Engine::Ref<Engine::Animator> animator;
  float radius = 0.5f;

  Engine::Vec3 positionToLerpFrom{0};
  IGameplayServiceForBubbles* gameplayService = nullptr;
  IRackForBubbles* rack = nullptr;
  ExecutedTurnAction reasonForLeaving = ExecutedTurnAction::None;
  std::vector<IImpactInfoProvider*> infoProviders;  // on the bubble's own object
  Vexo::Duration dropDuration, timeUntilMatch;
  BubbleStatus status = BubbleStatus::Default;
  BubbleState currentState = BubbleState::Idle;
  RackHexField* parentHexField = nullptr;
  bool initialized = false, wasPlacedOnRackSinceStart = false;
  IBounceInfo* bounceInfo = nullptr;
  std::vector<BubbleType> affectedByHazards;
};

class BubblePool : public Vexo::PoolSystem::ScenePool<Bubble> {
 public:
  static void Describe(Engine::Description<BubblePool>& d);
};

}  // namespace QIV::Gameplay
