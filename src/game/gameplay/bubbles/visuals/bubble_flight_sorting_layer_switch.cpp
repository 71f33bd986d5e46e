/*
 * Connects the bubble's events directly to the sorting layer switch in Created, so no method of
 * this class runs afterwards. Launcher placement and dropping select the secondary layer; landing,
 * leaving the screen and clearing select the main one.
 */
#include "game/gameplay/bubbles/visuals/bubble_flight_sorting_layer_switch.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(BubbleFlightSortingLayerSwitch);

void BubbleFlightSortingLayerSwitch::Created() {
  auto* bubble = Object().FindInSelfOrAncestors<IBubble>();
  Engine::Require(bubble && sortingLayerSwitch,
                  "BubbleFlightSortingLayerSwitch must be inside a bubble, and needs a sortingLayerSwitch");
  using Switch = Vexo::SwitchSortingLayer;
  const auto drawAboveRack = Engine::Listen<&Switch::SwitchToSecondarySortingLayer>(sortingLayerSwitch.Get());
  const auto drawWithRack = Engine::Listen<&Switch::SwitchToMainSortingLayer>(sortingLayerSwitch.Get());
  // Launching needs no listener, because the layer chosen here stays until a later event changes
  // it.
  bubble->OnPlacedOnLauncher().RegisterListener(drawAboveRack);
  bubble->OnDropped().RegisterListener(drawAboveRack);
  bubble->OnBubbleWasPlacedInRackAfterCollision().RegisterListener(drawWithRack);
  bubble->OnDroppedOutOfScreen().RegisterListener(drawWithRack);
  bubble->OnClear().RegisterListener(drawWithRack);
}

}  // namespace QIV::Gameplay
