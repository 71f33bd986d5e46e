// A fake colour: the bubble shows it, but its type stays the same.
#pragma once
#include "game/gameplay/bubbles/bubble_graphics.h"
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/bubbles/components/color_animator.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentFakeColorData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentFakeColorData>& d) {
    d.Base<BubbleComponentData>().Fields<&BubbleComponentFakeColorData::c>();
  }
  BubbleColor InitialColor() const { return c; }  // if Random, the rack chooses a colour

 private:
  BubbleColor c = BubbleColor::Random;
};

/// Shows a colour without changing the bubble's type, colour or status. When another bubble settles beside
/// this one, reports whether that bubble has the shown colour.
class BubbleComponentFakeColor : public BubbleComponent<BubbleComponentFakeColorData>,
                                 public IShowsAnotherColor {
 public:
  static void Describe(Engine::Description<BubbleComponentFakeColor>& d);

  BubbleColor CurrentColor() const override { return currentColor; }
  /// If `to` isn't a colour, chooses a random colour from the rack.
  void ChangeColor(BubbleColor to);
  EventList<RackHexField*>& OnNewNeighbourWithMatchingColorWasAdded() { return onMatchingColor; }
  EventList<RackHexField*>& OnNewNeighbourWithNonMatchingColorWasAdded() { return onOtherColor; }

  void Created() override;

 private:
  void Initialize() override;
  void NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(RackHexField* parent, RackHexField* neighbour);
  void Clear();

  ColorAnimator colorAnimator;
  Engine::Ref<BubbleGraphics> colorSwitcher;
  bool inUse = false;
  BubbleColor currentColor = BubbleColor::None;
  EventList<RackHexField*> onMatchingColor{2}, onOtherColor{2};
};

}  // namespace QIV::Gameplay::BubbleComponents
