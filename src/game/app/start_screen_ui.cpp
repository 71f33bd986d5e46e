#include "game/app/start_screen_ui.h"

#include "game/backend/backend_service.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"
#include "game/player/user_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"

namespace QIV::UI {

ENGINE_REGISTER(StartScreenUI);

static constexpr int lastLevelThatStartsByItself = 4;

void StartScreenUI::Show(IGameService& game) {
  ShowWithButtons(game);
  const Backend::BackendService& backend = *ServiceLocator::GetBackendService();
  if (backend.UserService().CurrentLevel > lastLevelThatStartsByItself || !backend.IsOnline()) return;
  playButton->SetActive(false);
  StartGame();
}

void StartScreenUI::ShowWithButtons(IGameService& game) {
  gameService = &game;
  playButton->SetActive(true);
  Show();
}

void StartScreenUI::StartGame() {
  const Backend::BackendService& backend = *ServiceLocator::GetBackendService();
  if (!backend.IsOnline() && backend.UserService().CurrentLevel <= 0)
    return ServiceLocator::GetUIService()->GetUIContainer<OfflineNoticeUI>().ShowOfflineNotice();
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  Vexo::LoadingScreen::Show([game = gameService] { game->StartGame(); }, -1);
}

void StartScreenUI::BackButtonPressed() {
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().ShowCloseApplicationDialog();
}

}  // namespace QIV::UI
