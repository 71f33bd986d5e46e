#include "game/metagame/screens/post_game_banner_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/i_island_events.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/player/user_service/user_service.h"
#include "game/services/rate_us_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/ui/widgets/grouped_digits.h"

namespace QIV::Metagame::UI {

using Backend::UserService;
using FTUE::FTUEStep;
using FTUE::TutorialSteps;

ENGINE_REGISTER(PostGameBannerUI);

namespace {

constexpr float secondsBeforeFlight = 0.5f, secondsBeforeRewardIsCleared = 2;
/// In this step, the tutorial's speaker congratulates the player on the first won level.
constexpr FTUEStep congratulationStep = FTUEStep::FinishedLevel1Step3ShowingFirstPostgameBanner;

bool StepHasStarted(FTUEStep step) {
  return TutorialSteps::IsInProgress(step) || TutorialSteps::IsComplete(step);
}

/// False only after the very first won level, until the tutorial lets the first banner appear.
bool MayShowBannerNow() { return StepHasStarted(FTUEStep::WaitingForPostGameBannerToDisappear); }

/// Whether a banner that closes now has shown a reward. The first reward is only shown after the speaker's
/// congratulation. Until then, the only banner is the empty one of FireEventsForTutorial.
bool HasShownReward() {
  return UserService::Instance().CurrentLevel >= 1 && TutorialSteps::IsComplete(congratulationStep);
}

int CoinsToShow(const Gameplay::PostGameReward& won) {
  int coins = 0;
  if (won.rewards)
    for (const Reward& reward : *won.rewards)
      if (reward.itemType == ItemType::Coins) coins = reward.amount;  // a level has one reward of coins
  return coins + std::max(won.bonusCoins, 0);
}

}  // namespace

void PostGameBannerUI::Describe(Engine::Description<PostGameBannerUI>& d) {
  using B = PostGameBannerUI;
  d.Base<UIContainer>()
      .Fields<&B::coinAmount, &B::coinParticleTransform, &B::collectionEventContainer,
              &B::collectionEventCurrencyAmount, &B::collectionEventCurrencyLabel,
              &B::collectionEventCurrencyImage, &B::collectionEventCurrencyParticleTransform>();
}

// ---- Opening

void PostGameBannerUI::Show(IGameService& game) {
  gameService = &game;
  if (MayShowBannerNow()) {
    SetUpAndShow();
    UIContainer::Opened();  // doesn't wait for the opening animation
    return;
  }
  // After the very first win, the tutorial's speaker congratulates the player before the banner appears.
  const bool isBannerPlanned = StepHasStarted(congratulationStep);  // by an earlier call
  if (isBannerPlanned) return;
  FireEventsForTutorial();
  ShowAfterCongratulation();
}

/// The tutorial waits until a banner has opened and closed. So this opens an empty one, and closes it before
/// the player sees it.
void PostGameBannerUI::FireEventsForTutorial() {
  UIContainer::Show();
  Opened();
  InstantClose();
}

void PostGameBannerUI::ShowAfterCongratulation() {
  auto& routines = *ServiceLocator::GetRoutineService();
  routines.StopRoutine(delayedShow);
  delayedShow = routines.StartRoutine(AwaitCongratulation());
}

Engine::Routine PostGameBannerUI::AwaitCongratulation() {
  co_await Engine::Until([] { return TutorialSteps::IsComplete(congratulationStep); });
  // Waits until all popups are closed. The banner would cover them, and a covered popup can't close.
  // If the player leaves the island meanwhile, the wait ends, and the banner doesn't appear.
  const auto mayStopWaiting = [this] {
    return !gameService->IsMetagameActive() ||
           (gameService->UI()->PopupCount() == 0 && !gameService->UI()->IsInLetterboxMode());
  };
  co_await Engine::Until(mayStopWaiting);
  if (gameService->IsMetagameActive() && LevelPlay::CurrentPostGameReward().HasPostGameReward())
    SetUpAndShow();
}

void PostGameBannerUI::SetUpAndShow() {
  FinishClosingNow();
  // If the last banner has only just closed, its ClearReward would delete the new reward.
  CancelDelayedCalls(Engine::Listen<&PostGameBannerUI::ClearReward>(this));
  totalCoinsToGrant = CoinsToShow(LevelPlay::CurrentPostGameReward());
  coinAmount->Set(QIV::UI::Grouped(totalCoinsToGrant));
  ShowEventItems();
  gameService->Input()->OnTapInputReleased().RegisterListener(
      Engine::Listen<&PostGameBannerUI::TapInputReleased>(this));
  UIContainer::Show();
}

/// During a collection event, also shows the items that the player has won for it.
void PostGameBannerUI::ShowEventItems() {
  const auto items = IIslandEvents::Current().ItemsWonInLastLevel();
  totalCollectionEventCurrencyToGrant = items ? items->amount : 0;
  collectionEventCurrencyAmount->Set(QIV::UI::Grouped(totalCollectionEventCurrencyToGrant));
  collectionEventContainer->SetActive(items.has_value());
  if (!items) return;
  collectionEventCurrencyImage->SetSprite(items->icon);
  collectionEventCurrencyLabel->SetKey(items->localizationPrefix + "/CEPostGame");
}

void PostGameBannerUI::Enabled() {
  animationDelay = secondsBeforeFlight;
  animationIsDone = dooberingStarted = false;
  UIContainer::Enabled();
}

void PostGameBannerUI::Opened() {
  UIContainer::Opened();
  FTUE::FireLevelEvent(FTUE::LevelEvent::LevelWonPostGameBanner, UserService::Instance().LastFinishedLevel);
}

// ---- While it is open

// Lets the coins fly to their counter ("doobering") after a short delay. Some time after that, closes the
// banner.
void PostGameBannerUI::Update() {
  if (Vexo::LoadingScreen::IsActive() || !InitializedOrOpen()) return;
  if (animationIsDone) {
    if (autoCloseAfterSeconds.Ended() && CurrentState() == State::Open && IsOnTop()) Close();
    return;
  }
  animationDelay -= Engine::Frame::Delta();
  if (animationDelay > 0) return;
  if (!dooberingStarted) StartCoinFlight();  // also starts animationDuration
  animationIsDone = animationDuration.Ended();
  if (animationIsDone) autoCloseAfterSeconds.Start();
}

/// Lets the won coins and event items fly from the banner to their counters. The code calls this flight
/// "doobering".
void PostGameBannerUI::StartCoinFlight() {
  constexpr ItemType eventItem = ItemType::CI;  // short for "collection item"
  dooberingStarted = true;
  animationDuration.Start();
  Audio::PlaySound(Audio::AudioActionNames::PlayDooberingCoinsSound);
  MetagameUI& screen = *gameService->Metagame()->UI();
  screen.SpawnItemParticles(ItemType::Coins, coinParticleTransform->GetTransform().Position(),
                            totalCoinsToGrant);
  if (collectionEventContainer->ActiveSelf())
    screen.SpawnItemParticles(eventItem, collectionEventCurrencyParticleTransform->GetTransform().Position(),
                              totalCollectionEventCurrencyToGrant);
}

// ---- Closing

bool PostGameBannerUI::IsOnTop() { return gameService->UI()->GetTopUIContainer() == this; }

void PostGameBannerUI::TapInputReleased(const Vexo::Input::IInputInformation&) {
  if (!IsOnTop()) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  Close();
}

void PostGameBannerUI::Close() {
  CallLater(Engine::Listen<&PostGameBannerUI::ClearReward>(this), secondsBeforeRewardIsCleared);
  UIContainer::Close();
}

// Also updates the coin counter: while there was a reward, purchases didn't change it.
void PostGameBannerUI::ClearReward() {
  LevelPlay::CurrentPostGameReward().Clear();
  gameService->Metagame()->UI()->UpdateCoinCounter();
}

void PostGameBannerUI::Closed() {
  UIContainer::Closed();
  gameService->Input()->OnTapInputReleased().DeregisterListener(
      Engine::Listen<&PostGameBannerUI::TapInputReleased>(this));
  TutorialSteps::SetAsCompletedIfInProgress(FTUEStep::WaitingForPostGameBannerToDisappear);
  if (gameService->LevelFinishedEventNeedsFiring()) FireLevelFinishedEvent();
  RateUsService::Instance().ShowRateUsPopup();
  gameService->Metagame()->OnMetagameReadyForInteraction().CallListeners();  // open a popup if one is due
}

/// Tells the tutorial that the player is back on the island after a won level.
void PostGameBannerUI::FireLevelFinishedEvent() {
  gameService->SetLevelFinishedEventNeedsFiring(false);
  FTUE::FireLevelEvent(FTUE::LevelEvent::LevelWonBackInMetagame, UserService::Instance().LastFinishedLevel);
  // While the speaker congratulates the player, only the empty banner of FireEventsForTutorial can have
  // closed. The one with the reward still follows.
  if (TutorialSteps::IsInProgress(congratulationStep)) ShowAfterCongratulation();
}

void PostGameBannerUI::Disabled() {
  UIContainer::Disabled();
  if (CurrentState() != State::Closed) return;  // the game is quitting while the banner is open
  if (dooberingStarted) return;                 // the flying coins update the counter when they arrive
  if (HasShownReward()) gameService->Metagame()->UI()->UpdateCoinCounter();
}

}  // namespace QIV::Metagame::UI
