/*
 * Lists the fields of Reward that its description covers.
 */
#include "game/core/ids/reward.h"

namespace QIV {

void Reward::Describe(Engine::Description<Reward>& d) {
  d.Fields<&Reward::itemType, &Reward::amount, &Reward::itemId>();
}

}  // namespace QIV
