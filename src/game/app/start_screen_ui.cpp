#include "game/app/start_screen_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"

namespace QIV::UI {

ENGINE_REGISTER(StartScreenUI);

void StartScreenUI::Show(IGameService& game) {
  gameService = &game;
  Show();
}

void StartScreenUI::StartGame() {
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  Vexo::LoadingScreen::Show([game = gameService] { game->StartGame(); }, -1);
}

void StartScreenUI::BackButtonPressed() {
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().ShowCloseApplicationDialog();
}

}  // namespace QIV::UI
