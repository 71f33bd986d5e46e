/*
 * Lists the described fields of BubbleData, without the type set by SetBubbleType.
 */
#include "game/gameplay/contracts/bubble_data.h"

namespace QIV::Gameplay {

void BubbleData::Describe(Engine::Description<BubbleData>& d) {
  d.Fields<&BubbleData::bt, &BubbleData::launchDelay, &BubbleData::bcd>();
}

}  // namespace QIV::Gameplay
