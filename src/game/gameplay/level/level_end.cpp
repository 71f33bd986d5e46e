// The part of GameplayService that checks after each turn whether the level is over, and ends it.
#include "engine/input/input.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/time/date_utilities.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/gameplay/ui/level_objective_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/random_extension.h"

namespace QIV::Gameplay {

using Engine::Listen;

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
    charger.OnGotAllChargeOfThisRound.RegisterOnce(Listen<&GameplayService::CheckAfterCharging>(this));
}

/// Called when the last charge link has arrived, which may have filled the bar.
void GameplayService::CheckAfterCharging() {
  Charger& charger = *ui->Charger();
  if (charger.Charged())
    onSpecialBubbleIsRequired.CallListeners(&charger);
  else
    DelayDesperateBuy();
}

void GameplayService::MatchShake(const ResolvedTurn& turn) {
  shaker->ExecuteShake(cameraShakeSettings->OfMatch(static_cast<int>(turn.matched.size())));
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
  CallLater(Listen<&GameplayService::DesperateBuy>(this), setup.delayDesperateBuy);
}

void GameplayService::DesperateBuy() {
  desperateBuyIsPending = false;
  if (state != States::Playing) return;
  // During the delay, the player may have shot a special bubble, or a boost may have added bubbles.
  if (!rack->IsReadyForNextMove()) return DelayDesperateBuy();
  if (!launcher->IsEmpty()) {
    if (!launcher->ActiveBubble()) launcher->Refresh();
    return;
  }
  // Bubbles that were still falling at the end of the turn may have filled the charge bar since.
  if (Charger* charger = ui->Charger(); charger->Charged())
    return onSpecialBubbleIsRequired.CallListeners(charger);
  OfferContinue(/*cheated=*/false);
}

void GameplayService::OfferContinue(bool cheated) {
  if (!setup.level || state != States::Playing) return;
  launcher->DeactivateLauncherState();
  host->OfferContinue({.level = *setup.level,
                       .mode = gameplayMode,
                       .objectiveValue = objectiveTracker.CurrentValue(),
                       .objectiveTarget = objectiveTracker.TargetValue(),
                       .cheated = cheated,
                       .answer = *this});
}

void GameplayService::DesperateAction(int bubbles, std::optional<ItemType> powerUp) {
  if (!setup.level || state != States::Playing) return;  // the level ended before the purchase
  onSuccessfulDesperateBuy.CallListeners(
      {.amount = bubbles,
       .onArrived = Listen<&QIV::Gameplay::Launcher::Refresh>(launcher.Get()),
       .powerUp = powerUp});
  launcher->ActivateLauncherState();
  ++desperateBuyCounter;
}

void GameplayService::DesperateBuyCanceled() { EndAtOnce(/*won=*/false); }

void GameplayService::EndAtOnce(bool won) {
  if (setup.level && state == States::Playing) onLevelEnded.CallListeners(won);
}

void GameplayService::Abandon() {
  if (state != States::Playing) return;
  state = States::Lost;
  StopCountingProgress();
  SelectedSpecialPower().Clear();  // returns the launcher to its normal behaviour
  launcher->DeactivateLauncherState();
}

// ---- the level is over

void GameplayService::LevelEnded(bool won) {
  Engine::Input::SetMultiTouch(true);
  game->Input()->Pause(this, {.ui = true, .gestures = true});
  StopCountingProgress();
  SelectedSpecialPower().Clear();  // returns the launcher to its normal behaviour
  launcher->DeactivateLauncherState();
  host->LevelEnded(Report(won));
  // What follows must not depend on the seed of the level.
  Engine::Random::Rules().Seed(Vexo::Seed::GetRandomSeed());
  state = won ? States::Won : States::Lost;
  StartRoutine(WaitForLevelEndcelebrationStart());
  game->UI()->CloseAllPopups();
}

LevelReport GameplayService::Report(bool won) const {
  const int remaining = hopper->FinalRemainingBubbles();
  const int counted = remaining + launcher->BubbleHolder().BubbleCount();
  return {.level = *setup.level,
          .mode = gameplayMode,
          .dailyChallengeLevelIndex = setup.dailyChallengeLevelIndex,
          .won = won,
          .score = score->CurrentScore() + counted * score->ScoreData().ScoreForRemaining(),
          .remainingBubbles = remaining,
          .seconds = Vexo::DateUtilities::GetCurrentTimestamp() - levelStartTime,
          .desperateBuys = desperateBuyCounter,
          .powerUpsUsed = powerUpsUsed,
          .preGameBoostersUsed = preGameBoostersUses};
}

/// Returns how many bubbles earn points after a win. Those on the launcher don't.
int GameplayService::BubblesForBonus() const {
  return hopper->FinalRemainingBubbles() - launcher->FilledSlots();
}

LevelResult GameplayService::Result() const {
  const int bonus = BubblesForBonus() * score->ScoreData().ScoreForRemaining();
  return {.level = *setup.level,
          .mode = gameplayMode,
          .won = state == States::Won,
          .finalScore = score->CurrentScore() + bonus};
}

Engine::Routine GameplayService::WaitForLevelEndcelebrationStart() {
  co_await Engine::NextFrame();
  co_await Engine::Until([this] { return !ui->IsLerpingTheObjective(); });
  if (state == States::Won) {
    GrantWonLevel();
  } else {
    onLevelEndAnimationStart.CallListeners(false);
    LevelEndCelebrationEnded(false);
  }
}

void GameplayService::CelebrationStarted() {
  Audio::PlaySound(Audio::AudioActionNames::PlayCelebrationSound);
  score->ShowBonus(BubblesForBonus(), launcher->GetTransform().Position());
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
    game->Input()->UnPauseUI();  // so that the player can tap the banner to close it
    auto& banner = game->UI()->GetUIContainer<UI::LevelObjectiveUI>();
    banner.OnClosed.RegisterOnce(Listen<&GameplayService::WinBannerClosed>(this));
    banner.Show(setup.level->GameMode(), *game, UI::LevelObjectiveUI::Form::LevelEnd,
                {.rack = &setup.level->RackData(), .hard = setup.hard});
  } else {
    game->Input()->UnPause(this);
    Audio::PlaySound(Audio::AudioActionNames::PlayGameLostSound);
    host->ShowResult(Result());
  }
  onLevelEndCelebrationEnded.CallListeners(won);
}

/// Starts the celebration, and grants the win now, so that a kill during the celebration loses nothing. Called
/// earlier if the game is paused or quit.
void GameplayService::GrantWonLevel() {
  if (state != States::Won || std::exchange(wonLevelIsGranted, true)) return;
  endLevelCelebration->Celebrate(hopper->RemainingBubbles(), setup.level->AvailableBubbleColors());
  onLevelEndAnimationStart.CallListeners(true);  // the rack drops its last bubbles, so the score is final
  host->GrantWin(Result());
}
void GameplayService::GamePaused(bool paused) {
  if (paused) GrantWonLevel();
}

// ---- the screen with the result

void GameplayService::WinBannerClosed(Vexo::UIContainer*) {
  if (state != States::Won) return;  // the player has left meanwhile
  Vexo::UIContainer* screen = host->ShowResult(Result());
  if (!screen) {
    game->Input()->UnPause(this);
    return ui->SetGameplayUIActive(true);
  }
  screen->OnClosed.RegisterOnce(Listen<&GameplayService::ResultClosed>(this));
  if (screen->CurrentState() == Vexo::UIContainer::State::Open)
    ResultOpened(screen);
  else
    screen->OnOpened.RegisterOnce(Listen<&GameplayService::ResultOpened>(this));
}

void GameplayService::ResultOpened(Vexo::UIContainer*) { game->Input()->UnPause(this); }
void GameplayService::ResultClosed(Vexo::UIContainer*) { ui->SetGameplayUIActive(true); }

}  // namespace QIV::Gameplay
