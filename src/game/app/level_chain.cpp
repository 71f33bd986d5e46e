/*
 * Answers each start of the metagame with either another level or the start screen. Initialize()
 * subscribes to the game's two start events, so it has to run before they are raised.
 * GameplayStarted() marks a level as running; MetagameStarted() uses up that mark and the game's
 * won flag to choose.
 */
#include "game/app/level_chain.h"

#include "game/app/start_screen_ui.h"
#include "game/backend/backend_service.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/player/user_service.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"

namespace QIV {

ENGINE_REGISTER(LevelChain);

void LevelChain::Initialize(IGameService& root) {
  game = &root;
  root.OnGameplayStarted().RegisterListener(Engine::Listen<&LevelChain::GameplayStarted>(this));
  root.OnMetagameStarted().RegisterListener(Engine::Listen<&LevelChain::MetagameStarted>(this));
}

void LevelChain::GameplayStarted(Gameplay::GameplayMode) {
  inLevel = true;
  cameraOfScreens->SetActive(false);
}

void LevelChain::MetagameStarted() {
  constexpr int framesToSettle = 3;
  Backend::BackendService& backend = *ServiceLocator::GetBackendService();
  backend.ReLoginToPlayFab(/*showSpinner=*/false);
  backend.FetchSeeds();
  LevelPlay::CurrentPostGameReward().Clear();

  const bool won = game->LevelFinishedEventNeedsFiring();
  game->SetLevelFinishedEventNeedsFiring(false);
  // The exchange clears the mark while testing it. Without a level before, a level starts at once;
  // after a lost one the start screen appears, and after a won one only if no levels are left.
  if (std::exchange(inLevel, false) && (!won || backend.UserService().ReachedEndOfLevelContent()))
    ShowStartScreen();
  else
    game->StartGameplay({}, {}, Gameplay::GameplayMode::Standard);
  Vexo::LoadingScreen::Hide(framesToSettle);
}

void LevelChain::ShowStartScreen() {
  cameraOfScreens->SetActive(true);
  Vexo::UIService::SetCamera(nullptr);
  game->Audio()->PlayMusic(Audio::AudioActionNames::PlayMetagameBackgroundMusic);
  game->UI()->GetUIContainer<UI::StartScreenUI>().ShowWithButtons(*game);
}

}  // namespace QIV
