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
  // Freezes bubbleAmount bubbles every turnAmount turns, or none if either number is below 1.
  int turnAmount = 1, bubbleAmount = 1;
  float frozenBubbleFadeSpeed = 1;
  SpecialPFX shatteringPFX = SpecialPFX::FreezerHazardShattering, freezeEffect = SpecialPFX::None;
  std::string freezeAnimationName = "freezer_static_exit";
  Engine::Curve freezingAnimationCurve{{{0, 0}, {0.5f, 1}}};  // x: seconds; y: opacity of the ice
  float timeDelayForFreezingEffect = 1.2f;                    // seconds
};

/// Every few turns while on the screen, freezes bubbles beside itself or beside the ice connected to it.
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
  // Contains a bubble once for each of its sides that touches the freezer or ice.
  std::vector<IBubble*> possibleFrozenBubbles;
  std::vector<IBubble*> alreadyFrozenBubbles;
};

/// Each bubble that can freeze has this component. A frozen bubble matches nothing. A new neighbour thaws all
/// connected ice at the end of the turn.
class BubbleComponentFrozenBubble : public BubbleComponent<BubbleComponentData> {
 public:
  static void Describe(Engine::Description<BubbleComponentFrozenBubble>& d) {
    d.Base<BubbleComponent>().Fields<&BubbleComponentFrozenBubble::ice>();
  }
  /// Called when the ice breaks or its bubble is despawned. clusterID is the id that SetupComponent has
  /// returned.
  EventList<BubbleComponentFrozenBubble*, int /*clusterID*/, IBubble*> OnRevealed{3};

  /// Freezes the bubble, and returns the id of its new cluster. `settings` must live as long as the ice.
  int SetupComponent(const Engine::Asset<Engine::Sprite>& visuals, const BubbleComponentFreezerData& settings,
                     BubbleComponentFreezer* freezer = nullptr);
  /// Breaks the ice of this bubble alone. The caller must have set the bubble's new status. With
  /// revealOnDespawn, there is no effect and no sound.
  void Reveal(bool revealOnDespawn = false);
  /// Returns the freezer that last froze this bubble.
  BubbleComponentFreezer* FreezerBubbleReference() const { return freezerBubbleReference.Get(); }
  bool IsFrozen() const { return settings; }

  void Created() override;

 private:
  void Initialize() override {}
  void Clear();
  void NeighbourAdded(RackHexField* ownField, RackHexField* newcomerField);
  void ResolveBubbleComponents(RackHexField* ownField);
  static void Thaw(RackHexField& field);
  void BreakIce();
  Engine::Routine FadeIn();

  Engine::Ref<Engine::SpriteRenderer> ice;
  const BubbleComponentFreezerData* settings = nullptr;  // null while the bubble isn't frozen
  Engine::Ref<BubbleComponentFreezer> freezerBubbleReference;
  int clusterID = -1;
  Engine::RoutineHandle fading;
};

}  // namespace QIV::Gameplay::BubbleComponents
