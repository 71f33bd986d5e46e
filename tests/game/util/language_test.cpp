#include "game/util/language.h"

#include <gtest/gtest.h>

#include <map>

#include "engine/app/test_world.h"
#include "game/util/babelfish.h"

namespace Vexo {
namespace {

using Name = Language::LanguageName;
using Country = Language::LanguageCountry;
using Continent = Language::LanguageContinent;
using Strings = std::vector<std::string>;

// Chinese has two scripts: Hans, formerly CHS, and in Taiwan Hant, formerly CHT.
TEST(Babelfish, ListsAllTagsThatMeanTheSameLanguageTheMostExactFirst) {
  struct {
    const char* tag;
    Strings all;  // empty: the tag is rejected, as it names no language
  } cases[] = {
      {"zh-Hans_CN", {"zh-Hans_CN", "zh-CHS_CN", "zh-Hans", "zh-CHS", "zh_CN", "zh"}},
      {"zh_TW", {"zh-Hant_TW", "zh-CHT_TW", "zh-Hant", "zh-CHT", "zh_TW", "zh"}},
      {"zh", {"zh-Hans", "zh-CHS", "zh"}},
      {"zh-CHT", {"zh-Hant", "zh-CHT", "zh"}},
      {"sr-Latn", {"sr-Latn", "sr"}},
      {"en-US", {"en_US", "en"}},
      {"es-419", {"es_419", "es"}},
      {"de_DE.UTF-8", {"de"}},  // "DE.UTF" is no region, so it is ignored
      {"US", {}},
      {"", {}},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.tag);
    auto language = BabelfishLanguage::FromString(c.tag);
    ASSERT_EQ(language.has_value(), !c.all.empty());
    if (!language) continue;
    language->DeduceScript();
    EXPECT_EQ(language->GetAllSerializations(), c.all);
  }
  EXPECT_EQ(BabelfishLanguage().ToString(), "Unknown");
}

// The fallback languages of content come before those that code has added, even if code was first. A language
// with a region, such as de-AT, is followed by the same language without it.
TEST(Babelfish, ListsTheFallbackLanguagesAfterThatOfTheDevice) {
  Engine::TestWorld world;
  Babelfish::AddFallbackLanguage("fr");
  world.Place("A +Babelfish fallbackLanguages=[de-AT en]");
  world.Step();
  world.Place("B +Babelfish fallbackLanguages=[it]");  // ignored: only the first Babelfish counts
  world.Step();
  const Strings all = Babelfish::GetAllSerializations();  // begins with the device's own language
  ASSERT_GE(all.size(), 4u);
  EXPECT_EQ(Strings(all.end() - 4, all.end()), (Strings{"de_AT", "de", "en", "fr"}));
}

TEST(Language, IsReadFromTagsSystemNamesAndItsOwnText) {
  // What a tag lacks is English or the United Kingdom. Language() is an unknown language.
  EXPECT_EQ(Language(*BabelfishLanguage::FromString("de_DE")), Language(Country::Germany, Name::German));
  EXPECT_EQ(Language(*BabelfishLanguage::FromString("es")),
            Language(Country::UnitedKingdom, Name::SpainSpanish));
  EXPECT_EQ(Language(*BabelfishLanguage::FromString("pl_XX")), Language())
      << "neither Polish nor the country XX is known";
  EXPECT_EQ(Language::OfSystem("Spanish").Name(), Name::SpainSpanish);
  EXPECT_EQ(Language::OfSystem("Polish").Name(), Name::English) << "the game has no Polish texts";
  EXPECT_EQ(Language::Fallback().ToString(), "English_UnitedKingdom");
  EXPECT_EQ(Language("English_UnitedKingdom"), Language::Fallback());
  for (const char* wrong : {"", "English", "English_", "english_UnitedKingdom", "English_Narnia"})
    EXPECT_EQ(Language(wrong), Language()) << wrong;
}

TEST(Language, EachCountryBelongsToItsContinent) {
  EXPECT_EQ(static_cast<int>(Country::Zimbabwe), 198) << "it must be the last country";
  // How many countries each continent has. Nine countries, such as Ghana, are in no continent's list.
  std::map<Continent, int> countries;
  for (int i = 1; i <= 198; ++i) ++countries[Language::GetContinentByCountry(static_cast<Country>(i))];
  EXPECT_EQ(countries, (std::map<Continent, int>{{Continent::NorthAmerica, 24},
                                                 {Continent::SouthAmerica, 12},
                                                 {Continent::Europe, 46},
                                                 {Continent::Africa, 52},
                                                 {Continent::Asia, 41},
                                                 {Continent::AustraliaAndOceania, 14},
                                                 {Continent::Unknown, 9}}));
  EXPECT_EQ(Language::GetContinentByCountry(static_cast<Country>(199)), Continent::Unknown)
      << "there is no country 199";
}

}  // namespace
}  // namespace Vexo
