// Wood and other things that break when bubbles land beside them.
#pragma once
#include "game/core/time/duration.h"
#include "game/gameplay/bubbles/components/bubble_component.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentFragileNeighbourData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentFragileNeighbourData>& d) {
    d.Base<BubbleComponentData>();
  }
};

/// The bubble loses a hit point for each new neighbour. At 0 hit points, it is destroyed. The components in
/// suicideDelayingComponents can delay the damage, and prevent the destruction.
class BubbleComponentFragileNeighbour : public BubbleComponent<BubbleComponentFragileNeighbourData> {
 public:
  enum class States { Uninitialized, Initialized, SuicideDelayed, SuicidePrevented, CommitingSuicide };
  static void Describe(Engine::Description<BubbleComponentFragileNeighbour>& d);

  int CurrentHealth() const { return currentHealth; }
  States CurrentState() const { return currentState; }

  void Created() override;

 private:
  void Initialize() override;
  void Clear();
  void NeighbourPlaced(RackHexField* ownField, RackHexField* newcomerField);
  void KeepTurnWaitingForDamage(RackHexField& ownField);
  bool IsDamagedBy(const RackHexField& newcomerField) const;
  void TakeDamage();
  void ShowCrack();
  void StartBreaking();
  void SuicideDelayEnded(bool commitSuicide, RackHexField*, ISuicideDelayingComponent*);
  bool DamageAnimationFinished();
  void UpdateDamage();
  bool MustDamageWait() const;
  void UpdateOverlay();
  void FirePFX();
  void AboutToBeDestroyed(RackHexField*) { FirePFX(); }
  void BubbleFellOffScreen(IBubble*) { FirePFX(); }

  int maxHealth = 2;
  bool noDamageFromMatchedBubbles = false;
  // Indexed by the remaining health.
  std::vector<SpecialPFX> damageTakenPFX;
  std::vector<Engine::Ref<Engine::SceneObject>> visualOverlay;
  Vexo::Duration destructionDelay{0.3f}, animationDelay{1};
  bool isUsingMultiStageHiding = true;  // if false, all overlays are always shown
  // Components of the same bubble that react to a hit before the bubble takes damage.
  std::vector<Engine::Ref<ISuicideDelayingComponent>> suicideDelayingComponents;

  int currentHealth = 0;
  States currentState = States::Uninitialized;
  bool turnWaits = false;
  bool isSavedFromNextHit = false;  // by one of the suicideDelayingComponents
};

}  // namespace QIV::Gameplay::BubbleComponents
