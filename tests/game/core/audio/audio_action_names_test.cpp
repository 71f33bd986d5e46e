// Each name that the game may fire has an event in content, and each event a name.
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <iterator>
#include <regex>
#include <set>
#include <sstream>
#include <vector>

namespace {

// Returns the text of the first group of each match and keeps duplicates. A file that can't be
// opened gives an empty result, not an error.
std::multiset<std::string> FindAll(const char* file, const char* pattern) {
  std::stringstream text;
  text << std::ifstream(file).rdbuf();
  const std::string all = text.str();
  const std::regex name(pattern, std::regex::multiline);
  std::multiset<std::string> names;
  for (std::sregex_iterator found(all.begin(), all.end(), name), end; found != end; ++found)
    names.insert((*found)[1]);
  return names;
}

TEST(AudioActionNames, EachHasASoundEventInContentAndViceVersa) {
  const auto names = FindAll("src/game/core/audio/audio_action_names.h", "= \"(\\w+)\";");
  const auto events = FindAll("content/game/Audio/Effects.sounds", "^(\\w+)(?: |$)");
  // Without this check, two files that can't be found would agree with each other and pass.
  EXPECT_FALSE(names.empty());
  std::vector<std::string> withoutEvent, withoutName;
  std::ranges::set_difference(names, events, std::back_inserter(withoutEvent));
  // The difference of multisets counts copies: an event listed twice for one name leaves one over
  // here.
  std::ranges::set_difference(events, names, std::back_inserter(withoutName));
  EXPECT_EQ(withoutEvent, std::vector<std::string>{}) << "missing in Effects.sounds";
  EXPECT_EQ(withoutName, std::vector<std::string>{})
      << "missing in audio_action_names.h, or twice in Effects.sounds";
}

}  // namespace
