// Reads the level files in content/, without packing them first.
#pragma once
#include <map>
#include <string>

namespace Levels {

struct LevelFile {
  std::string path, text;
  /// The comment in the first line, or empty.
  std::string Description() const;
};

/// Returns the files by level number. Leaves out the levels that only tests play.
std::map<int, LevelFile> ReadLevelsForPlayers();

}  // namespace Levels
