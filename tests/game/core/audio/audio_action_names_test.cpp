// Each name that the game may fire has an event in content, and each event a name.
#include <gtest/gtest.h>

#include <fstream>
#include <regex>
#include <set>
#include <sstream>

namespace {

std::multiset<std::string> Names(const char* file, const char* pattern) {
  std::stringstream text;
  text << std::ifstream(file).rdbuf();
  const std::string all = text.str();
  const std::regex name(pattern, std::regex::multiline);
  std::multiset<std::string> names;
  for (std::sregex_iterator found(all.begin(), all.end(), name), end; found != end; ++found)
    names.insert((*found)[1]);
  return names;
}

TEST(AudioActionNames, AreTheEventsOfTheContent) {
  const auto names = Names("src/game/core/audio/audio_action_names.h", "= \"(\\w+)\";");
  EXPECT_FALSE(names.empty());
  EXPECT_EQ(names, Names("content/game/Audio/Effects.sounds", "^(\\w+)(?: |$)"));
}

}  // namespace
