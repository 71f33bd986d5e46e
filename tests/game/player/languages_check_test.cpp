/*
 * Runs the content check on a small bundle whose table of texts and settings disagree about one
 * language, and compares the mistakes it reports.
 */
#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"

namespace {

TEST(LanguagesCheck, ReportsALanguageThatOnlyTheTableOrOnlyTheSettingsHave) {
  // The table of texts has French, and the settings have Francais.
  Engine::TestWorld world;
  Engine::Bundle& bundle = Engine::Assets::AddText(
      {{"Localization/terms.csv", "Key,English,French\nMisc/Ok,Fine,Bien\n"},
       {"Configurations/BackendSettings.tree",
        "+BackendSettings\n  languages\n    - internalName=English\n    - internalName=Francais\n"}});
  std::vector<std::string> mistakes;
  Engine::ContentCheck::Run(bundle, [&](const std::string& mistake) { mistakes.push_back(mistake); });
  // The 1 is the line where BackendSettings begins. Even the mistake about Francais, three lines
  // further down, is reported there.
  const std::string place = "Configurations/BackendSettings.tree:1: ";
  // The whole list is compared, so English, which both sides have, must cause no mistake.
  EXPECT_EQ(mistakes, (std::vector<std::string>{
                          place + "Localization/terms.csv has no column \"Francais\"",
                          place + "players can't choose French: add a line for it below languages"}));
}

}  // namespace
