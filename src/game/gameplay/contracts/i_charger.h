// The charge bar, as far as a turn has to wait for it.
#pragma once
#include "engine/base/math.h"
#include "game/core/listeners/event_list.h"

namespace QIV::Gameplay {

class ICharger {
 public:
  virtual ~ICharger() = default;
  virtual bool Charged() const = 0;
  virtual bool IsFinishedCharging() const = 0;     // no charge link flies, and the bar shows its charge
  virtual bool WillBeChargedThisTurn() const = 0;  // a charge link flies
  virtual bool SacrificeWasMade() const = 0;       // true until the first charge of the sacrifice arrives
  virtual EventList<>& OnBubbleGotSacrificed() = 0;
  /// The bar's centre, in the plane of the rack.
  virtual Engine::Vec3 WorldPosition() const = 0;
};

}  // namespace QIV::Gameplay
