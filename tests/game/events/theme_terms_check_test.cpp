#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"

namespace {

TEST(ThemeTermsCheck, MissesATermThatOneThemeLacks) {
  Engine::TestWorld world;
  Engine::Bundle& bundle = Engine::Assets::AddText(
      {{"Localization/terms.csv",
        "Key,English\nDailyChallengesUFO/header,Ships!\nDailyChallengesUFO/button,Off we go\n"
        "DailyChallengesBees/header,Bees!\nCollectionEventDefault/Title,Lanterns\n"},
       {"Configurations/ThemeConfigs/BeachThemeConfig.tree", "+CollectionEventThemeConfig\n"},
       {"Configurations/ThemeConfigs/DailyChallenge/BeesThemeConfig.tree",
        "+DailyChallengesThemeConfig localizationRootName=DailyChallengesBees\n"},
       {"Panel.tree",
        "Panel\n  Title +Text +ThemedGraphic term=Title\n  Body +Text +ThemedGraphic term=Body\n"}});
  std::vector<std::string> mistakes;
  Engine::ContentCheck::Run(bundle, [&](const std::string& mistake) {
    if (mistake.find("no term") != mistake.npos) mistakes.push_back(mistake);  // the sprites are missing, too
  });
  EXPECT_EQ(mistakes,
            (std::vector<std::string>{
                "Configurations/ThemeConfigs/BeachThemeConfig.tree:1: there is no term "
                "\"CollectionEventBeach/Title\"",
                "Configurations/ThemeConfigs/DailyChallenge/BeesThemeConfig.tree:1: there is no term "
                "\"DailyChallengesBees/button\"",
                "Panel.tree:3: Panel/Body ThemedGraphic: there is no term \"CollectionEventDefault/Body\""}));
}

}  // namespace
