/*
 * Leads the player out of a level and into the metagame. While the turn count is still 0,
 * QuitGameplay does so at once; from turn 1 on, it opens a ConfirmUI whose callback calls
 * ConfirmedQuitGameplay.
 */
#include "game/gameplay/ui/ui_helper.h"

#include "engine/text/terms.h"
#include "game/core/i_game_service.h"
#include "game/gameplay/level/i_gameplay_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"

namespace QIV::UI {

void UIHelper::QuitGameplay(IGameService& game) {
  if (game.Gameplay()->CurrentTurn() < 1) return ConfirmedQuitGameplay(game);
  game.UI()->GetUIContainer<ConfirmUI>().Show(Engine::Terms::Get("Gameplay/QuitHeadline"),
                                              Engine::Terms::Get("Gameplay/QuitText"),
                                              [game = Engine::Ref<IGameService>(&game)](ConfirmUI& dialog) {
                                                // The callback has to close the dialog itself, and
                                                // does so before the metagame starts.
                                                dialog.Close();
                                                ConfirmedQuitGameplay(*game);
                                              });
}

void UIHelper::ConfirmedQuitGameplay(IGameService& game) { game.StartMetagame(false); }

}  // namespace QIV::UI
