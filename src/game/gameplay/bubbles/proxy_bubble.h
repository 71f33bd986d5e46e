// Proxy bubbles fill the fields that a larger bubble covers around its centre.
#pragma once
#include "game/core/listeners/proxy_event_list.h"
#include "game/core/pools/pool.h"
#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay {

/// The rack treats a proxy like any other bubble. The proxy forwards most calls to the actual bubble, and its
/// listeners also hear the events of that bubble. When the actual bubble is gone, the proxy returns to its
/// pool.
class ProxyBubble : public Vexo::PoolSystem::ScenePoolItem,
                    public Vexo::PoolSystem::IPoolable,
                    public IBubble {
 public:
  enum class State { Uninitialized, Initialized, Despawned };
  static void Describe(Engine::Description<ProxyBubble>& d) { d.Base<ScenePoolItem>(); }

  /// Returns null if the bubble is gone. Then also returns this proxy to its pool.
  IBubble* ActualBubble() const;
  /// Pass null to detach the proxy from its bubble. The proxy keeps its own listeners in any case.
  virtual void AssignActualBubble(IBubble* bubble);

  // IBasicBubbleInfo
  BubbleType Type() const override { return ForwardOr(&IBubble::Type, BubbleType::None); }
  BubbleStatus Status() const override { return ForwardOr(&IBubble::Status, BubbleStatus::Default); }
  void SetStatus(BubbleStatus status) override { Forward(&IBubble::SetStatus, status); }
  Engine::Colour DefaultColor() const override { return ForwardOr(&IBubble::DefaultColor, Engine::Colour{}); }
  float Radius() const override { return ForwardOr(&IBubble::Radius, 0.f); }
  BubbleData* GetData() const override { return ForwardOr(&IBubble::GetData, nullptr); }
  Engine::SceneObject& BubbleObject() const override { return Object(); }
  void Despawn() override;

  // IBubble
  void SetRadius(float radius) override { Forward(&IBubble::SetRadius, radius); }
  BubbleState CurrentState() const override {
    return ForwardOr(&IBubble::CurrentState, BubbleState::Despawned);
  }
  /// Returns the centre field of the actual bubble, not the field that holds the proxy.
  RackHexField* ParentHexField() const override { return ForwardOr(&IBubble::ParentHexField, nullptr); }
  void AssignParentHexField(RackHexField*) override {}
  bool IsProxy() const override { return true; }
  IBubble& WholeBubble() override {
    IBubble* bubble = ActualBubble();
    return bubble ? *bubble : *this;
  }
  bool Initialized() const override { return ForwardOr(&IBubble::Initialized, false); }
  int NumberOfBounces() const override { return ForwardOr(&IBubble::NumberOfBounces, 0); }
  bool WasPlacedOnRackSinceStart() const override {
    return ForwardOr(&IBubble::WasPlacedOnRackSinceStart, false);
  }
  void SetWasPlacedOnRackSinceStart(bool value) override {
    Forward(&IBubble::SetWasPlacedOnRackSinceStart, value);
  }
  ExecutedTurnAction ReasonForBubbleBeingConvertedToEnergy() const override {
    return ForwardOr(&IBubble::ReasonForBubbleBeingConvertedToEnergy, ExecutedTurnAction::None);
  }
  bool IsIndestructible() const override { return ForwardOr(&IBubble::IsIndestructible, false); }
  HexFieldHighlightTypes HighlightType() const override {
    return ForwardOr(&IBubble::HighlightType, HexFieldHighlightTypes::R1);
  }
  std::vector<BubbleType>& AffectedByHazards() override { return affectedByHazards; }

  /// Only changes the state of the proxy, as the actual bubble is already initialized.
  void Initialize(BubbleData*, IGameplayServiceForBubbles*, IRackForBubbles*, bool, RackHexField*) override {
    currentState = State::Initialized;
  }
  void NeedToBeRevealed() override {}
  void AddImpactInfoProvider(IImpactInfoProvider* provider) override {
    Forward(&IBubble::AddImpactInfoProvider, provider);
  }
  IBubble* Matched(int resolutionStepNumber, bool triggerMatchedParticles, float delay) override {
    return ForwardOr(&IBubble::Matched, nullptr, resolutionStepNumber, triggerMatchedParticles, delay);
  }
  using ScenePoolItem::Destroyed;  // otherwise hidden by the overload below
  IBubble* Destroyed(RackHexField*& parent, bool triggerMatchedParticles) override;
  void CollidedWithRack(RackHexField* field, Engine::Vec2 flightDirection,
                        Engine::Vec2 relativeVelocity) override {
    Forward(&IBubble::CollidedWithRack, field, flightDirection, relativeVelocity);
  }
  IBubble* Drop(ExecutedTurnAction action) override { return ForwardOr(&IBubble::Drop, nullptr, action); }
  void NotificationAfterBubbleWasPlaced(RackHexField* field) override {
    Forward(&IBubble::NotificationAfterBubbleWasPlaced, field);
  }
  void NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(RackHexField* parent,
                                                             RackHexField* neighbour) override {
    Forward(&IBubble::NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood, parent, neighbour);
  }
  void NotificationAfterBubbleWasPlacedInNeighbourHood(RackHexField* parent,
                                                       RackHexField* neighbour) override {
    Forward(&IBubble::NotificationAfterBubbleWasPlacedInNeighbourHood, parent, neighbour);
  }
  /// Does nothing: a big bubble is only animated in its centre field.
  void PlayHitAnimation(float, RackHexField*, Engine::Vec2) override {}
  void BubbleWasPlacedInRackAfterCollision() override {
    Forward(&IBubble::BubbleWasPlacedInRackAfterCollision);
  }
  /// Does nothing: the components of a big bubble only act in its centre field.
  bool ResolveBubbleComponents(RackHexField*) override { return true; }
  Engine::SceneObject& ComponentObject() const override;

  void Clear() override;
  void Spawned() override;
  void Despawned() override { Clear(); }

 private:
  /// Calls a function of the actual bubble, and returns its result. Returns `otherwise` if the bubble is
  /// gone.
  template <class R, class... P, class... A>
  R ForwardOr(R (IBubble::*function)(P...), std::type_identity_t<R> otherwise, A&&... a) {
    IBubble* bubble = ActualBubble();
    return bubble ? (bubble->*function)(std::forward<A>(a)...) : otherwise;
  }
  template <class C, class R>
  R ForwardOr(R (C::*function)() const, std::type_identity_t<R> otherwise) const {
    const IBubble* bubble = ActualBubble();
    return bubble ? (bubble->*function)() : otherwise;
  }
  template <class C, class... P, class... A>
  void Forward(void (C::*function)(P...), A&&... a) {
    if (IBubble* bubble = ActualBubble()) (bubble->*function)(std::forward<A>(a)...);
  }

  State currentState = State::Uninitialized;
  Engine::Ref<IBubble> actualBubble;
  std::vector<BubbleType> affectedByHazards;
};

/// The proxy of a coloured bubble. It joins clusters of the bubble's colour.
class ColoredProxyBubble : public ProxyBubble, public IColoredBubble {
 public:
  static void Describe(Engine::Description<ColoredProxyBubble>& d);

  IColoredBubble* ActualColoredBubble() const { return dynamic_cast<IColoredBubble*>(ActualBubble()); }
  void AssignActualBubble(IBubble* bubble) override;

  IBubble& AsBubble() override { return *this; }
  EventList<BubbleColor>& OnColorSwitched() override { return onColorSwitched; }
  BubbleColor Color() const override;
  using ProxyBubble::Initialize;
  void Initialize(BubbleData* data, IGameplayServiceForBubbles* gameplayService, IRackForBubbles* rack,
                  BubbleColor color, RackHexField* parentIfDirectlyPlacedOnRack) override;
  void ShowVisuals(bool show) override;
  void SwitchColor(BubbleColor color, BubbleType type) override;
  void SwitchColor(BubbleColor color) override;

 private:
  ProxyEventList<BubbleColor> onColorSwitched{1};
};

class ProxyBubblePool : public Vexo::PoolSystem::ScenePool<ProxyBubble> {
 public:
  static void Describe(Engine::Description<ProxyBubblePool>& d);
};
class ColoredProxyBubblePool : public Vexo::PoolSystem::ScenePool<ColoredProxyBubble> {
 public:
  static void Describe(Engine::Description<ColoredProxyBubblePool>& d);
};

}  // namespace QIV::Gameplay
