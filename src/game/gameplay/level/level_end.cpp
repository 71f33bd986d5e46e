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

void GameplayService::CheckLevelAfterTurn(int) { CheckLevelEndConditions(/*afterSacrifice=*/false); }

/// Called after each turn, and after the player has sacrificed a bubble to the charge bar. Decides whether
/// the level is won, goes on, or is out of bubbles.
void GameplayService::CheckLevelEndConditions(bool afterSacrifice) {
  if (currentTurn.Value() <= 0 || state != States::Playing) return;  // ClearLevel sets the turn to 0
  // A launcher that isn't initialized looks empty, but it is still going to get its bubbles.
  const bool hasBubbles = !launcher->Initialized() || !launcher->IsEmpty();
  if (objectiveTracker.ObjectiveComplete())
    onLevelEnded.CallListeners(/*won=*/true);
  else if (hasBubbles)
    onLevelEndConditionFailed.CallListeners();  // the level hasn't ended, so play goes on
  else
    LastBubbleIsGone(afterSacrifice);
}

/// Called when the player has no bubbles left. A full charge bar gives a special bubble. Otherwise, the
/// player is offered more bubbles. `afterSacrifice` is only passed on to the listeners.
void GameplayService::LastBubbleIsGone(bool afterSacrifice) {
  Charger& charger = *ui->Charger();
  if (charger.Charged())
    LoadSpecialBubble();
  else if (charger.WillBeChargedThisTurn())  // this may still fill the bar
    charger.OnGotAllChargeOfThisRound.RegisterOnce(Listen<&GameplayService::CheckAfterCharging>(this));
  else
    onHopperIsEmpty.CallListeners(afterSacrifice);  // OfferBubblesSoon listens
}

/// Called when the last charge link has arrived, which may have filled the bar.
void GameplayService::CheckAfterCharging() {
  if (ui->Charger()->Charged())
    LoadSpecialBubble();
  else
    DelayDesperateBuy();
}

/// The special power listens, and loads the bubble that the player gets for a full charge bar.
void GameplayService::LoadSpecialBubble() { onSpecialBubbleIsRequired.CallListeners(ui->Charger()); }

void GameplayService::ShakeAfterMatch(const ResolvedTurn& turn) {
  shaker->ExecuteShake(cameraShakeSettings->ShakeForMatch(static_cast<int>(turn.matched.size())));
}
void GameplayService::ShakeAfterDestruction(BubbleType destroyed) {
  shaker->ExecuteShake(cameraShakeSettings->ShakeForDestroyed(destroyed));
}

// ---- no bubbles are left

void GameplayService::OfferBubblesSoon(bool) { DelayDesperateBuy(); }

/// A desperate buy is the offer to go on with more bubbles. It comes when nothing moves any more.
void GameplayService::DelayDesperateBuy() {
  if (desperateBuyIsPending) return;
  desperateBuyIsPending = true;
  StartRoutine(WaitForEverythingToFinishBeforeOpenTheDesperateBuy());
}

Engine::Routine GameplayService::WaitForEverythingToFinishBeforeOpenTheDesperateBuy() {
  co_await Engine::Until(
      [this] { return rack->IsReadyForNextMove() && !RackIsMoving() && !ui->IsLerpingTheObjective(); });
  CallLater(Listen<&GameplayService::DesperateBuy>(this), setup.delayDesperateBuy);
}

/// Offers more bubbles, unless the level has gone on meanwhile.
void GameplayService::DesperateBuy() {
  desperateBuyIsPending = false;
  if (state != States::Playing) return;
  // During the delay, the player may have shot a special bubble, or a boost may have added bubbles.
  if (!rack->IsReadyForNextMove()) return DelayDesperateBuy();
  const bool hasBubblesAgain = !launcher->IsEmpty();
  if (hasBubblesAgain) {
    if (!launcher->ActiveBubble()) launcher->Refresh();  // loads one
  } else if (ui->Charger()->Charged()) {
    LoadSpecialBubble();  // bubbles that were still falling have filled the charge bar
  } else {
    OfferContinue(/*openedByCheat=*/false);
  }
}

/// Lets the host offer more bubbles. The launcher stays disabled until the player has answered.
void GameplayService::OfferContinue(bool openedByCheat) {
  if (!setup.level || state != States::Playing) return;
  launcher->DeactivateLauncherState();
  host->OfferContinue({.level = *setup.level,
                       .mode = gameplayMode,
                       .objectiveValue = objectiveTracker.CurrentValue(),
                       .objectiveTarget = objectiveTracker.TargetValue(),
                       .cheated = openedByCheat,
                       .waitingLevel = *this});
}

/// Called when the player has bought bubbles or a power-up to go on with the level.
void GameplayService::DesperateAction(int bubbles, std::optional<ItemType> powerUp) {
  if (!setup.level || state != States::Playing) return;  // the level ended before the purchase
  onSuccessfulDesperateBuy.CallListeners(
      {.amount = bubbles,
       .onArrived = Listen<&QIV::Gameplay::Launcher::Refresh>(launcher.Get()),
       .powerUp = powerUp});
  launcher->ActivateLauncherState();  // OfferContinue has deactivated it
  ++desperateBuyCounter;
}

void GameplayService::DesperateBuyCanceled() { EndLevelNow(/*won=*/false); }

void GameplayService::EndLevelNow(bool won) {
  if (setup.level && state == States::Playing) onLevelEnded.CallListeners(won);
}

/// Ends the level as lost, but without a report or a result.
void GameplayService::Abandon() {
  if (state != States::Playing) return;
  state = States::Lost;
  StopCountingProgress();
  SelectedSpecialPower().Clear();  // returns the launcher to its normal behaviour
  launcher->DeactivateLauncherState();
}

// ---- the level is over

/// Called when the level is won or lost. Reports this, and waits for the last effects.
void GameplayService::LevelEnded(bool won) {
  Engine::Input::SetMultiTouch(true);  // was off during the level
  game->Input()->Pause(this, {.ui = true, .gestures = true});
  StopCountingProgress();
  SelectedSpecialPower().Clear();  // returns the launcher to its normal behaviour
  launcher->DeactivateLauncherState();
  host->LevelEnded(MakeReport(won));
  // What follows must not depend on the seed of the level.
  Engine::Random::Gameplay().Seed(Vexo::Seed::GetRandomSeed());
  state = won ? States::Won : States::Lost;
  StartRoutine(WaitForLevelEndcelebrationStart());
  game->UI()->CloseAllPopups();
}

LevelReport GameplayService::MakeReport(bool won) const {
  const int remaining = hopper->FinalRemainingBubbles();
  // By design, the report's score counts the bubbles in the launcher twice: `remaining` includes them, too.
  const int bubblesWithPoints = remaining + launcher->BubbleHolder().BubbleCount();
  return {.level = *setup.level,
          .mode = gameplayMode,
          .dailyChallengeLevelIndex = setup.dailyChallengeLevelIndex,
          .won = won,
          .score = score->CurrentScore() + bubblesWithPoints * score->ScoreData().ScoreForRemaining(),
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

LevelResult GameplayService::MakeResult() const {
  const int bonus = BubblesForBonus() * score->ScoreData().ScoreForRemaining();
  return {.level = *setup.level,
          .mode = gameplayMode,
          .won = state == States::Won,
          .finalScore = score->CurrentScore() + bonus};
}

/// Waits until the last animal or boss has reached the counter. Then celebrates a win, or shows the result of
/// a loss.
Engine::Routine GameplayService::WaitForLevelEndcelebrationStart() {
  co_await Engine::NextFrame();
  co_await Engine::Until([this] { return !ui->IsLerpingTheObjective(); });
  if (state == States::Won)
    CelebrateAndGrantWin();
  else
    EndLostLevel();
}

void GameplayService::ShowBonusOfCelebration() {
  Audio::PlaySound(Audio::AudioActionNames::PlayCelebrationSound);
  score->ShowBonus(BubblesForBonus(), launcher->GetTransform().Position());
}

/// Called when the remaining bubbles have flown out of the launcher.
void GameplayService::HideUIOnCelebrations() {
  launcher->EnableLauncher(false);
  launcher->Clear();
  ui->SetGameplayUIActive(false);
  rack->HideAllTopSparkles();
}

/// Shows the objective banner once more after a win, or the result immediately after a loss.
void GameplayService::LevelEndCelebrationEnded(bool won) {
  if (state != States::Won && state != States::Lost) return;
  if (won) {
    game->Input()->UnPauseUI();  // so that the player can tap the banner to close it
    auto& banner = game->UI()->GetUIContainer<UI::LevelObjectiveUI>();
    banner.OnClosed.RegisterOnce(Listen<&GameplayService::ShowResultAfterBanner>(this));
    banner.Show(setup.level->GameMode(), *game, UI::LevelObjectiveUI::Form::LevelEnd,
                {.rack = &setup.level->RackData(), .hard = setup.hard});
  } else {
    game->Input()->UnPause(this);
    Audio::PlaySound(Audio::AudioActionNames::PlayGameLostSound);
    host->ShowResult(MakeResult());
  }
  onLevelEndCelebrationEnded.CallListeners(won);
}

/// Lets the celebration begin when the last bubbles have dropped. Grants the win before that, so that a kill
/// during the celebration loses nothing. Called earlier if the game is paused or quit.
void GameplayService::CelebrateAndGrantWin() {
  if (state != States::Won || rewardsAreGranted) return;
  rewardsAreGranted = true;
  PrepareCelebration();
  DropBubblesOfWonLevel();  // before GrantWin, because they earn the last points
  host->GrantWin(MakeResult());
}

/// Despite its name, Celebrate only prepares the celebration. It begins when the last bubble has fallen.
void GameplayService::PrepareCelebration() {
  endLevelCelebration->Celebrate(hopper->RemainingBubbles(), setup.level->AvailableBubbleColors());
}

/// The rack listens, and lets its last bubbles fall. Each of them earns its points when it begins to fall, so
/// the score is final after this call.
void GameplayService::DropBubblesOfWonLevel() { onLevelEndAnimationStart.CallListeners(/*won=*/true); }

void GameplayService::GrantWinOnPause(bool paused) {
  if (paused) CelebrateAndGrantWin();
}

/// There is no celebration after a lost level, so its result is shown immediately.
void GameplayService::EndLostLevel() {
  onLevelEndAnimationStart.CallListeners(/*won=*/false);
  LevelEndCelebrationEnded(/*won=*/false);
}

// ---- the screen with the result

/// Keeps the input paused until the screen with the result is open.
void GameplayService::ShowResultAfterBanner(Vexo::UIContainer*) {
  if (state != States::Won) return;  // the player has left meanwhile
  Vexo::UIContainer* resultScreen = host->ShowResult(MakeResult());
  if (!resultScreen) {  // this host shows no result
    game->Input()->UnPause(this);
    return ui->SetGameplayUIActive(true);
  }
  resultScreen->OnClosed.RegisterOnce(Listen<&GameplayService::ShowGameplayUI>(this));
  if (resultScreen->CurrentState() == Vexo::UIContainer::State::Open)
    UnPauseInput(resultScreen);
  else
    resultScreen->OnOpened.RegisterOnce(Listen<&GameplayService::UnPauseInput>(this));
}

void GameplayService::UnPauseInput(Vexo::UIContainer*) { game->Input()->UnPause(this); }
void GameplayService::ShowGameplayUI(Vexo::UIContainer*) { ui->SetGameplayUIActive(true); }

}  // namespace QIV::Gameplay
