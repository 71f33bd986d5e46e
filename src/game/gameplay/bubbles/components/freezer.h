// The freezer, and the frozen bubbles around it.
#pragma once
#include "engine/animate/animator.h"
#include "engine/base/curve.h"
#include "engine/render/sprite_renderer.h"
#include "game/gameplay/bubbles/components/bubble_component.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentFreezerData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentFreezerData>& d);

  int TurnAmount() const { return turnAmount; }
  int BubbleAmount() const { return bubbleAmount; }
  float FrozenBubbleFadeSpeed() const { return frozenBubbleFadeSpeed; }
  SpecialPFX ShatteringPFX() const { return shatteringPFX; }
  SpecialPFX FreezeEffect() const { return freezeEffect; }
  const std::string& FreezeAnimationName() const { return freezeAnimationName; }
  const Engine::Curve& FreezingAnimationCurve() const { return freezingAnimationCurve; }
  float TimeDelayForFreezingEffect() const { return timeDelayForFreezingEffect; }

 private:
  int turnAmount = 1, bubbleAmount = 1;  // so many bubbles each so many turns; below 1: none
  float frozenBubbleFadeSpeed = 1;
  SpecialPFX shatteringPFX = SpecialPFX::FreezerHazardShattering, freezeEffect = SpecialPFX::None;
  std::string freezeAnimationName = "freezer_static_exit";
  Engine::Curve freezingAnimationCurve{{{0, 0}, {0.5f, 1}}};  // how thick the ice is, by seconds
  float timeDelayForFreezingEffect = 1.2f;                    // seconds
};

/// Every so many turns on the screen it freezes bubbles beside itself or beside the ice that it has made.
class BubbleComponentFreezer : public BubbleComponent<BubbleComponentFreezerData> {
 public:
  static void Describe(Engine::Description<BubbleComponentFreezer>& d) {
    d.Base<BubbleComponent>()
        .Fields<&BubbleComponentFreezer::freezerAnimator, &BubbleComponentFreezer::frozenBubbleVisuals>();
  }
  BubbleComponentFreezer();
  void Created() override;

 private:
  void Initialize() override;
  void Clear();
  void TurnResolved(TurnVariables);
  void FreezeOne();
  void CollectFrozenBubblesAndPotentialFrozenBubbles(const RackHexField& field);

  Engine::Ref<Engine::Animator> freezerAnimator;
  Engine::Asset<Engine::Sprite> frozenBubbleVisuals;  // the ice that it makes
  int turnsPassed = 0;
  std::vector<IBubble*> possibleFrozenBubbles;  // once for each side on which it touches ice
  std::vector<IBubble*> alreadyFrozenBubbles;
};

/// Lies dormant on each bubble that can freeze. In the ice a bubble matches with no other. A newcomer beside
/// it thaws all ice that hangs together, at the end of the turn.
class BubbleComponentFrozenBubble : public BubbleComponent<BubbleComponentData> {
 public:
  static void Describe(Engine::Description<BubbleComponentFrozenBubble>& d) {
    d.Base<BubbleComponent>().Fields<&BubbleComponentFrozenBubble::ice>();
  }
  /// Once for each freezing: when the ice breaks, or goes with its bubble.
  EventList<BubbleComponentFrozenBubble*, int /*clusterID, as it froze*/, IBubble*> OnRevealed{3};

  /// Freezes its bubble, also for other rules than a freezer's. The settings must outlast the ice. Gives the
  /// cluster that it stands in now.
  int SetupComponent(const Engine::Asset<Engine::Sprite>& visuals, const BubbleComponentFreezerData& settings,
                     BubbleComponentFreezer* freezer = nullptr);
  /// Breaks the ice of this bubble alone. What status it has then is up to the caller, who sets it before. On
  /// despawn there is nothing to see or hear.
  void Reveal(bool revealOnDespawn = false);
  /// The freezer that made its last ice.
  BubbleComponentFreezer* FreezerBubbleReference() const { return freezerBubbleReference.Get(); }
  bool IsFrozen() const { return settings; }

  void Created() override;

 private:
  void Initialize() override {}
  void Clear();
  void NeighbourAdded(RackHexField* own, RackHexField* newcomers);
  void ResolveBubbleComponents(RackHexField* own);
  static void Thaw(RackHexField& field);
  void BreakIce();
  Engine::Routine FadeIn();

  Engine::Ref<Engine::SpriteRenderer> ice;
  const BubbleComponentFreezerData* settings = nullptr;  // of the ice; none: it isn't frozen
  Engine::Ref<BubbleComponentFreezer> freezerBubbleReference;
  int clusterID = -1;
  Engine::RoutineHandle fading;
};

}  // namespace QIV::Gameplay::BubbleComponents
