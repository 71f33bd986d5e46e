// Bubbles on the launcher, in flight and falling are drawn over the rack.
#pragma once
#include "game/gameplay/contracts/i_bubble.h"
#include "game/ui/rendering/switch_sorting_layer.h"

namespace QIV::Gameplay {

/// Draws a bubble over the rack while the bubble is on the launcher, in flight or falling. Put it on a child
/// of the bubble's object.
class BubbleFlightSortingLayerSwitch : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<BubbleFlightSortingLayerSwitch>& d) {
    d.Base<Vexo::SceneBehaviour>()
        .FieldsFromSameObject<&BubbleFlightSortingLayerSwitch::sortingLayerSwitch>();
  }
  void Created() override;

 private:
  Engine::Ref<Vexo::SwitchSortingLayer> sortingLayerSwitch;
};

}  // namespace QIV::Gameplay
