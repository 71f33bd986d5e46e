// The levels of the daily challenge and of the collection event, for LevelPlay.
#pragma once
#include "game/metagame/level_flow/i_event_levels.h"

namespace QIV {

class EventLevels : public Engine::Tracked, public IEventLevels {
 public:
  Gameplay::LevelSetup LevelToPlay(Gameplay::GameplayMode mode) override;
  int RemaingPumpkinsInLevel() const override;
};

}  // namespace QIV
