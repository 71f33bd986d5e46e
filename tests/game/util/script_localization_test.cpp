#include "game/util/script_localization.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <map>
#include <set>
#include <sstream>

#include "engine/text/csv_rows.h"

namespace Loc::ScriptLocalization {
namespace {

TEST(ScriptLocalization, SaysATermByNameInTheCurrentLanguage) {
  Engine::Terms::Import("Key,English,German\nMisc/Share,Share,Teilen\nRate Us/Text,Stars?,Sterne?\n");
  Engine::Terms::SetLanguage("English", "en", false);
  EXPECT_EQ(Misc::Share(), "Share");
  EXPECT_EQ(Rate_Us::Text(), "Stars?") << "a category with a blank";
  Engine::Terms::SetLanguage("German", "de", false);
  EXPECT_EQ(Misc::Share(), "Teilen");
  EXPECT_EQ(Get("Misc/" + std::string("Share")), "Teilen");
  EXPECT_EQ(Get("Misc/Nothing"), "");
}

struct Term {
  std::string key, text;
};

std::vector<Term> EnglishTexts() {
  std::ifstream in("content/game/Localization/terms.csv", std::ios::binary);
  std::ostringstream table;
  table << in.rdbuf();
  const std::string csv = table.str();
  Engine::CsvRows rows(csv);
  std::vector<std::string> row;
  std::vector<Term> terms;
  rows.Next(row);
  while (rows.Next(row))
    if (row.size() > 1) terms.push_back({row[0], row[1]});
  return terms;
}

/// "Level {0}!" and "level 12" both give "level".
std::string Letters(std::string_view text) {
  std::string letters;
  for (const char c : text)
    if ((c & 0x80) || std::isalpha(static_cast<unsigned char>(c)))
      letters += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  return letters;
}

// Whoever writes the tenth button of a category easily copies the ninth.
TEST(Texts, OfACategoryAreNotAlikeButForANumber) {
  const std::set<std::string> mayBe = {"SpecialOffers/Sticket"};  // a percentage, as on another offer
  std::map<std::string, std::string> seen;
  const auto terms = EnglishTexts();
  EXPECT_GT(terms.size(), 900u);
  for (const auto& [key, text] : terms) {
    if (mayBe.contains(key)) continue;
    const auto [first, isNew] = seen.emplace(key.substr(0, key.find('/') + 1) + Letters(text), key);
    EXPECT_TRUE(isNew) << key << " says the same as " << first->second << ": " << text;
  }
}

// "Power-up" here and "powerup" there.
TEST(Texts, SpellAWordInOneWay) {
  std::map<std::string, std::pair<std::string, std::string>> spelt;
  for (const auto& [key, text] : EnglishTexts()) {
    std::string word;
    for (const char c : text + ' ') {
      if (std::isalpha(static_cast<unsigned char>(c)) || (c == '-' && !word.empty())) {
        word += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
        continue;
      }
      const auto [first, isNew] = spelt.emplace(Letters(word), std::pair(word, key));
      EXPECT_TRUE(isNew || first->second.first == word)
          << key << " has \"" << word << "\", but " << first->second.second << " \"" << first->second.first
          << '"';
      word.clear();
    }
  }
}

}  // namespace
}  // namespace Loc::ScriptLocalization
