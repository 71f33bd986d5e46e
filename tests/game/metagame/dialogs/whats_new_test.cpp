/*
 * Runs the content check on a tiny bundle made in memory and collects what it reports. The bundle
 * has a headline for the current version, but the content and the button text only for version 1,
 * so exactly these two must be reported.
 */
#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"
#include "game/core/build_info.h"

namespace {

TEST(WhatsNew, TheContentCheckReportsTextsThatThisVersionLacks) {
  const std::string version = std::to_string(QIV::BuildInfo::VersionRawNumber);
  Engine::TestWorld world;
  Engine::Bundle& bundle = Engine::Assets::AddText(
      {{"Localization/terms.csv", "Key,English\nWhatsNew/Headline_" + version +
                                      ",Hello!\nWhatsNew/Content_1,Old news\nWhatsNew/OkButton_1,Fine\n"},
       {"WhatsNewUI.tree", "WhatsNewUI +WhatsNewUIController\n"}});
  std::vector<std::string> mistakes;
  Engine::ContentCheck::Run(bundle, [&](const std::string& mistake) { mistakes.push_back(mistake); });
  const auto missing = [&](const std::string& text) {
    return "WhatsNewUI.tree:1: WhatsNewUI: there is no term \"WhatsNew/" + text + '_' + version +
           "\", which players of this version see";
  };
  // Compares whole messages, including their order and the place "WhatsNewUI.tree:1".
  EXPECT_EQ(mistakes, (std::vector{missing("Content"), missing("OkButton")}));
}

}  // namespace
