/*
 * Registers for seven events of the gameplay service and switches its own object off or on in
 * response. A required special bubble or power-up hides it; use, removal, putting back or the
 * start of a level shows it again.
 */
#include "game/gameplay/ui/settings_icon_view.h"

#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"

namespace QIV::Gameplay::UI {

using Engine::Listen;
ENGINE_REGISTER(SettingsIconView);

// The listeners must still be called while this object is inactive, as they are what activates it
// again.
void SettingsIconView::Created() {
  IGameService& game = *ServiceLocator::GetGameService();
  IGameplayService& level = *game.Gameplay();
  level.OnSpecialBubbleIsRequired().RegisterListener(Listen<&SettingsIconView::HideForSpecialBubble>(this));
  level.OnPowerUpIsRequired().RegisterListener(Listen<&SettingsIconView::HideForPowerUp>(this));
  level.OnSpecialBubbleGotUsed().RegisterListener(Listen<&SettingsIconView::Show>(this));
  level.OnSpecialBubblePutBack().RegisterListener(Listen<&SettingsIconView::Show>(this));
  level.OnPowerUpGotRemoved().RegisterListener(Listen<&SettingsIconView::ShowAfterPowerUp>(this));
  level.OnPowerUpPutBack().RegisterListener(Listen<&SettingsIconView::ShowAfterPowerUp>(this));
  level.OnLevelStarted().RegisterListener(Listen<&SettingsIconView::Show>(this));
}

}  // namespace QIV::Gameplay::UI
