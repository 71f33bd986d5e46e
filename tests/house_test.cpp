// The floors of docs/architecture.md, checked against the includes of the sources.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <regex>
#include <vector>

namespace {

namespace fs = std::filesystem;

// The position of a floor in the list below is its number, so moving an entry changes which
// includes are allowed.
struct Floor {
  std::vector<std::string> rooms;
  bool open = false;  // its rooms may include each other
};

/// From the ground up. A room is a folder with all subfolders that aren't listed here themselves. It may
/// include itself and the floors below.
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
  // Stays -1 if no listed folder contains the file, which FloorFault reports as a fault of its
  // own.
  int floor = -1;
};

/// Returns the room with the longest folder that the path begins with.
Room RoomOf(const std::string& file) {
  Room room;
  // The longest folder wins, whatever the order of the floors: game/player/records/a.h also lies
  // in game/player, but belongs to the lower floor of game/player/records. The added slash keeps a
  // folder from matching another whose name merely begins the same.
  for (int floor = 0; floor < int(floors.size()); ++floor)
    for (const std::string& folder : floors[floor].rooms)
      if (file.starts_with(folder + '/') && folder.size() > room.folder.size()) room = {folder, floor};
  return room;
}

// Judges an include in angle brackets. Returns the complaint, or an empty text if the include is
// allowed.
std::string LibraryFault(const std::string& file, const std::string& included) {
  // The whole name must match. So vector and cstdint pass as plain words, while unistd.h has a dot
  // and goes on to the rules below.
  static const std::regex everywhere("[a-z0-9_]+|glm/.*|nlohmann/.*");
  if (std::regex_match(included, everywhere)) return "";
  // Has to come before the general rule, which would let every .cpp file of the engine include
  // SQLite.
  if (included == "sqlite3.h")
    return file == "engine/system/database.cpp" ? "" : "only database.cpp may include SQLite";
  return file.starts_with("engine/") && file.ends_with(".cpp")
             ? ""
             : "only .cpp files of the engine may include libraries";
}

// Judges an include in quotes by the rooms of both files. Like LibraryFault, it returns an empty
// text if all is well.
std::string FloorFault(const std::string& file, const std::string& included) {
  const Room from = RoomOf(file), to = RoomOf(included);
  // A path relative to the including file, such as "spawner.h", has no room either, so it ends up
  // here.
  if (from.floor < 0 || to.floor < 0)
    return "no floor found: the path must start below src/, and tests/house_test.cpp must list its folder";
  if (to.floor > from.floor) return "the included folder is on a higher floor: see docs/architecture.md";
  // Files of one room may always include each other. Between rooms the floor decides: game/core
  // may include game/util because their floor is open, but game/metagame/shop may not include
  // game/metagame/dialogs.
  if (to.floor == from.floor && to.folder != from.folder && !floors[from.floor].open)
    return "folders of this floor must not include each other: see docs/architecture.md";
  return "";
}

// Reads src below the working directory, so the test has to run from the folder that contains it.
TEST(House, IncludesRunDownwardsAndLibrariesStayInTheEngine) {
  // Group 1 is the opening quote or bracket, which chooses the rule, and group 2 is the path. The
  // rest of the line may hold a comment.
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
      // The plain search comes first to spare most lines the slower regex. An include that is
      // commented out with slashes doesn't match, as the pattern covers the line from its start.
      if (line.find("include") == line.npos || !std::regex_match(line, found, include)) continue;
      const std::string fault = found[1] == "\"" ? FloorFault(file, found[2]) : LibraryFault(file, found[2]);
      EXPECT_EQ(fault, "") << "src/" << file << ':' << number << ": " << line;
    }
  }
  // Without this, a search that finds no sources would pass.
  EXPECT_GT(files, 50);
}

// Drops line comments but keeps the line breaks. Otherwise a comma or brace in a comment would be
// taken for part of an enumeration.
std::string WithoutComments(const fs::path& file) {
  std::ifstream in(file);
  std::string text;
  for (std::string line; std::getline(in, line);) text += line.substr(0, line.find("//")) + '\n';
  return text;
}

struct EnumValue {
  std::string name;
  int number;
};

/// Reads a list such as "Red = 1, Blue".
std::vector<EnumValue> ValuesIn(const std::string& list) {
  // Group 1 is the name and group 3 the number, if one is given. A comma after the last value adds
  // no entry, since a name must come before it.
  static const std::regex value(R"((\w+)\s*(=\s*([^,]+))?(,|$))");
  std::vector<EnumValue> values;
  int number = 0;
  for (std::sregex_iterator found(list.begin(), list.end(), value), end; found != end; ++found) {
    // Counts as C++ does, from 0 or from the last number given: "Red = 1, Blue" yields Red 1 and
    // Blue 2. A given number must begin with decimal digits, or stoi throws.
    if ((*found)[3].matched) number = std::stoi((*found)[3]);
    values.push_back({(*found)[1], number++});
  }
  return values;
}

/// Content and JSON know only the values from the first to the last that Engine::Enum is given.
TEST(House, NamesReachFromTheFirstValueOfAnEnumerationToItsLast) {
  // Groups 2, 4 and 6 are the names without their scopes: Enum<Colour::Red, Colour::Blue>
  // Names(Colour) gives Red, Blue and Colour.
  static const std::regex names(R"(Enum<(\w+::)*(\w+),\s*(\w+::)*(\w+)>\s*Names\(\s*(\w+::)*(\w+)\))");
  int enumerations = 0;
  for (const auto& entry : fs::recursive_directory_iterator("src")) {
    if (entry.path().extension() != ".h") continue;
    const std::string text = WithoutComments(entry.path());
    for (std::sregex_iterator found(text.begin(), text.end(), names), end; found != end; ++found) {
      const std::string first = (*found)[2], last = (*found)[4], enumeration = (*found)[6];
      std::smatch head;
      // The enumeration must be defined in the same header as its Names. Excluding the semicolon
      // skips forward declarations, and the word boundary skips longer names that begin alike.
      ASSERT_TRUE(std::regex_search(text, head, std::regex("enum class " + enumeration + "\\b[^{;]*\\{")));
      const std::string rest = head.suffix();
      const std::vector<EnumValue> values = ValuesIn(rest.substr(0, rest.find('}')));
      EXPECT_EQ(first, values.front().name)
          << "Enum<> must begin with the first value of " << enumeration << " in " << entry.path();
      EXPECT_EQ(last, values.back().name)
          << "Enum<> must end with the last value of " << enumeration << " in " << entry.path();
      // Only in ascending order are the first and last names also the least and greatest numbers.
      // Equal neighbours are allowed.
      EXPECT_TRUE(std::ranges::is_sorted(values, {}, &EnumValue::number))
          << "values must be in ascending order: " << enumeration << " in " << entry.path();
      ++enumerations;
    }
  }
  // Guards against a pattern that no longer matches the way Names is written, which would leave
  // nothing to check.
  EXPECT_GT(enumerations, 50);
}

}  // namespace
