// What the embedded level server hands out: seeds, and sizes of the hopper.
#pragma once
#include <map>
#include <string>
#include <vector>

namespace Platform {

struct LevelTuning {
  struct Level {
    std::vector<int> seeds, expertSeeds;  // experts get `seeds` if expertSeeds is empty
    int hopper = 0;                       // 0: as set in the level
  };
  /// Takes the seeds from the levels of the open bundles. backend/tuning.tree overrides them. Main thread
  /// only. Throws Engine::ContentError.
  static LevelTuning FromContent();

  std::string version = "00000000000000";
  std::map<int, Level> levels;  // by id
};

}  // namespace Platform
