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

/// Starts without a colour, as a blocker, whatever the level says. The first coloured shot that comes to rest
/// beside it gives it its own, for good, and then it matches like any other. Several that are touched in one
/// turn change one after another.
class BubbleComponentColorCopy : public ColoredBubbleComponent<BubbleComponentColorCopyData> {
 public:
  enum class States { Uninitialized, Initialized, WaitingForColorTransition, ColorTransition, Colored };
  static void Describe(Engine::Description<BubbleComponentColorCopy>& d);

  States CurrentState() const { return currentState; }
  /// What another rule may ask for, too: a colour, as from a shot beside it, or Random, which takes it away.
  void ChangeColor(BubbleColor to);
  /// For clips: the new colour has come in. Needed where there is no colorSwitcher.
  void OnAnimationFinished();

  void Created() override;

 private:
  void Initialize() override;
  void NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(RackHexField* parent, RackHexField* neighbour);
  void Uncolor();
  void StartTransition(BubbleColor to);
  void UpdateClusters();
  bool WaitForColorTransition();
  void ColorSwitched(BubbleColor newColor);
  void ResolveBubbleComponents(RackHexField*);
  void Clear();

  ColorAnimator colorAnimator;
  Engine::Ref<BubbleGraphics> colorSwitcher, colorSwitcherForUncolored;
  Vexo::DurationGamePlay durationForColorSwitcher{0.3f};
  float relativeDelayBettweenColorChangers = 0.5f;  // of that time
  BubbleStatus uncoloredBlockerBubbleStatus = BubbleStatus::Blocker;

  States currentState = States::Uninitialized;
  BubbleColor currentColor = BubbleColor::Random;
  Vexo::DurationGamePlay delayDurationForColorSwitcher;
  BubbleColor colorToChangeToAfterDelay = BubbleColor::None;
};

}  // namespace QIV::Gameplay::BubbleComponents
