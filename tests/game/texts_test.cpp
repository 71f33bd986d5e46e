// All texts of the game, checked together.
#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <set>
#include <sstream>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle_file.h"
#include "engine/text/csv_rows.h"
#include "engine/text/typesetter.h"

namespace {

// One cell of a localization table. The language is the head of the cell's column.
struct Said {
  std::string key, language, text;
};

/// Returns the table of terms, including those that the packer makes for the islands.
std::vector<Said> All() {
  const auto game = Engine::BundleFile::Open("assets/android/game");
  std::vector<Said> all;
  for (const Engine::BundleEntry& table : game->Entries()) {
    if (!table.path.starts_with("Localization/") || table.Extension() != "csv") continue;
    Engine::CsvRows rows(table.Text());
    std::vector<std::string> languages, row;
    // The first row holds the column heads. The first column holds the keys, so the loop below
    // starts at 1 and the head of that column is never used as a language.
    rows.Next(languages);
    // A row may be shorter or longer than the heads. With the heads Key, English, German, the row
    // "a,Hi" adds only the English text, and a fourth cell would be dropped.
    while (rows.Next(row))
      for (std::size_t i = 1; i < std::min(row.size(), languages.size()); ++i)
        all.push_back({row[0], languages[i], row[i]});
  }
  return all;
}

// In UTF-8, every byte of a character outside ASCII has the high bit set, so "é" counts as
// letters, but so do "’" and "…". The cast is needed because isalpha is undefined for negative
// values.
bool IsLetter(char c) { return (c & 0x80) || std::isalpha(static_cast<unsigned char>(c)); }

/// "Level {0}!" and "level 12" both give "level".
std::string Letters(std::string_view text) {
  std::string letters;
  for (const char c : text)
    if (IsLetter(c)) letters += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  return letters;
}

// Finds texts that were copied from a neighbour and never changed.
TEST(Texts, OfACategoryAreNotAlikeButForANumber) {
  const std::set<std::string> mayBe = {"SpecialOffers/Sticket"};  // a percentage, as on another offer
  std::map<std::string, std::string> seen;
  for (const auto& [key, language, text] : All()) {
    if (language != "English" || mayBe.contains(key)) continue;
    // The category is the key up to its slash, such as "SpecialOffers/". A key without a slash
    // gives npos + 1, which is 0, and thus an empty category. Since emplace keeps the earlier
    // entry, first->second names the term that had the text first.
    const auto [first, isNew] = seen.emplace(key.substr(0, key.find('/') + 1) + Letters(text), key);
    EXPECT_TRUE(isNew) << key << " says the same as " << first->second << ": " << text;
  }
  // Without this, the test would pass if no table or no column named English were found.
  EXPECT_GT(seen.size(), 900u);
}

// No "power-up" here and "powerup" there.
TEST(Texts, SpellAWordInOneWay) {
  std::map<std::string, std::pair<std::string, std::string>> spelt;
  for (const auto& [key, language, text] : All()) {
    std::string word;
    // The added space ends the last word, which would otherwise never be compared.
    for (const char c : text + ' ') {
      // A hyphen counts only after a letter, so a dash that stands alone isn't a word.
      if (IsLetter(c) || (c == '-' && !word.empty())) {
        word += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
        continue;
      }
      // "power-up" and "powerup" share the entry "English powerup" but differ in the stored
      // spelling, so the second one fails. Two separators in a row give an empty word, which
      // always equals itself.
      const auto [first, isNew] = spelt.emplace(language + ' ' + Letters(word), std::pair(word, key));
      const auto& [before, where] = first->second;
      EXPECT_TRUE(isNew || before == word)
          << key << " has " << word << ", but " << where << " has " << before;
      word.clear();
    }
  }
}

TEST(Texts, UseTheMarksOfPrint) {
  for (const auto& [key, language, text] : All()) {
    EXPECT_EQ(text.find_first_of("'\""), text.npos)
        << key << " has a straight quote; use ’ or curly quotation marks: " << text;
    EXPECT_EQ(text.find("..."), text.npos) << key << " has three dots; use …: " << text;
  }
}

// Letters shrink until a text fits, but small ones are hard to read.
TEST(Texts, FitOnButtonsAndRibbons) {
  const Engine::TextStyle button{.size = 34, .width = 292}, ribbon{.size = 46, .width = 580};
  struct {
    const char* word;  // part of a term's key
    Engine::TextStyle style;
    std::size_t lines;
  } places[] = {{"Button", button, 2},  {"_button", button, 2}, {"Headline", ribbon, 1},
                {"Heading", ribbon, 1}, {"Header", ribbon, 1},  {"_header", ribbon, 1},
                {"Title", ribbon, 1},   {"Swipe", ribbon, 1}};
  Engine::TestWorld world;
  Engine::OpenContent();
  const auto font = Engine::Font::Standard();
  Engine::Typesetter setter;
  for (const auto& [key, language, text] : All())
    for (auto& place : places) {
      // The search is case-sensitive, hence both "Button" and "_button". A key that contains
      // several of the words must fit in each of those places.
      if (key.find(place.word) == key.npos || key.starts_with("FTUEStep/")) continue;  // Wick says these
      place.style.font = font.Get();
      setter.Set(text, place.style);
      EXPECT_TRUE(setter.Width() <= place.style.width && setter.Lines().size() <= place.lines)
          << key << " is too long in " << language << ": " << text;
    }
}

}  // namespace
