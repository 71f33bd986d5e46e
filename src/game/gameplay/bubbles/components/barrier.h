// Barriers across the rack, and indestructible bubbles.
#pragma once
#include "engine/physics/collider.h"
#include "game/gameplay/bubbles/bubble.h"
#include "game/gameplay/bubbles/components/bubble_component.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentIndestructibilityData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentIndestructibilityData>& d) {
    d.Base<BubbleComponentData>();
  }
};

/// Can protect its bubble from being matched, destroyed or dropped. The template must list this component in
/// the bubble's indestructibilityComponents.
class BubbleComponentIndestructibility : public BubbleComponent<BubbleComponentIndestructibilityData>,
                                         public IIndestructibilityBubbleComponent {
 public:
  enum class States { Uninitialized, Initialized, Indestructible, Destructible, Destroyed };
  static void Describe(Engine::Description<BubbleComponentIndestructibility>& d) {
    d.Base<BubbleComponent>().Fields<&BubbleComponentIndestructibility::startIndestructible>();
  }

  /// Called when this component has protected the bubble: each time IsIndestructible returns true.
  mutable EventList<> OnPreventingDestruction;

  bool IsIndestructible() const override;
  /// Does nothing if the bubble has been destroyed or is in its pool.
  void SwitchDestructibility(bool indestructible);
  bool StartsIndestructible() const { return startIndestructible; }

  void Created() override;

 private:
  void Initialize() override;
  void MarkAsDestroyed() { currentState = States::Destroyed; }
  void BubbleIsDestroyed(RackHexField*) { MarkAsDestroyed(); }

  bool startIndestructible = true;
  States currentState = States::Uninitialized;
};

class BubbleComponentBarrierData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentBarrierData>& d) { d.Base<BubbleComponentData>(); }
};

/// A piece of a barrier. The rack doesn't show the rows above the barrier. The pieces at the ends of the row
/// extend to the side walls.
class BubbleComponentBarrier : public BubbleComponent<BubbleComponentBarrierData> {
 public:
  enum class States { Uninitialized, Initialized, Destroyed };
  enum class Placements { LeftHandBorder = -1, InTheField = 0, RightHandBorder = 1 };
  static void Describe(Engine::Description<BubbleComponentBarrier>& d) {
    d.Base<BubbleComponent>()
        .Fields<&BubbleComponentBarrier::leftExtension, &BubbleComponentBarrier::rightExtension,
                &BubbleComponentBarrier::breakingPFX>();
  }

  /// Removes the bubble from the rack, even if it is indestructible.
  void RemoveBarrier();
  Placements CurrentPlacement() const { return currentPlacement; }

  void Created() override;

 private:
  void Initialize() override;
  void BubbleDespawned();

  Engine::Ref<Engine::Collider> leftExtension, rightExtension;
  SpecialPFX breakingPFX = SpecialPFX::None;
  States currentState = States::Uninitialized;
  Placements currentPlacement = Placements::InTheField;
  BubbleComponentIndestructibility* barrierIndestructibility = nullptr;
};

}  // namespace QIV::Gameplay::BubbleComponents
