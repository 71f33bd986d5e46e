// The grumpy ghost: its neighbours are see-through while it is solid.
#pragma once
#include "engine/animate/animator.h"
#include "game/gameplay/bubbles/components/ethereal.h"
#include "game/ui/rendering/switch_sorting_layer.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentDynamicEthereal;

/// A ghost that also changes the plain bubbles beside it. They are see-through while the ghost is solid, and
/// solid while the ghost is see-through.
class BubbleComponentGrumpyGhost : public BubbleComponentEthereal {
 public:
  using BubbleColorAnimationDictionary = Vexo::GCFree::Dictionary<BubbleColor, Engine::Ref<Engine::Animator>>;
  static void Describe(Engine::Description<BubbleComponentGrumpyGhost>& d);
  BubbleComponentGrumpyGhost() { surroundingBubbles.reserve(6); }
  void Created() override;

  /// Called when a neighbour leaves the rack.
  void RemoveNeighbour(const BubbleComponentDynamicEthereal& neighbour);
  float AlphaOf(bool solid) const {
    return solid ? targetAlphaValueOpaqueOfSurroundingGhost : targetAlphaValueTransparentOfSurroundingGhost;
  }

 protected:
  void Initialize() override;
  void Clear() override;
  void ChangeFadeStatus(bool transparent, bool onInit) override;
  void ExecuteVisualChange(bool transparent) override;
  void PlayChangeSound() const override;

 private:
  void RackWasConstructed();
  void BubbleWasPlacedInNeighbourHood(RackHexField*, RackHexField* neighbour);
  BubbleColorAnimationDictionary& AnimatorsForChange(bool toTransparent);
  Engine::Routine DelayVisualChange(bool transparent);

  float targetAlphaValueOpaqueOfSurroundingGhost = 1, targetAlphaValueTransparentOfSurroundingGhost = 0.5f;
  float delayBeforeStateChange = 0.3f;  // seconds until the ghost's picture changes
  // The animators of the ghost, by colour. "Opaque" and "Transparent" describe its neighbours, not the ghost.
  BubbleColorAnimationDictionary transitionToOpaqueAnimations, transitionToTransparentAnimations;
  std::string transitionAnimationName;
  std::vector<BubbleComponentDynamicEthereal*> surroundingBubbles;
  Engine::RoutineHandle visualChange;
};

/// Fades a plain bubble while a grumpy ghost beside it is solid. If there are several ghosts, the one that
/// changed last decides.
class BubbleComponentDynamicEthereal : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<BubbleComponentDynamicEthereal>& d) {
    d.Base<Vexo::SceneBehaviour>()
        .FieldsFromSameObject<&BubbleComponentDynamicEthereal::bubble,
                              &BubbleComponentDynamicEthereal::bubblePhysics>();
  }
  BubbleComponentDynamicEthereal() { ghostCommands.reserve(6); }
  void Created() override;

  void SetupComponent(bool isFadedOnStart, float alphaWhileSolid = 1, float alphaWhileFaded = 0.5f);
  /// Does nothing to a frozen bubble. If `updateRack` is true, also updates the clusters.
  void ChangeState(bool solid, bool updateRack);

  bool Follows(const BubbleComponentGrumpyGhost& ghost) const;
  void Follow(BubbleComponentGrumpyGhost& ghost, bool solid);
  void StopFollowing(const BubbleComponentGrumpyGhost& ghost);

 private:
  struct GhostCommand {
    BubbleComponentGrumpyGhost* ghost;
    bool solid;
  };
  void SetSolid(bool solid);
  void ApplyLastCommand();
  void Clear();

  Engine::Ref<IBubble> bubble;
  Engine::Ref<BubblePhysicsController> bubblePhysics;
  Vexo::SwitchSortingLayer* sprites = nullptr;
  float alphaWhileSolid = 1, alphaWhileFaded = 0.5f;
  bool mustBeRestored = false;              // true if Clear() must make the bubble solid again
  std::vector<GhostCommand> ghostCommands;  // one for each ghost beside this bubble; the last one counts
};

}  // namespace QIV::Gameplay::BubbleComponents
