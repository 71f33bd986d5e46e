/*
 * Collects the .level files directly inside one folder, keyed by the number taken from the file
 * name. Each whole text stays in memory, so Description() needs no further disk access.
 */
#include "levels/level_files.h"

#include <algorithm>
#include <filesystem>

#include "bot/level_use.h"
#include "engine/system/files.h"

namespace Levels {

static constexpr const char* folder = "content/commons_leveldata/Levels";

std::string LevelFile::Description() const {
  // Without a line break, find() returns npos, and the huge count makes substr() take the rest.
  std::string idea = text.starts_with("# ") ? text.substr(2, text.find('\n') - 2) : "";
  std::ranges::replace(idea, '|', '/');  // '|' would end the table's cell
  return idea;
}

std::map<int, LevelFile> ReadLevelsForPlayers() {
  std::map<int, LevelFile> levels;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    if (entry.path().extension() != ".level") continue;
    const int number = Bot::NumberOfLevel(entry.path().stem());
    if (Bot::LevelUseOf(number) != Bot::LevelUse::Test)
      levels[number] = {entry.path(), Engine::Files::Read(entry.path()).value()};
  }
  return levels;
}

}  // namespace Levels
