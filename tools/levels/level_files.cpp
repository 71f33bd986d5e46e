#include "levels/level_files.h"

#include <filesystem>

#include "engine/system/files.h"

namespace Levels {

static constexpr const char* folder = "content/game/Levels";
static constexpr int firstHidden = 900;  // those from here on belong to tests and tools

std::string LevelFile::Idea() const {
  return text.starts_with("# ") ? text.substr(2, text.find('\n') - 2) : "";
}

std::map<int, LevelFile> AllLevels() {
  std::map<int, LevelFile> levels;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    if (entry.path().extension() != ".level") continue;
    const int number = std::stoi(entry.path().stem());
    if (number < firstHidden) levels[number] = {entry.path(), Engine::Files::Read(entry.path()).value()};
  }
  return levels;
}

}  // namespace Levels
