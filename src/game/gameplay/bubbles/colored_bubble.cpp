/*
 * Gives a bubble its colour and keeps graphics and listeners in step with it. Both overloads of
 * SwitchColor end in the one that stores the colour, shows it and then calls the listeners. Clear
 * resets the colour directly, without calling them.
 */
#include "game/gameplay/bubbles/colored_bubble.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(ColoredBubble);

void ColoredBubble::Initialize(BubbleData* data, IGameplayServiceForBubbles* gameplayService,
                               IRackForBubbles* rack, BubbleColor color,
                               RackHexField* parentIfDirectlyPlacedOnRack) {
  Bubble::Initialize(data, gameplayService, rack, /*initializationIsDone=*/true,
                     parentIfDirectlyPlacedOnRack);
  // Must precede CompleteInitialization, so that components find the colour set the second time.
  SwitchColor(color);
  CompleteInitialization();
}

void ColoredBubble::ShowVisuals(bool show) {
  if (!graphics) return;
  if (show)
    graphics->Show(currentColor);
  else
    graphics->Hide();
}

void ColoredBubble::SwitchColor(BubbleColor color, BubbleType type) {
  // The type comes first, so that listeners to the colour already see the new type.
  SetType(type);
  SwitchColor(color);
}

void ColoredBubble::SwitchColor(BubbleColor color) {
  currentColor = color;
  ShowVisuals(true);
  onColorSwitched.CallListeners(color);
}

void ColoredBubble::Clear() {
  Bubble::Clear();
  ShowVisuals(false);
  // BubbleComponentActiveBlocker takes Random to mean that there is no colour yet.
  currentColor = BubbleColor::Random;
}

}  // namespace QIV::Gameplay
