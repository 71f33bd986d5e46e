// The order of the house, read from its sources.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>

namespace {

namespace fs = std::filesystem;

/// A folder includes itself and what stands as high or lower.
const std::map<std::string, int> floors = {
    {"engine/base", 0},   {"engine/counter", 1}, {"engine/describe", 2}, {"engine/system", 3},
    {"engine/assets", 4}, {"engine/scene", 5},   {"engine/animate", 6},  {"engine/render", 7},
    {"engine/input", 8},  {"engine/text", 9},    {"engine/ui", 10},      {"engine/physics", 11},
    {"engine/audio", 12}, {"engine/app", 13},    {"platform", 20},       {"game/collections", 30},
    {"game/util", 30},    {"game/core", 30},     {"game/ui", 31},        {"game/gameplay", 32},
    {"game/backend", 33}, {"game/player", 33},   {"game/metagame", 34},  {"game/tutorial", 34},
    {"game/events", 34},  {"game/services", 34}, {"game/debug", 34},     {"game/app", 35},
    {"gallery", 40},
};

/// "engine/base" of "engine/base/log.h", "gallery" of "gallery/page.h".
std::string Room(const std::string& file) {
  const auto first = file.find('/');
  const std::string top = file.substr(0, first);
  return top == "engine" || top == "game" ? file.substr(0, file.find('/', first + 1)) : top;
}

std::string Fault(const std::string& file, const std::string& included, bool ours) {
  if (!ours) {
    static const std::regex standard("[a-z0-9_]+|glm/.*|nlohmann/.*");
    const bool allowed = file.starts_with("engine/") && file.ends_with(".cpp");
    return allowed || std::regex_match(included, standard)
               ? ""
               : "libraries show in .cpp files of the engine alone";
  }
  const auto from = floors.find(Room(file)), to = floors.find(Room(included));
  if (from == floors.end() || to == floors.end()) return "no such room";
  return to->second > from->second ? "includes run downwards" : "";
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
      if (!std::regex_match(line, found, include)) continue;
      const std::string fault = Fault(file, found[2], found[1] == "\"");
      EXPECT_EQ(fault, "") << "src/" << file << ':' << number << ": " << line;
    }
  }
  EXPECT_GT(files, 50);
}

}  // namespace
