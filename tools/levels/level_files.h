// Reads the levels that players meet straight from content/: nothing has to be packed first.
#pragma once
#include <map>
#include <string>

namespace Levels {

struct LevelFile {
  std::string path, text;
  /// The comment in the first line, or empty.
  std::string Idea() const;
};

/// By level number.
std::map<int, LevelFile> AllLevels();

}  // namespace Levels
