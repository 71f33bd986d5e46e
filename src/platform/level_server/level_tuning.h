// What the embedded level server hands out: seeds, and sizes of the hopper.
#pragma once
#include <map>
#include <string>
#include <vector>

namespace Platform {

struct LevelTuning {
  struct Level {
    std::vector<int> seeds, expertSeeds;  // experts get `seeds` if expertSeeds is empty
    int hopperSize = 0;                   // how many bubbles the player may shoot; 0: as set in the level
  };
  /// Reads the random seeds of all levels from the open bundles. Then backend/tuning.tree can override them,
  /// and the sizes of hoppers. Main thread only. Throws Engine::ContentError.
  static LevelTuning FromContent();

  std::string version = "00000000000000";
  std::map<int, Level> levels;  // by id
};

}  // namespace Platform
