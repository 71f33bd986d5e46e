/*
 * Switches a level's screens between standard and event content, and recolours them by theme and
 * difficulty. Before a level, Show turns the event parts on and reskins the whole surrounding
 * screen, so Hide has to undo both. After a level, Show reskins only the panel's own object and
 * has no counterpart that restores it. Both look up the level's difficulty first, since the reskin
 * depends on it.
 */
#include "game/metagame/level_flow/collection_event_panels.h"

#include "game/events/collection/collection_event_service.h"
#include "game/metagame/level_flow/pre_game_ui.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/script_localization.h"

ENGINE_REGISTER(QIV::Metagame::PreGameCollectionEventUI, PostGameCollectionEventUI);

namespace QIV::Metagame {

void PreGameCollectionEventUI::Describe(Engine::Description<PreGameCollectionEventUI>& d) {
  using P = PreGameCollectionEventUI;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&P::replaces, &P::hardLevel, &P::headerLevelText, &P::headerObjectiveText, &P::goal>();
}

void PreGameCollectionEventUI::Show(int levelId, Gameplay::GameplayMode gameplayMode,
                                    const Engine::Asset<Engine::Sprite>& goalPicture) {
  const Backend::UserService& user = Backend::UserService::Instance();
  // Stored in a field because Reskin, which can also be called from outside, takes no difficulty.
  // It must be set before the Reskin call below.
  isHardLevel = user.IsHardLevel(levelId);
  ShowEventContent(true);
  Reskin(CollectionEventService::Instance().GetThemeId());
  for (const auto& object : hardLevel) object->SetActive(isHardLevel);
  // CurrentLevel counts from 0, so a value of 41 is shown as level 42. The levelId parameter only
  // decides the difficulty.
  levelBuilder.OverwriteWithFormat(Loc::ScriptLocalization::PreGame::Level(), user.CurrentLevel + 1)
      .Draw(*headerLevelText);
  headerObjectiveText->Set(
      Gameplay::UI::PreGameUI::GetCurrentGameModeDescription(/*forSwipe=*/false, gameplayMode));
  goal->SetSprite(goalPicture);
}

void PreGameCollectionEventUI::Hide() {
  // An inactive panel has nothing to undo, so repeated calls are harmless.
  if (!Object().ActiveSelf()) return;
  ShowEventContent(false);
  ThemedGraphic::RestoreAll(Screen());
}

void PreGameCollectionEventUI::ShowEventContent(bool isShown) {
  Object().SetActive(isShown);
  // The standard parts are always in the opposite state to the panel.
  for (const auto& object : replaces) object->SetActive(!isShown);
}

void PreGameCollectionEventUI::Reskin(CollectionEventThemeId themeId) {
  // Without a theme, or without a config for it, the screen keeps its present look.
  if (themeId == CollectionEventThemeId::None) return;
  if (const auto theme = CollectionEventThemeConfig::GetConfigById(themeId))
    ThemedGraphic::ReskinAll(Screen(), theme->Pregame(), isHardLevel);
}

}  // namespace QIV::Metagame

void PostGameCollectionEventUI::Describe(Engine::Description<PostGameCollectionEventUI>& d) {
  using P = PostGameCollectionEventUI;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&P::hardLevel, &P::coinContainer, &P::scoreText, &P::coinAmountText, &P::itemAmountText,
              &P::headerText>();
}

void PostGameCollectionEventUI::Show(int coins, std::string_view heading, int levelId) {
  using QIV::Metagame::ThemedGraphic;
  const bool isHardLevel = QIV::Backend::UserService::Instance().IsHardLevel(levelId);
  if (const auto theme = ThemedGraphic::ActiveTheme())
    ThemedGraphic::ReskinAll(Object(), theme->Postgame(), isHardLevel);
  for (const auto& object : hardLevel) object->SetActive(isHardLevel);
  // With 0 coins the whole container is hidden, although its text is still set below.
  coinContainer->SetActive(coins > 0);
  QIV::UI::AppendGrouped(digits.Clear(), coins).Draw(*coinAmountText);
  // Reuses the builder that held the coins, so they must be drawn before this.
  digits.Overwrite(QIV::CollectionEventService::Instance().ItemsPerLevel()).Draw(*itemAmountText);
  headerText->Set(heading);
}
