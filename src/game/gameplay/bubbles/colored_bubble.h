/*
 * Declares a bubble with a colour that can change while it is in use. It is a Bubble and also an
 * IColoredBubble, and BubbleTemplatesPool casts to the latter to tell coloured bubbles from others
 * and to pass the colour in.
 */
#pragma once
#include "game/gameplay/bubbles/bubble.h"
#include "game/gameplay/bubbles/bubble_graphics.h"

namespace QIV::Gameplay {

class ColoredBubble : public Bubble, public IColoredBubble {
 public:
  // Leaves out Random, which serves as the value for a bubble without a colour.
  static constexpr BubbleColor AllConcreteColors[] = {BubbleColor::Red,    BubbleColor::Blue,
                                                      BubbleColor::Green,  BubbleColor::Yellow,
                                                      BubbleColor::Purple, BubbleColor::Orange};
  static void Describe(Engine::Description<ColoredBubble>& d) {
    d.Base<Bubble>().Fields<&ColoredBubble::graphics>();
  }

  // Leads from the colour interface back to the bubble without a cast.
  IBubble& AsBubble() override { return *this; }
  EventList<BubbleColor>& OnColorSwitched() override { return onColorSwitched; }
  BubbleColor Color() const override { return currentColor; }
  using Bubble::Initialize;
  /// Components are initialized twice: before the colour is set, and after.
  void Initialize(BubbleData* data, IGameplayServiceForBubbles* gameplayService, IRackForBubbles* rack,
                  BubbleColor color, RackHexField* parentIfDirectlyPlacedOnRack = nullptr) override;
  void ShowVisuals(bool show) override;
  void SwitchColor(BubbleColor color, BubbleType type) override;
  void SwitchColor(BubbleColor color) override;
  void Clear() override;

 private:
  EventList<BubbleColor> onColorSwitched{1};
  // May be unset. ShowVisuals then does nothing, but the colour still changes and listeners are
  // still called.
  Engine::Ref<BubbleGraphics> graphics;
  // Random before the first SwitchColor and again after Clear.
  BubbleColor currentColor = BubbleColor::Random;
};

}  // namespace QIV::Gameplay
