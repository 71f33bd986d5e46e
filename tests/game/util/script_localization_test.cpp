/*
 * Imports a small table of terms and checks that the same calls return the text of the language
 * set last, and an empty text for an unknown term.
 */
#include "game/util/script_localization.h"

#include <gtest/gtest.h>

namespace Loc::ScriptLocalization {
namespace {

TEST(ScriptLocalization, ReturnsTermsInTheCurrentLanguage) {
  Engine::Terms::Import("Key,English,German\nMisc/Share,Share,Teilen\nRate Us/Text,Stars?,Sterne?\n");
  Engine::Terms::SetLanguage("English", "en", false);
  EXPECT_EQ(Misc::Share(), "Share");
  EXPECT_EQ(Rate_Us::Text(), "Stars?") << "a category with a blank must be found";
  Engine::Terms::SetLanguage("German", "de", false);
  EXPECT_EQ(Misc::Share(), "Teilen");
  EXPECT_EQ(Get("Misc/" + std::string("Share")), "Teilen");
  EXPECT_EQ(Get("Misc/Nothing"), "");
}

}  // namespace
}  // namespace Loc::ScriptLocalization
