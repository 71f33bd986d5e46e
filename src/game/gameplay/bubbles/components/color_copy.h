// The colour copy: a bubble that takes the colour of the first shot beside it.
#pragma once
#include "game/core/time/duration.h"
#include "game/gameplay/bubbles/bubble_graphics.h"
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/bubbles/components/color_animator.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentColorCopyData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentColorCopyData>& d) {
    d.Base<BubbleComponentData>();
  }
};

/// Starts as a blocker without a colour, even if the level gives it one. The first coloured shot that settles
/// beside the bubble colours it. From then on, it matches like any other bubble.
class BubbleComponentColorCopy : public ColoredBubbleComponent<BubbleComponentColorCopyData> {
 public:
  enum class States { Uninitialized, Initialized, WaitingForColorTransition, ColorTransition, Colored };
  static void Describe(Engine::Description<BubbleComponentColorCopy>& d);

  States CurrentState() const { return currentState; }
  /// Gives the colour `to` to a bubble that has none yet. BubbleColor::Random, in this class also called
  /// `uncolored`, makes the bubble colourless again.
  void ChangeColor(BubbleColor to);
  /// If colorSwitcher is null, an animation clip must call this when the new colour is fully shown. The turn
  /// waits for this call.
  void OnAnimationFinished();

  void Created() override;

 private:
  void Initialize() override;
  void NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(RackHexField* parent, RackHexField* neighbour);
  bool IsUncolored() const {
    return currentState == States::Initialized || currentState == States::WaitingForColorTransition;
  }
  void RemoveColor();
  void ShowUncolored();
  void StartTransitionAfterOthers(BubbleColor to);
  void StartTransition(BubbleColor to);
  void ShowColored(BubbleColor color);
  void UpdateClusters();
  bool WaitForColorTransition();
  void UpdateColorTransition();
  void ColorSwitched(BubbleColor newColor);
  void ResolveBubbleComponents(RackHexField*);
  void Clear();

  static constexpr BubbleColor uncolored = BubbleColor::Random;  // stands for "no colour" in this class

  ColorAnimator colorAnimator;
  // The graphics of the coloured and of the uncoloured bubble. One of them is shown.
  Engine::Ref<BubbleGraphics> colorSwitcher, colorSwitcherForUncolored;
  Vexo::DurationGamePlay durationForColorSwitcher{0.3f};
  float relativeDelayBettweenColorChangers = 0.5f;  // as a fraction of durationForColorSwitcher
  BubbleStatus uncoloredBlockerBubbleStatus = BubbleStatus::Blocker;

  States currentState = States::Uninitialized;
  BubbleColor shownColor = uncolored;
  Vexo::DurationGamePlay delayDurationForColorSwitcher;
  BubbleColor colorToChangeToAfterDelay = BubbleColor::None;
};

}  // namespace QIV::Gameplay::BubbleComponents
