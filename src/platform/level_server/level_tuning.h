// What the embedded level server hands out: seeds, and sizes of the hopper.
#pragma once
#include <map>
#include <string>
#include <vector>

namespace Platform {

struct LevelTuning {
  struct Level {
    std::vector<int> seeds, expertSeeds;  // without the second, experts get the first
    int hopper = 0;                       // 0: the level's own
  };
  /// The seeds that the levels of the open bundles name, and backend/tuning.tree over them. For the main
  /// thread. Throws Engine::ContentError.
  static LevelTuning FromContent();

  std::string version = "00000000000000";
  std::map<int, Level> levels;  // by id
};

}  // namespace Platform
