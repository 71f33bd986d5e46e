// Lets LevelPlay use the levels of live events, which are in a higher layer.
#pragma once
#include "game/gameplay/level/i_level_host.h"

namespace QIV {

/// LevelPlay::SetEventLevels registers an implementation, which must derive from Engine::Tracked. Without
/// one, event modes have no level.
class IEventLevels {
 public:
  virtual ~IEventLevels() = default;
  /// Returns the next level of this event mode, and in a daily challenge its index. When the event is over,
  /// there is no level.
  virtual Gameplay::LevelSetup LevelToPlay(Gameplay::GameplayMode mode) = 0;
  /// Collectibles that still hang in the rack.
  virtual int RemaingPumpkinsInLevel() const = 0;
};

}  // namespace QIV
