// How far the player has come.
#pragma once
#include "game/gameplay/level/level_data.h"

namespace QIV::Gameplay {

class ILevelProgress {
 public:
  virtual ~ILevelProgress() = default;
  /// The one to play now; none when there is none for this mode.
  virtual Engine::Asset<LevelData> GetCurrentLevelData(GameplayMode mode) = 0;
  /// The current one is won. Kept at once, since the game may be stopped any moment.
  virtual void ToNextLevel() = 0;
};

}  // namespace QIV::Gameplay
