// Tells the hopper, the launcher and the aim line which boosts the player has picked for a level.
#pragma once
#include <cstdint>

#include "game/core/listeners/event_list.h"

namespace QIV {
enum class ItemType : std::int32_t;
}

namespace QIV::Gameplay {

class ITriggerPreGameBoostAction {
 public:
  virtual ~ITriggerPreGameBoostAction() = default;
  virtual EventList<ItemType /*boost*/, int /*grantedInGamePlus*/>& OnPurchasedPreGameBoost() = 0;
  virtual int GrantedInGamePlus(ItemType boost) const = 0;  // how much the boost adds; 0 if it isn't offered
};

}  // namespace QIV::Gameplay
