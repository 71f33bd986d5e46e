// The levels of live events, as LevelPlay sees them.
#pragma once
#include "game/gameplay/level/i_level_host.h"

namespace QIV {

/// Registered by LevelPlay::SetEventLevels; must be Tracked. Without it, event modes have no level.
class IEventLevels {
 public:
  virtual ~IEventLevels() = default;
  /// The level of this event mode and its index in the challenge; no level when the event is over.
  virtual Gameplay::LevelSetup LevelToPlay(Gameplay::GameplayMode mode) = 0;
  /// Collectibles that still hang in the rack.
  virtual int RemaingPumpkinsInLevel() const = 0;
};

}  // namespace QIV
