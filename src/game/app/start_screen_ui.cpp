#include "game/app/start_screen_ui.h"

#include "game/backend/backend_service.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/data_cortex_flow_element_component.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"

namespace QIV::UI {

ENGINE_REGISTER(StartScreenUI);

namespace {
constexpr int lastLevelToStartAutomatically = 4;  // counted from 0
constexpr float secondsToConnect = 60;

struct StartScreenState {
  bool inStartScreen = true;
};
}  // namespace

bool StartScreenUI::InStartScreen() { return Engine::State::Get<StartScreenState>().inStartScreen; }

void StartScreenUI::Show(IGameService& game) {
  gameService = &game;
  FTUE::DataCortexFlowElementComponent::FireEvent(FTUE::DataCortexFTUEEvent::StartScreenReached);
  Engine::State::Get<StartScreenState>().inStartScreen = true;
  const Backend::BackendService& backend = *ServiceLocator::GetBackendService();
  const bool startsAutomatically =
      backend.UserService().CurrentLevel <= lastLevelToStartAutomatically && backend.IsOnline();
  const bool isConnected = !backend.UserService().FacebookToken.tokenString.empty() && backend.IsOnline();
  // If the player needn't tap the play button, hide the scenery and buttons: they would only flash up before
  // the loading screen covers them.
  scenery->SetActive(!startsAutomatically);
  playButton->SetActive(!startsAutomatically);
  facebookButton->SetActive(!startsAutomatically && !isConnected);
  game.Audio()->PlayMusic(Audio::AudioActionNames::PlayMetagameBackgroundMusic);
  Show();
  if (startsAutomatically) StartGame();
}

void StartScreenUI::StartGame() {
  const Backend::BackendService& backend = *ServiceLocator::GetBackendService();
  if (!backend.IsOnline() && backend.UserService().CurrentLevel <= 0)
    return ServiceLocator::GetUIService()->GetUIContainer<OfflineNoticeUI>().ShowOfflineNotice();
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  EnterGame();
}

/// Loads the player's island behind the loading screen.
void StartScreenUI::EnterGame() {
  constexpr int untilHidden = -1;  // the loading screen stays until the island has loaded
  Vexo::LoadingScreen::Show([game = gameService] { game->StartGame(); }, untilHidden);
}

void StartScreenUI::FacebookConnect() {
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  if (!ServiceLocator::GetBackendService()->IsOnline())
    return ServiceLocator::GetUIService()->GetUIContainer<OfflineNoticeUI>().ShowOfflineNotice();
  // Only prepares levels and islands. The player stays on the start screen until the account is linked.
  gameService->StartGame(/*finishInitialization=*/false);
  const auto onAlreadyLinked = [this] { facebookButton->SetActive(false); };
  const auto afterLinking = [this] {
    if (!InStartScreen()) return;  // the player has already entered the game
    facebookButton->SetActive(false);
    EnterGame();
  };
  Backend::UserService::Instance().LoginToFacebook(
      onAlreadyLinked, afterLinking, /*spinner=*/Vexo::LoadingScreen::HoldSpinner(secondsToConnect));
}

void StartScreenUI::Closed() {
  Engine::State::Get<StartScreenState>().inStartScreen = false;
  UIContainer::Closed();
}

void StartScreenUI::BackButtonPressed() {
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().ShowCloseApplicationDialog();
}

}  // namespace QIV::UI
