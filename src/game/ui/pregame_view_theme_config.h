// The theme of the pre-game screen: the default one, or that of a daily challenge.
#pragma once
#include "engine/render/sprite.h"
#include "engine/scene/template.h"

namespace com::kvib::qiv::data {

struct DailyChallengePregameViewThemeConfig {
  Engine::Asset<Engine::Sprite> closeButton, headerBannerSprite, background, embeddedPanelSprite;
  Engine::Colour backgroundColor, embeddedPanelColor, headerbarButtonsBackgroundColor;
  Engine::Colour headerLevelTextColor, headerLevelObjectiveTextColor;
  Engine::Colour headerLevelTextEdge{0, 0, 0, 0}, headerLevelObjectiveTextEdge{0, 0, 0, 0};
  Engine::Template<Engine::SceneObject> backgroundDecorationTemplate;

  static void Describe(Engine::Description<DailyChallengePregameViewThemeConfig>& d);
};

}  // namespace com::kvib::qiv::data

namespace QIV {
using com::kvib::qiv::data::DailyChallengePregameViewThemeConfig;
}
