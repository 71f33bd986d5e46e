#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"

namespace {

// A theme needs all terms of the standard one of its kind, which is DailyChallengesUFO or
// CollectionEventDefault. Here, the Bees lack "button", and the theme Beach lacks "Title". The panel uses a
// term "Body", which even the standard theme lacks.
TEST(ThemeTermsCheck, ReportsTermsThatAThemeLacks) {
  const std::string terms = R"(Key,English
DailyChallengesUFO/header,Ships!
DailyChallengesUFO/button,Off we go
DailyChallengesBees/header,Bees!
CollectionEventDefault/Title,Lanterns
)";
  const std::string panel = R"(Panel
  Title +Text +ThemedGraphic term=Title
  Body +Text +ThemedGraphic term=Body
)";
  Engine::TestWorld world;
  Engine::Bundle& bundle = Engine::Assets::AddText(
      {{"Localization/terms.csv", terms},
       {"Configurations/ThemeConfigs/DailyChallenge/BeesThemeConfig.tree",
        "+DailyChallengesThemeConfig localizationRootName=DailyChallengesBees\n"},
       {"Configurations/ThemeConfigs/BeachThemeConfig.tree", "+CollectionEventThemeConfig\n"},
       {"Panel.tree", panel}});
  std::vector<std::string> missingTerms;
  Engine::ContentCheck::Run(bundle, [&](const std::string& mistake) {
    const bool isAboutTerm = mistake.find("no term") != mistake.npos;  // the sprites are missing, too
    if (isAboutTerm) missingTerms.push_back(mistake);
  });
  EXPECT_EQ(missingTerms,
            (std::vector<std::string>{
                "Configurations/ThemeConfigs/BeachThemeConfig.tree:1: there is no term "
                "\"CollectionEventBeach/Title\"",
                "Configurations/ThemeConfigs/DailyChallenge/BeesThemeConfig.tree:1: there is no term "
                "\"DailyChallengesBees/button\"",
                "Panel.tree:3: Panel/Body ThemedGraphic: there is no term \"CollectionEventDefault/Body\""}));
}

}  // namespace
