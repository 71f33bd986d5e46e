// What follows a turn: the level goes on, is won, or has run out of bubbles. And what follows then.
#include "game/gameplay/level/gameplay_service.h"
#include "game/gameplay/ui/level_objective_ui.h"
#include "game/metagame/level_flow/confirm_level_fail_ui.h"
#include "game/metagame/level_flow/post_game_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/random_extension.h"

namespace QIV::Gameplay {

using Engine::Listen;

static constexpr float beforePostGame = 0.1f;  // seconds after the banner

void GameplayService::TurnChanged(int) { CheckLevelEndConditions(false); }

void GameplayService::CheckLevelEndConditions(bool afterSacrifice) {
  if (currentTurn.Value() <= 0 || state != States::Playing) return;
  Charger& charger = *ui->Charger();
  if (objectiveTracker.ObjectiveComplete())
    onLevelEnded.CallListeners(true);
  else if (!launcher->Initialized() || !launcher->IsEmpty())
    onLevelEndConditionFailed.CallListeners();
  else if (charger.Charged())
    onSpecialBubbleIsRequired.CallListeners(&charger);
  else if (!charger.WillBeChargedThisTurn())
    onHopperIsEmpty.CallListeners(afterSacrifice);
  else
    charger.OnGotAllChargeOfThisRound.RegisterListener(Listen<&GameplayService::CheckAfterCharging>(this));
}

/// The light that was on its way has arrived, and may have filled the bar.
void GameplayService::CheckAfterCharging() {
  Charger& charger = *ui->Charger();
  charger.OnGotAllChargeOfThisRound.DeregisterListener(Listen<&GameplayService::CheckAfterCharging>(this));
  if (charger.Charged())
    onSpecialBubbleIsRequired.CallListeners(&charger);
  else
    DelayDesperateBuy();
}

void GameplayService::MatchShake(const std::vector<BubbleInformation>& matched, int, int, bool) {
  shaker->ExecuteShake(cameraShakeSettings->OfMatch(static_cast<int>(matched.size())));
}
void GameplayService::SpecialBubbleShake(BubbleType destroyed) {
  shaker->ExecuteShake(cameraShakeSettings->OfDestroyed(destroyed));
}

// ---- no bubbles are left

void GameplayService::HopperIsEmpty(bool) { DelayDesperateBuy(); }

void GameplayService::DelayDesperateBuy() {
  if (std::exchange(desperateBuyIsPending, true)) return;
  StartRoutine(WaitForEverythingToFinishBeforeOpenTheDesperateBuy());
}

Engine::Routine GameplayService::WaitForEverythingToFinishBeforeOpenTheDesperateBuy() {
  co_await Engine::Until(
      [this] { return rack->IsReadyForNextMove() && !RackIsMoving() && !ui->IsLerpingTheObjective(); });
  CallLater(Listen<&GameplayService::DesperateBuy>(this), delayDesperateBuy);
}

/// Nobody sells bubbles, so the player goes without.
void GameplayService::DesperateBuy() {
  desperateBuyIsPending = false;
  if (state != States::Playing || !launcher->IsEmpty()) return;
  launcher->DeactivateLauncherState();
  onCanceledDesperateBuy.CallListeners();
}

void GameplayService::DesperateBuyCanceled() { onLevelEnded.CallListeners(false); }

// ---- the level is over

void GameplayService::LevelEnded(bool won) {
  game->Input()->Pause(this, true, false, true);
  StopCountingProgress();
  SelectedSpecialPower().Clear();
  // What follows must not depend on the seed of the level.
  Engine::Random::Rules().Seed(Vexo::Seed::GetRandomSeed());
  state = won ? States::Won : States::Lost;
  StartRoutine(WaitForLevelEndcelebrationStart());
  game->UI()->CloseAllPopups();
}

Engine::Routine GameplayService::WaitForLevelEndcelebrationStart() {
  co_await Engine::NextFrame();
  co_await Engine::Until([this] { return !ui->IsLerpingTheObjective(); });
  const bool won = state == States::Won;
  if (won) endLevelCelebration->Celebrate(hopper->RemainingBubbles(), levelData->AvailableBubbleColors());
  onLevelEndAnimationStart.CallListeners(won);
  if (!won) LevelEndCelebrationEnded(false);
}

void GameplayService::HideUIOnCelebrations() {
  launcher->EnableLauncher(false);
  launcher->Clear();
  ui->SetGameplayUIActive(false);
  rack->HideAllTopSparkles();
}

void GameplayService::LevelEndCelebrationEnded(bool won) {
  if (state != States::Won && state != States::Lost) return;
  if (won) {
    finalScore =
        score->CurrentScore() + hopper->FinalRemainingBubbles() * score->ScoreData().ScoreForRemaining();
    GrantWonLevel();
    auto& banner = game->UI()->GetUIContainer<UI::LevelObjectiveUI>();
    banner.OnClosed.RegisterListener(Listen<&GameplayService::ShowPostGame>(this));
    banner.Show(*levelData, *game, false);
  } else {
    game->Input()->UnPause(this);
    Audio::PlaySound(Audio::AudioActionNames::PlayGameLostSound);
    game->UI()->GetUIContainer<UI::ConfirmLevelFailUI>().Show(*game, levelData->LevelId());
  }
  onLevelEndCelebrationEnded.CallListeners(won);
}

/// After the celebration; before that when the game is put away or stopped, so that no win is lost.
void GameplayService::GrantWonLevel() {
  if (state != States::Won || std::exchange(wonLevelIsGranted, true)) return;
  if (gameplayMode == QIV::Gameplay::GameplayMode::Standard) progress->ToNextLevel();
}
void GameplayService::GamePaused(bool paused) {
  if (paused) GrantWonLevel();
}

// ---- the screen with the result

void GameplayService::ShowPostGame(Vexo::UIContainer* banner) {
  banner->OnClosed.DeregisterListener(Listen<&GameplayService::ShowPostGame>(this));
  if (state != States::Won) return;  // left meanwhile
  auto& screen = game->UI()->GetUIContainer<UI::PostGameUI>();
  screen.OnOpened.RegisterListener(Listen<&GameplayService::PostGameOpened>(this));
  screen.OnClosed.RegisterListener(Listen<&GameplayService::PostGameClosed>(this));
  screen.PrepareContent(*game, *levelData, finalScore);
  screen.ShowDelayed(beforePostGame);
}

void GameplayService::PostGameOpened(Vexo::UIContainer* screen) {
  screen->OnOpened.DeregisterListener(Listen<&GameplayService::PostGameOpened>(this));
  game->Input()->UnPause(this);
}
void GameplayService::PostGameClosed(Vexo::UIContainer* screen) {
  screen->OnClosed.DeregisterListener(Listen<&GameplayService::PostGameClosed>(this));
  ui->SetGameplayUIActive(true);
}

}  // namespace QIV::Gameplay
