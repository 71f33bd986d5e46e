// The interface through which LevelPlay gets the levels of live events.
#pragma once
#include "game/gameplay/level/i_level_host.h"

namespace QIV {

/// LevelPlay::SetEventLevels registers an implementation, which must derive from Engine::Tracked. Without an
/// implementation, event modes have no level.
class IEventLevels {
 public:
  virtual ~IEventLevels() = default;
  /// Returns the next level of this event mode. If the event is over, the result contains no level.
  virtual Gameplay::LevelSetup LevelToPlay(Gameplay::GameplayMode mode) = 0;
  /// Collectibles that still hang in the rack.
  virtual int RemaingPumpkinsInLevel() const = 0;
};

}  // namespace QIV
