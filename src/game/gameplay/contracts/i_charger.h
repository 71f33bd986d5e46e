// The interface through which the other parts of a level use the charge bar.
#pragma once
#include "engine/base/math.h"
#include "game/core/listeners/event_list.h"

namespace QIV::Gameplay {

/// The charge bar. Effects that fly to it are called charge links, and charge it when they arrive.
class ICharger {
 public:
  virtual ~ICharger() = default;
  virtual bool Charged() const = 0;
  virtual bool IsFinishedCharging() const = 0;     // no charge link is flying, and the bar has stopped moving
  virtual bool WillBeChargedThisTurn() const = 0;  // a charge link is flying
  virtual bool SacrificeWasMade() const = 0;       // a bubble was sacrificed, and no link has arrived yet
  virtual EventList<>& OnBubbleGotSacrificed() = 0;
  /// The bar's centre, in the plane of the rack.
  virtual Engine::Vec3 WorldPosition() const = 0;
};

}  // namespace QIV::Gameplay
