// The obscured bubble: oil hides its colour until something happens beside it.
#pragma once
#include "engine/animate/animator.h"
#include "game/core/time/duration.h"
#include "game/gameplay/bubbles/bubble_manager.h"
#include "game/gameplay/bubbles/components/bubble_component.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentObscuredData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentObscuredData>& d) { d.Base<BubbleComponentData>(); }
};

/// Hides the bubble's colour under oil. The oil clears when a shot settles beside the bubble, or when the
/// bubble or a neighbour is matched. Matched bubbles only pop after the oil has cleared.
class BubbleComponentObscured : public BubbleComponent<BubbleComponentObscuredData>,
                                public IAmPausingTheBubbleManager {
 public:
  enum class States { Uninitialized, Initialized, WaitingForReveal, Revealing, Revealed };
  enum class ClearingReasons { None, NewNeighbour, BubbleMatched, NeighbourMatched };
  static void Describe(Engine::Description<BubbleComponentObscured>& d);

  States CurrentState() const { return currentState; }
  bool StillValidAndPausing() const override;
  /// Called by clips when the oil is gone. The turn waits for this call, but not longer than
  /// durationForClearing.
  void OnAnimationFinished();

  void Created() override;

 private:
  void Initialize() override;
  void Clear();
  void ListenToNeighboursOnceRackIsBuilt();
  void RackHasBeenConstructed();
  void ListenToNeighbours(RackHexField& ownField);
  void ListenToNeighbour(RackHexField& neighbour);
  void ListenToMatchOf(IBubble& neighbour);
  void StopListeningToNeighbour(RackHexField* neighbour, IBubble* formerBubble);
  void StopListeningToNeighbours(RackHexField* ownField, IBubble*);
  void StopListeningToLeftovers();

  void NeighbourSettled(RackHexField* ownField, RackHexField* newcomerField);
  void AboutToBeMatched(const PendingMatch& match);
  bool MayOwnMatchClearOil() const;
  void NeighbourAboutToBeMatched(const PendingMatch& match);
  void NeedsToBeRevealed() { NeighbourAboutToBeMatched({}); }

  void ScheduleReveal(ClearingReasons reason, Vexo::DurationGamePlay& clearingDelay);
  bool WaitForReveal();
  static void ExtendLongestClearingDelay(float seconds);
  void RevealWhenDue();
  void UpdateGapAfterMatchedBubbles();
  void Reveal();

  Engine::Ref<Engine::Animator> obscuredLayerAnimator;  // with the triggers "Obscured" and "Clear"
  Vexo::DurationGamePlay clearingDelayOnNewNeighbour{0.3f};
  // If a match clears the oil, the delay is PendingMatch::delay multiplied by one of these factors.
  float clearingDelayFactorOnMatch = 1.5f, clearingDelayFactorOnMatchOnNeighbour = 1.5f;
  // A pause after the delay of the last matched bubble. The oil on its neighbours waits until it is over.
  Vexo::DurationGamePlay gapDurationBetweenMatchngAndMatchingOnNeighbours{0.3f};
  Vexo::DurationGamePlay durationForClearing{0.3f};
  SpecialPFX revealFX = SpecialPFX::OilBubbleSplash;

  Vexo::DurationGamePlay clearingDelayOnMatch, clearingDelayOnMatchOnNeighbour;
  Vexo::DurationGamePlay* currentClearingDelay = nullptr;
  std::vector<IBubble*> neighboursListenedTo;
  States currentState = States::Uninitialized;
  ClearingReasons currentClearingReason = ClearingReasons::None;
};

}  // namespace QIV::Gameplay::BubbleComponents
