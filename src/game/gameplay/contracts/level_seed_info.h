// What it takes to play the same level with the same colours again.
#pragma once

namespace QIV::Gameplay {

struct LevelSeedInfo {
  int levelID = 0;
  int seedIndex = -1;  // -1: not one of the level's own seeds
  int seed = 0;
};

}  // namespace QIV::Gameplay
