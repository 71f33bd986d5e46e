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
  /// Returns what the boost adds, such as the number of extra bubbles. Returns 0 if the boost isn't offered.
  virtual int GrantedInGamePlus(ItemType boost) const = 0;
};

}  // namespace QIV::Gameplay
