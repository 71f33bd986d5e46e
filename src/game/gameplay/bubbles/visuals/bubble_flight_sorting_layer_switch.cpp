#include "game/gameplay/bubbles/visuals/bubble_flight_sorting_layer_switch.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(BubbleFlightSortingLayerSwitch);

void BubbleFlightSortingLayerSwitch::Created() {
  auto* bubble = Object().FindInSelfOrAncestors<IBubble>();
  Engine::Require(bubble && sortingLayerSwitch,
                  "BubbleFlightSortingLayerSwitch must be inside a bubble, and needs a sortingLayerSwitch");
  using Switch = Vexo::SwitchSortingLayer;
  const auto above = Engine::Listen<&Switch::SwitchToSecondarySortingLayer>(sortingLayerSwitch.Get());
  const auto inRack = Engine::Listen<&Switch::SwitchToMainSortingLayer>(sortingLayerSwitch.Get());
  bubble->OnPlacedOnLauncher().RegisterListener(above);
  bubble->OnDropped().RegisterListener(above);
  bubble->OnBubbleWasPlacedInRackAfterCollision().RegisterListener(inRack);
  bubble->OnDroppedOutOfScreen().RegisterListener(inRack);
  bubble->OnClear().RegisterListener(inRack);
}

}  // namespace QIV::Gameplay
