/*
 * Routes requests for cheats from two screens to the matching cheat menu. The level's HUD names
 * the menu it wants and reaches Show directly, while the metagame screen names none and goes
 * through ShowForCurrentScreen, which picks one from the state of play. Both listeners are
 * registered at the start of the component, in debug builds.
 */
#include "game/debug/cheats/cheat_screens.h"

#include "engine/app/app.h"
#include "game/core/service_locator.h"
#include "game/debug/cheats/gameplay_cheat_ui.h"
#include "game/debug/cheats/metagame_cheat_ui.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/ui/ui_service.h"

namespace QIV {

ENGINE_REGISTER(CheatScreens, CheatButtonEnabler);

namespace {
using LevelHud = Gameplay::UI::GameplayUI;
}

void CheatScreens::ShowForCurrentScreen() {
  IGameService* game = ServiceLocator::GetGameService();
  if (!game) return;
  // An open HUD isn't enough: in any state other than Playing, the progress cheats open instead.
  const bool isPlaying = game->UI()->GetCachedUIContainer<LevelHud>().Open() &&
                         game->Gameplay()->State() == Gameplay::IGameplayService::States::Playing;
  Show(isPlaying ? LevelHud::CheatMenu::Level : LevelHud::CheatMenu::Progress);
}

void CheatScreens::Started() {
  if (!Engine::App::DebugBuild()) return;
  ServiceLocator::GetUIService()->GetCachedUIContainer<LevelHud>().OnCheatsWanted.RegisterListener(
      Engine::Listen<&CheatScreens::Show>());
  ServiceLocator::GetUIService()
      ->GetCachedUIContainer<Metagame::UI::MetagameUI>()
      .OnCheatsWanted.RegisterListener(Engine::Listen<&CheatScreens::ShowForCurrentScreen>());
}

void CheatScreens::Show(LevelHud::CheatMenu menu) {
  IGameService& game = *ServiceLocator::GetGameService();
  Vexo::UIService& ui = *game.UI();
  // The level's cheats also need its seed, which the HUD supplies.
  if (menu == LevelHud::CheatMenu::Level)
    ui.GetUIContainer<Gameplay::UI::GameplayCheatUI>().Show(
        game, ui.GetCachedUIContainer<LevelHud>().LevelSeedInfo());
  else
    ui.GetUIContainer<Metagame::MetagameCheatUI>().Show(game);
}

// Sets both states, so a button stored as hidden appears in a debug build.
void CheatButtonEnabler::Enabled() { cheatButton->SetActive(Engine::App::DebugBuild()); }

}  // namespace QIV
