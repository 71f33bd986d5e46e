// Bosses, and the barriers above them.
#pragma once
#include "game/core/time/duration.h"
#include "game/gameplay/bubbles/components/barrier.h"
#include "game/gameplay/bubbles/components/fake_color.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentBossData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentBossData>& d) { d.Base<BubbleComponentData>(); }
};

/// A bubble that settles beside the boss defeats him if it has his colour. After any other hit, he takes the
/// colour of the next bubble in the launcher, and can't be defeated in the same turn.
class BubbleComponentBoss : public BubbleComponent<BubbleComponentBossData> {
 public:
  enum class States {
    Uninitialized,
    BossIsInDaHouse,  // undefeated
    BossGotMatched,
    WaitingForMatch,  // his last animation plays, and the turn waits
    Destroyed
  };
  static void Describe(Engine::Description<BubbleComponentBoss>& d);
  void Created() override;

 private:
  void Initialize() override;
  int OrderOnBoss() const override { return 1; }
  bool IsUndefeated() const { return currentState == States::BossIsInDaHouse; }
  bool IsPlayingLastAnimation() const { return currentState == States::WaitingForMatch; }
  void NewNeighbourWithMatchingColorWasAdded(RackHexField* neighbour);
  void NewNeighbourWithNonMatchingColorWasAdded(RackHexField*) { ChangeBubbleColor(); }
  void ChangeBubbleColor();
  void TakeColorOfNextShot();
  void PlayHitAnimation() const;
  void ResolveBubbleComponents(RackHexField* field);
  void StartLastAnimation();
  void DestroyBoss(RackHexField& field);
  void DestroyMatchingNeighbour();
  void BecomeUndefeated();

  Engine::Ref<BubbleComponentFakeColor> colorFaker;
  Engine::Ref<BubbleComponentIndestructibility> indestructibilityComponent;
  Vexo::DurationAnimation delayBeforeDestruction{1};
  Engine::Ref<Engine::Animator> animator;
  std::string hitAnimationTrigger;  // fired when a hit defeats the boss or changes his colour

  States currentState = States::Uninitialized;
  int lastTurnColorChanged = -1;
  RackHexField* neighbourWithBubbleThatMatchedBoss = nullptr;
};

class BubbleComponentStagingData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentStagingData>& d) {
    d.Base<BubbleComponentData>().Fields<&BubbleComponentStagingData::d, &BubbleComponentStagingData::r>();
  }
  bool DeadlyBarrier() const { return d; }
  int DistanceToBarrier() const { return r; }  // in rows

 private:
  void AfterRead() override {
    Engine::Require(r >= 1, "r, the distance from the boss to its wall in rows, must be at least 1");
  }

  bool d = false;
  int r = 5;
};

/// Builds a barrier above the boss, and removes it when he is destroyed.
class BubbleComponentStaging : public BubbleComponent<BubbleComponentStagingData> {
 public:
  static void Describe(Engine::Description<BubbleComponentStaging>& d) { d.Base<BubbleComponent>(); }
  BubbleComponentStaging();
  void Created() override;

 private:
  void Initialize() override;
  int OrderOnBoss() const override { return 2; }
  void CreateBarrier(RackHexField& bossField);
  static void RemoveOverlappingBubble(RackHexField& field);
  void PlaceBarrierBubble(RackHexField& field);
  void ResolveBubbleComponents(RackHexField* field);
  void AboutToBeDestroyed(RackHexField* field);

  std::vector<RackHexField*> barrierFields;
};

}  // namespace QIV::Gameplay::BubbleComponents
