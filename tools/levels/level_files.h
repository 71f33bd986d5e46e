// The levels that players meet, as they stand in content/: nothing has to be packed first.
#pragma once
#include <map>
#include <string>

namespace Levels {

struct LevelFile {
  std::string path, text;
  /// The first line tells it.
  std::string Idea() const;
};

/// In play order.
std::map<int, LevelFile> AllLevels();

}  // namespace Levels
