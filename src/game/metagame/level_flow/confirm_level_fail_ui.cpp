#include "game/metagame/level_flow/confirm_level_fail_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/events/i_event_screens.h"
#include "game/gameplay/ui/gameplay_ui.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/level_flow/pre_game_ui.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::Gameplay::UI {

using Audio::AudioActionNames;
namespace Loca = Loc::ScriptLocalization;
ENGINE_REGISTER(ConfirmLevelFailUI);

void ConfirmLevelFailUI::Describe(Engine::Description<ConfirmLevelFailUI>& d) {
  d.Base<UIContainer>()
      .Fields<&ConfirmLevelFailUI::headingFail, &ConfirmLevelFailUI::infinitySymbol,
              &ConfirmLevelFailUI::heartAnimator, &ConfirmLevelFailUI::timeTillAutoDisappearance>();
}

void ConfirmLevelFailUI::Show(IGameService& game) {
  gameService = &game;
  gameplayUI = &game.UI()->GetCachedUIContainer<GameplayUI>();
  headingFail->Set(Loca::PostGame::LevelFailed());
  gameplayUI->SetGameplayUIActive(false);
  Show();
  timeTillAutoDisappearance.Restart();
  // Shows the lost life as a heart that goes out. With unlimited lives, it beats on and has an infinity
  // symbol. A standard level that took no life began with unlimited lives, even if they have ended since.
  const bool hasUnlimitedLives =
      Backend::UserService::Instance().HasUnlimitedLivesAvailable() || !LevelPlay::Current().TookLife();
  infinitySymbol->SetActive(hasUnlimitedLives);
  // Event levels never cost a life. So they hide the heart, and with it the symbol, which is a part of it.
  const bool showsHeart = game.Gameplay()->GameplayMode() == GameplayMode::Standard;
  heartAnimator->Object().SetActive(showsHeart);
  if (showsHeart) heartAnimator->Set("UnlimitedLives", hasUnlimitedLives);
}

void ConfirmLevelFailUI::Update() {
  if (timeTillAutoDisappearance.JustEnded()) CloseWhenUncovered();
}

void ConfirmLevelFailUI::Closed() {
  UIContainer::Closed();
  timeTillAutoDisappearance.Reset(/*restartDirectly=*/false);
  gameplayUI->SetGameplayUIActive(true);
  if (gameService->Gameplay()->State() != IGameplayService::States::Lost) return;  // the level was quit
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  OfferAnotherTry();
  // The level's music goes on. If the game returns to the island, that starts its own music when it appears.
  gameService->Audio()->PlayMusic(AudioActionNames::PlayBubbleShooterBackgroundMusic);
}

/// Opens the screen where the player can start the level again. In a daily challenge, this is the challenge's
/// overview. If that can't open, returns to the island.
void ConfirmLevelFailUI::OfferAnotherTry() {
  const GameplayMode mode = gameService->Gameplay()->GameplayMode();
  if (mode == GameplayMode::DailyChallenge) {
    const bool isOverviewShown = IEventScreens::Get().ShowOverview(/*delay=*/0);
    if (!isOverviewShown) gameService->StartMetagame(/*levelWon=*/false);
  } else {
    gameService->UI()->GetUIContainer<PreGameUI>().Show(*gameService, PreGameUI::PreGameUIState::Retry, mode);
  }
}

}  // namespace QIV::Gameplay::UI
