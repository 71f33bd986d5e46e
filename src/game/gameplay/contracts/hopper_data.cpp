/*
 * Registers the shot count and the planned bubbles as HopperData's described fields.
 */
#include "game/gameplay/contracts/hopper_data.h"

namespace QIV::Gameplay {

void HopperData::Describe(Engine::Description<HopperData>& d) {
  d.Fields<&HopperData::hopperSize, &HopperData::bubbles>();
}

}  // namespace QIV::Gameplay
