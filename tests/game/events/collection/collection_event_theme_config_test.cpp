/*
 * Checks how a theme config is loaded by id and how its screens resolve sprites, colours and
 * templates, down to the reskinning of an image. Each test launches its own game first. All but
 * the first then add a small theme as text and load it by name, so their expectations depend on
 * that text and not on a shipped theme.
 */
#include "game/events/collection/collection_event_theme_config.h"

#include <gtest/gtest.h>

#include "engine/assets/bundle.h"
#include "game/events/collection/themed_graphic.h"
#include "game/whole_game.h"

namespace {

using QIV::CollectionEventThemeConfig;
using QIV::DynamicUIElementId;
using QIV::Metagame::CollectionEventThemeId;
using QIV::Metagame::ThemedGraphic;

TEST(CollectionEventThemeConfig, HoldsOnlyTheLastLoadedThemeInMemory) {
  WholeGame game;
  game.Launch();
  // Such a reference is null once its theme is no longer in memory.
  const auto loadTheme = [](CollectionEventThemeId id) {
    return Engine::Ref<CollectionEventThemeConfig>(CollectionEventThemeConfig::GetConfigById(id).Get());
  };
  const auto halloween = loadTheme(CollectionEventThemeId::Halloween);
  // Stops the test here if nothing was loaded, since the later check that this reference became
  // null would then prove nothing.
  ASSERT_TRUE(halloween);
  EXPECT_EQ(loadTheme(CollectionEventThemeId::Halloween), halloween);
  const auto donut = loadTheme(CollectionEventThemeId::Donut);
  EXPECT_TRUE(donut);
  EXPECT_FALSE(halloween);

  // An id without a config still pushes out the theme loaded before it, so a failed request leaves
  // none in memory.
  EXPECT_FALSE(loadTheme(CollectionEventThemeId::None));
  EXPECT_FALSE(donut);
  EXPECT_EQ(game.Errors(),
            std::vector<std::string>{"No event configuration file found for the given ID 'None'"});
  // Donut was dropped above, so this shows that a theme can be loaded again after it was dropped
  // and after a failed request.
  EXPECT_TRUE(loadTheme(CollectionEventThemeId::Donut));
}

TEST(CollectionEventThemeConfig, UsesDefaultsForWhatAScreenDoesNotSet) {
  WholeGame game;
  game.Launch();
  // Only the welcome screen sets anything of its own. The FTUE screen must fall back on the sheet:
  // PanelBase becomes "events/beach" plus "/panel", and ContentTextColor becomes the ink, 102030.
  Engine::Assets::AddText({{"Theme.tree", R"(+CollectionEventThemeConfig
  sheet pictures=events/beach ink=#102030
  welcomeScreen
    sprites PanelBase=ui/night
    colours ContentTextColor=#ffffff
)"}});
  const auto theme = Engine::Load<CollectionEventThemeConfig>("Theme");
  EXPECT_EQ(theme->WelcomeScreen().Sprite("PanelBase")->Path(), "ui/night");
  EXPECT_EQ(theme->FTUEScreen().Sprite("PanelBase")->Path(), "events/beach/panel");
  EXPECT_EQ(theme->WelcomeScreen().Colour("ContentTextColor"), Engine::Colour::Hex(0xffffff));
  EXPECT_EQ(theme->FTUEScreen().Colour("ContentTextColor"), Engine::Colour::Hex(0x102030));
  EXPECT_FALSE(theme->FTUEScreen().Colour("PlayButtonTextColor")) << "this colour has no default";
}

TEST(CollectionEventThemeConfig, UsesTemplatesInTheFolderOfItsPicturesUnlessItNamesOthers) {
  WholeGame game;
  game.Launch();
  Engine::Assets::AddText({{"Theme.tree", R"(+CollectionEventThemeConfig
  sheet pictures=events/beach
  dynamicUI
    DynamicUIElements PCE_BackgroundDetails_v03=ui/Badge
)"}});
  const auto theme = Engine::Load<CollectionEventThemeConfig>("Theme");
  EXPECT_TRUE(theme->Gameplay().HazardBubbleSkin) << "events/beach/Skin must be loaded";
  // The name is the last part of the path, so "ui/Badge" gives "Badge".
  EXPECT_EQ(theme->DynamicUI().GetDynamicUIElementById(DynamicUIElementId::PCE_BackgroundDetails_v03)->Name(),
            "Badge");
}

TEST(CollectionEventThemeConfig, CantBeLoadedWithAMisspeltName) {
  WholeGame game;
  game.Launch();
  Engine::Assets::AddText({{"Theme.tree", R"(+CollectionEventThemeConfig
  sheet pictures=events/beach
  welcomeScreen
    sprites PanelBaze=ui/night
)"}});
  // PanelBaze must fail the load. If it were ignored, the screen would quietly show the default
  // panel.
  EXPECT_ANY_THROW(Engine::Load<CollectionEventThemeConfig>("Theme"));
}

TEST(ThemedGraphic, HidesAnImageForWhichTheThemeWantsNoSprite) {
  WholeGame game;
  game.Launch();
  Engine::Assets::AddText(
      {{"Own.tree",
        "+CollectionEventThemeConfig\n  sheet pictures=events/beach\n"
        "  pregame\n    sprites HeaderBackground=\n"},
       {"Ribbon.tree", "Ribbon +Image sprite=ui/ribbon +ThemedGraphic sprite=HeaderBackground\n"}});
  const auto theme = Engine::Load<CollectionEventThemeConfig>("Own");
  auto& ribbon = Engine::Template<ThemedGraphic>::Load("Ribbon").Instantiate().Object();
  // Postgame sets no HeaderBackground, so it takes the default and the image stays on. Pregame
  // names it with nothing after the equals sign, which turns the same image off. Running Postgame
  // first shows that the reskin itself doesn't disable the image.
  ThemedGraphic::ReskinAll(ribbon, theme->Postgame());
  EXPECT_TRUE(ribbon.Get<Engine::Image>()->IsEnabled());
  ThemedGraphic::ReskinAll(ribbon, theme->Pregame());
  EXPECT_FALSE(ribbon.Get<Engine::Image>()->IsEnabled());
}

}  // namespace
