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
constexpr int lastLevelThatStartsByItself = 4;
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
  const bool byItself =
      backend.UserService().CurrentLevel <= lastLevelThatStartsByItself && backend.IsOnline();
  const bool connected = !backend.UserService().FacebookToken.tokenString.empty() && backend.IsOnline();
  // If the player needn't tap the play button, hide the scenery and buttons: they would only flash up before
  // the loading screen covers them.
  scenery->SetActive(!byItself);
  playButton->SetActive(!byItself);
  facebookButton->SetActive(!byItself && !connected);
  game.Audio()->PlayMusic(Audio::AudioActionNames::PlayMetagameBackgroundMusic);
  Show();
  if (byItself) StartGame();
}

void StartScreenUI::StartGame() {
  const Backend::BackendService& backend = *ServiceLocator::GetBackendService();
  if (!backend.IsOnline() && backend.UserService().CurrentLevel <= 0)
    return ServiceLocator::GetUIService()->GetUIContainer<OfflineNoticeUI>().ShowOfflineNotice();
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  Vexo::LoadingScreen::Show([game = gameService] { game->StartGame(); }, -1);
}

void StartScreenUI::FacebookConnect() {
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  if (!ServiceLocator::GetBackendService()->IsOnline())
    return ServiceLocator::GetUIService()->GetUIContainer<OfflineNoticeUI>().ShowOfflineNotice();
  gameService->StartGame(/*finishInitialization=*/false);
  const auto afterLinking = [this] {
    if (!InStartScreen()) return;
    facebookButton->SetActive(false);
    Vexo::LoadingScreen::Show([game = gameService] { game->StartGame(); }, -1);
  };
  Backend::UserService::Instance().LoginToFacebook([this] { facebookButton->SetActive(false); }, afterLinking,
                                                   Vexo::LoadingScreen::HoldSpinner(secondsToConnect));
}

void StartScreenUI::Closed() {
  Engine::State::Get<StartScreenState>().inStartScreen = false;
  UIContainer::Closed();
}

void StartScreenUI::BackButtonPressed() {
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().ShowCloseApplicationDialog();
}

}  // namespace QIV::UI
