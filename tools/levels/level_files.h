// Reads the level files in content/, without packing them first. Leaves out test levels.
#pragma once
#include <map>
#include <string>

namespace Levels {

struct LevelFile {
  std::string path, text;
  /// The comment in the first line, or empty.
  std::string Idea() const;
};

/// Returns the files by level number.
std::map<int, LevelFile> AllLevels();

}  // namespace Levels
