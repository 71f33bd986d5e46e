// The floors of docs/architecture.md, checked against the includes of the sources.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <set>

namespace {

namespace fs = std::filesystem;

struct Floor {
  std::vector<std::string> rooms;
  bool open = false;  // its rooms may include each other
};

/// From the ground up. A room is a folder with its subfolders, but for those that stand here themselves. It
/// includes itself and the floors below.
const std::vector<Floor> floors = {
    {{"engine/base"}},
    {{"engine/counter"}},
    {{"engine/describe"}},
    {{"engine/system"}},
    {{"engine/assets"}},
    {{"engine/scene"}},
    {{"engine/animate"}},
    {{"engine/render"}},
    {{"engine/input"}},
    {{"engine/text"}},
    {{"engine/ui"}},
    {{"engine/physics"}},
    {{"engine/audio"}},
    {{"engine/app"}},
    {{"platform"}},
    {{"game/collections", "game/util", "game/core"}, true},
    {{"game/ui"}},
    {{"game/gameplay/contracts"}},
    {{"game/gameplay/rack", "game/gameplay/bubbles"}, true},
    {{"game/gameplay/launcher"}},
    {{"game/gameplay/powers"}},
    {{"game/gameplay/ui"}},
    {{"game/gameplay/level"}},
    {{"game/player/records"}},
    {{"game/backend", "game/player", "game/services"}, true},
    {{"game/tutorial"}},
    {{"game/events"}},
    {{"game/metagame/pets"}},
    {{"game/metagame/shop", "game/metagame/dialogs"}},
    {{"game/metagame/level_flow"}},
    {{"game/metagame/islands", "game/metagame/screens"}, true},
    {{"game/metagame/events", "game/metagame/tutorials"}},
    {{"game/debug", "game/overlays"}},
    {{"game/app"}},
    {{"gallery"}},
};

struct Room {
  std::string folder;
  int floor = -1;
};

/// The longest folder that the path begins with.
Room RoomOf(const std::string& file) {
  Room room;
  for (int floor = 0; floor < int(floors.size()); ++floor)
    for (const std::string& folder : floors[floor].rooms)
      if (file.starts_with(folder + '/') && folder.size() > room.folder.size()) room = {folder, floor};
  return room;
}

std::string LibraryFault(const std::string& file, const std::string& included) {
  static const std::regex everywhere("[a-z0-9_]+|glm/.*|nlohmann/.*");
  if (std::regex_match(included, everywhere)) return "";
  if (included == "sqlite3.h")
    return file == "engine/system/database.cpp" ? "" : "SQLite shows in database.cpp alone";
  return file.starts_with("engine/") && file.ends_with(".cpp")
             ? ""
             : "libraries show in .cpp files of the engine alone";
}

std::string FloorFault(const std::string& file, const std::string& included) {
  const Room from = RoomOf(file), to = RoomOf(included);
  if (from.floor < 0 || to.floor < 0) return "no such room";
  if (to.floor > from.floor) return "includes run downwards";
  if (to.floor == from.floor && to.folder != from.folder && !floors[from.floor].open)
    return "the rooms of this floor don't include each other";
  return "";
}

TEST(House, IncludesRunDownwardsAndLibrariesStayInTheEngine) {
  static const std::regex include(R"(\s*#\s*include\s*([<"])([^>"]+)[>"].*)");
  int files = 0;
  for (const auto& entry : fs::recursive_directory_iterator("src")) {
    const std::string file = fs::relative(entry.path(), "src").string();
    if (!file.ends_with(".h") && !file.ends_with(".cpp")) continue;
    ++files;
    std::ifstream in(entry.path());
    std::string line;
    for (int number = 1; std::getline(in, line); ++number) {
      std::smatch found;
      if (line.find("include") == line.npos || !std::regex_match(line, found, include)) continue;
      const std::string fault = found[1] == "\"" ? FloorFault(file, found[2]) : LibraryFault(file, found[2]);
      EXPECT_EQ(fault, "") << "src/" << file << ':' << number << ": " << line;
    }
  }
  EXPECT_GT(files, 50);
}

std::string WithoutComments(const fs::path& file) {
  std::ifstream in(file);
  std::string text;
  for (std::string line; std::getline(in, line);) text += line.substr(0, line.find("//")) + '\n';
  return text;
}

/// Of "Red = 1, Blue" as of "Colour::Red, Colour::Blue".
std::set<std::string> ValuesIn(const std::string& list) {
  static const std::regex value(R"((\w+)\s*(=[^,]*)?(,|$))");
  std::set<std::string> values;
  for (std::sregex_iterator found(list.begin(), list.end(), value), end; found != end; ++found)
    values.insert((*found)[1]);
  return values;
}

/// A value that its list of names lacks has no name in content and JSON.
TEST(House, ListsOfNamesHaveAllValuesOfTheirEnumeration) {
  static const std::regex names(R"(>\s*Names\((\w+::)*(\w+)\))");
  int lists = 0;
  for (const auto& entry : fs::recursive_directory_iterator("src")) {
    if (entry.path().extension() != ".h") continue;
    const std::string text = WithoutComments(entry.path()), begin = "Enum<";
    for (auto at = text.find(begin); at != text.npos; at = text.find(begin, at + 1)) {
      const auto end = text.find('>', at);
      std::smatch of, head;
      if (!std::regex_search(text.begin() + end, text.end(), of, names,
                             std::regex_constants::match_continuous) ||
          !std::regex_search(text, head, std::regex("enum class " + of.str(2) + "\\b[^{;]*\\{")))
        continue;
      const std::string values = head.suffix(),
                        list = text.substr(at + begin.size(), end - at - begin.size());
      EXPECT_EQ(ValuesIn(list), ValuesIn(values.substr(0, values.find('}'))))
          << of[2] << " in " << entry.path();
      ++lists;
    }
  }
  EXPECT_GT(lists, 50);
}

}  // namespace
