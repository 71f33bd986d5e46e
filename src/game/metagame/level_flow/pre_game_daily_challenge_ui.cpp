/*
 * Switches the pre-game screen between the standard look and that of the running daily challenge.
 * Show picks the branch: standard modes go straight to ApplyTheme with the default theme, while a
 * challenge passes through Reskin, which finds the theme by its id, and then UpdateContent, which
 * writes the texts. Both branches end in the same ApplyTheme, so each theme overwrites what the
 * one before it left on the shared images and texts.
 */
#include "game/metagame/level_flow/pre_game_daily_challenge_ui.h"

#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/challenge/daily_challenges_theme_config.h"
#include "game/metagame/level_flow/pre_game_ui.h"
#include "game/ui/sprite_configuration.h"
#include "game/util/script_localization.h"

namespace QIV::Metagame {

ENGINE_REGISTER(PreGameDailyChallengeUI);

void PreGameDailyChallengeUI::Describe(Engine::Description<PreGameDailyChallengeUI>& d) {
  using P = PreGameDailyChallengeUI;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&P::background, &P::closeButtonImage, &P::embeddedPanelImage, &P::headerBanner,
              &P::gemsBackgroundImage, &P::livesBackgroundImage, &P::headerLevelText,
              &P::headerLevelObjectiveText, &P::headerLives, &P::decorationsRoot, &P::standardDecorations>();
}

void PreGameDailyChallengeUI::Show(Gameplay::GameplayMode gameplayMode) {
  const bool isChallenge = gameplayMode == Gameplay::GameplayMode::DailyChallenge;
  // Set in both directions, as the same screen serves all modes. A daily challenge starts without
  // a life, so its header needs no life counter.
  headerLives->SetActive(!isChallenge);
  for (const auto& decoration : standardDecorations) decoration->SetActive(!isChallenge);
  if (!isChallenge) return ApplyTheme(SpriteConfiguration::Instance()->Pregame());
  const DailyChallengeService& service = DailyChallengeService::Instance();
  if (!service.IsRunning()) return;
  Reskin(service.CurrentThemeId());
  UpdateContent(gameplayMode);
}

void PreGameDailyChallengeUI::Reskin(DailyChallengeThemeId themeId) {
  // Without a config for this id, the screen keeps the look it already has.
  if (const auto config = DailyChallengesThemeConfig::GetConfigById(themeId)) ApplyTheme(config->Pregame());
}

void PreGameDailyChallengeUI::UpdateContent(Gameplay::GameplayMode gameplayMode) {
  const DailyChallengeService& service = DailyChallengeService::Instance();
  // Until both the challenge and the player's progress exist, the level text and the objective
  // stay unchanged.
  if (!service.DailyChallenge() || !service.PlayerData()) return;
  // LevelIndex counts from 0: an index of 2 in a challenge of 5 levels passes 3 and 5 to the
  // format.
  levelStringBuilder
      .OverwriteWithFormat(Loc::ScriptLocalization::Get("DailyChallengesGeneric/pregame_level"),
                           service.PlayerData()->LevelIndex + 1,
                           static_cast<int>(service.DailyChallenge()->Levels.size()))
      .Draw(*headerLevelText);
  if (headerLevelObjectiveText)
    headerLevelObjectiveText->Set(
        Gameplay::UI::PreGameUI::GetCurrentGameModeDescription(/*forSwipe=*/false, gameplayMode));
}

void PreGameDailyChallengeUI::ApplyTheme(const DailyChallengePregameViewThemeConfig& theme) {
  const auto colourText = [](Engine::Text& text, Engine::Colour colour, Engine::Colour edge) {
    text.SetColour(colour);
    // An edge with an alpha of 0 counts as not set.
    if (edge.a > 0) text.SetEdge(edge);
  };
  background->SetSprite(theme.background);
  background->SetColour(theme.backgroundColor);
  closeButtonImage->SetSprite(theme.closeButton);
  // Don't activate the banner's object here: in hard levels it is inactive, and another banner is shown.
  headerBanner->SetEnabled(bool(theme.headerBannerSprite));
  headerBanner->SetSprite(theme.headerBannerSprite);
  colourText(*headerLevelText, theme.headerLevelTextColor, theme.headerLevelTextEdge);
  if (headerLevelObjectiveText)
    colourText(*headerLevelObjectiveText, theme.headerLevelObjectiveTextColor,
               theme.headerLevelObjectiveTextEdge);
  embeddedPanelImage->SetSprite(theme.embeddedPanelSprite);
  embeddedPanelImage->SetColour(theme.embeddedPanelColor);
  livesBackgroundImage->SetColour(theme.headerbarButtonsBackgroundColor);
  gemsBackgroundImage->SetColour(theme.headerbarButtonsBackgroundColor);
  // Removes the last theme's decorations, or they would pile up with each opening. Going from the
  // last child to the first keeps the remaining indices valid even if the list shrinks: 3 children
  // give 2, 1, 0, and an empty list skips the loop.
  for (std::size_t i = decorationsRoot->Children().size(); i-- > 0;)
    Engine::Destroy(decorationsRoot->Children()[i].get());
  if (theme.backgroundDecorationTemplate)
    theme.backgroundDecorationTemplate.Instantiate({.parent = decorationsRoot.Get()});
}

}  // namespace QIV::Metagame
