/*
 * Describes the theme's sprites, colours and decoration template to the engine as fields. The two
 * text edge colours start with zero opacity, so edges stay invisible unless a value is set for
 * them.
 */
#include "game/ui/pregame_view_theme_config.h"

namespace com::kvib::qiv::data {

void DailyChallengePregameViewThemeConfig::Describe(
    Engine::Description<DailyChallengePregameViewThemeConfig>& d) {
  using C = DailyChallengePregameViewThemeConfig;
  d.Fields<&C::closeButton, &C::headerBannerSprite, &C::background, &C::embeddedPanelSprite,
           &C::backgroundColor, &C::embeddedPanelColor, &C::headerbarButtonsBackgroundColor,
           &C::headerLevelTextColor, &C::headerLevelObjectiveTextColor, &C::headerLevelTextEdge,
           &C::headerLevelObjectiveTextEdge, &C::backgroundDecorationTemplate>();
}

}  // namespace com::kvib::qiv::data
