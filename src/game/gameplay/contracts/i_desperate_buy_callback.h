// The continue offer ("desperate buy"): more bubbles for a player whose hopper is empty.
#pragma once
#include <cstdint>
#include <optional>

#include "game/core/listeners/event_list.h"

namespace QIV {
enum class ItemType : std::int32_t;
}

namespace QIV::Gameplay {

/// Bubbles for the hopper, from the continue offer or from an ad.
struct BoughtBubbles {
  int amount = 0;
  Engine::Listener<> onArrived{};     // called soon after the last bubble has reached the hopper
  std::optional<ItemType> powerUp{};  // a power-up that the player gets with the bubbles
  bool immediate = true;              // false: the bubbles wait until the objective banner has closed
};

class IDesperateBuyCallback {
 public:
  virtual ~IDesperateBuyCallback() = default;
  /// Called by the offer when the player buys it. Calls OnSuccessfulDesperateBuy, and continues the level.
  virtual void DesperateAction(int bubbles, std::optional<ItemType> powerUp) = 0;
  virtual EventList<const BoughtBubbles&>& OnSuccessfulDesperateBuy() = 0;
  /// Called by the offer when the player declines it. The level is lost.
  virtual EventList<>& OnCanceledDesperateBuy() = 0;
};

class IHopperInformationCallback {
 public:
  virtual ~IHopperInformationCallback() = default;
  virtual EventList<bool /*afterSacrifice*/>& OnHopperIsEmpty() = 0;
};

}  // namespace QIV::Gameplay
