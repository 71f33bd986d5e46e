// Identifies a level and the seed of its random colours.
#pragma once

namespace QIV::Gameplay {

struct LevelSeedInfo {
  int levelID = 0;
  int seedIndex = -1;  // -1: not one of the level's own seeds
  int seed = 0;
};

}  // namespace QIV::Gameplay
