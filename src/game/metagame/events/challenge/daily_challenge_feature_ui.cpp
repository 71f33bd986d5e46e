#include "game/metagame/events/challenge/daily_challenge_feature_ui.h"

#include "game/backend/backend_service.h"
#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/shop/reward_ui_container.h"
#include "game/player/economy/reward_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/tutorial/toasters.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::DailyChallenge {

using Engine::Listen;
using Overview = DailyChallengeFeatureUIController;
ENGINE_REGISTER(DailyChallengeFeatureUIContainer, DailyChallengeFeatureUIController);

bool DailyChallengeFeatureUIContainer::Show(const std::optional<DailyChallengeVO>& challenge, float delay) {
  // A preview, which is a scene without the rest of the game, always shows the sample from CurrentChallenge.
  const bool showsGivenChallenge = challenge && !IsStandaloneScene();
  const auto shownChallenge = showsGivenChallenge ? challenge : CurrentChallenge();
  // Without a challenge, there is no theme. Then this popup is destroyed.
  const auto themeId = shownChallenge ? shownChallenge->Theme : DailyChallengeThemeId::None;
  if (!PrepareOrDestroy(themeId, &DailyChallengesThemeConfig::FeatureUI)) return false;
  dailyChallengeVO = *shownChallenge;
  if (delay > 0)
    CallLater(Listen<&DailyChallengeFeatureUIContainer::ShowPrepared>(this), delay);
  else
    ShowPrepared();
  return true;
}

void DailyChallengeFeatureUIContainer::Started() {
  if (IsStandaloneScene() && !Active()) Show(std::nullopt);
}

void Overview::Describe(Engine::Description<Overview>& d) {
  using O = Overview;
  d.Base<ThemedContent>()
      .Fields<&O::headlineText, &O::descriptionText, &O::rewardsText, &O::buttonText, &O::timerText,
              &O::countdown, &O::chestController, &O::rewardsController, &O::buttons, &O::progressWaypoints>()
      .Operations<&O::OnCloseButtonClicked, &O::OnContinueButtonClicked, &O::OnChestClicked>();
}

Overview::Snapshot& Overview::LastShown() { return Engine::State::Get<Snapshot>(); }

Overview::State Overview::DetermineState(const Snapshot& seen, const Snapshot& current) {
  if (!current.challenge || !current.player || seen.challenge->Id != current.challenge->Id)
    return State::IsOver;
  if (current.player->Failed) return State::Failed;
  if (seen.player->ThemeIndex < current.player->ThemeIndex) return State::Finished;   // a theme is won
  if (!seen.player->Completed && current.player->Completed) return State::Completed;  // the last theme is won
  if (seen.player->LevelIndex < current.player->LevelIndex) return State::StepFinished;  // a level is won
  return State::Default;
}

// ---- opening and closing

void Overview::Initialize() {
  const IGameService* game = ServiceLocator::GetGameService();
  isGamePlayActive = game && !game->IsMetagameActive();  // whether the player comes from a level
  const Snapshot current{CurrentChallenge(), CurrentProgress()};
  const Snapshot shownFirst = ChooseWhatToShowFirst(current);
  LastShown() = shownFirst;
  challenge = *shownFirst.challenge;
  state = DetermineState(/*seen=*/shownFirst, current);  // says which changes are then animated
  SetTexts();
  Setup(*shownFirst.player);
}

/// After a level, the overview starts with what the player saw last, and then animates what has changed
/// since. Otherwise, it shows the current progress at once.
Overview::Snapshot Overview::ChooseWhatToShowFirst(const Snapshot& current) const {
  const Snapshot& lastShown = LastShown();
  const bool hasLastShown = lastShown.challenge && lastShown.player;
  const bool isAfterLevel = isGamePlayActive;
  if (isAfterLevel && hasLastShown) return lastShown;
  // The challenge may have ended since the popup was asked to open. But the popup has a copy of it.
  return {.challenge = current.challenge.value_or(Container<DailyChallengeFeatureUIContainer>().Challenge()),
          .player = current.player.value_or(DailyChallengePlayerVO())};
}

void Overview::SetTexts() {
  headlineText->SetKey(ThemeTermKey("feature_header"));
  descriptionText->SetKey(ThemeTermKey("feature_timer_text"));
  rewardsText->SetKey(ThemeTermKey("feature_reward_header"));
  buttonText->SetKey(ThemeTermKey("feature_button"));
}

/// Shows this progress. If more has happened since the player last saw the overview, as `state` says, the
/// chest, the rewards and the waypoints animate that.
void Overview::Setup(const DailyChallengePlayerVO& progress) {
  const bool hasNothingToAnimate = state == State::Default;
  SetButtonsInteractable(hasNothingToAnimate);
  chestController->OnAnimationComplete.RegisterOnce(Listen<&Overview::ContinueAfterChestAnimation>(this));
  // Called when the rewards' animation for a lost challenge has ended.
  rewardsController->OnFailedAnimationCompleted.RegisterListener(
      Listen<&Overview::ShowFarewellAfterChestAndRewards>(this));
  chestController->Setup(challenge, progress, state);
  rewardsController->Setup(challenge.Rewards, state);
  for (const auto& waypoint : progressWaypoints) {
    waypoint->Object().SetActive(waypoint->WaypointOrderIndex() < std::ssize(challenge.Levels));
    waypoint->Setup(progress, state);
  }
  ShowTimeLeft();
}

/// Shows the countdown only while the player can still win the theme.
void Overview::ShowTimeLeft() {
  timerText->Set("-");
  countdown->SetActive(IsThemePlayable());
  const bool isPreview = IsStandaloneScene();  // has a sample, which never ends
  if (IsThemePlayable() && !isPreview) StartRoutine(RunTimer());
}

void Overview::SetButtonsInteractable(bool interactable) {
  for (const auto& button : buttons) button->SetInteractable(interactable);
}

/// Counts down until the shown challenge is over, or the service has changed to another challenge.
Engine::Routine Overview::RunTimer() {
  const DailyChallengeService& service = DailyChallengeService::Instance();
  const auto& current = service.DailyChallenge();  // empty when no challenge runs
  while (current && current->Id == challenge.Id && service.TimeLeft() >= 0) {
    timerText->Set(service.TimeLeftFormated());
    co_await Engine::Seconds(1);
  }
  timerText->Set("-");
  // Waits while a level is loading or a purchase is pending.
  do co_await Engine::NextFrame();
  while (Vexo::LoadingScreen::IsLoadingScreenOrSpinnerActive());
  RunIfOpen(&Overview::AnnounceEndOfChallenge);
}

void Overview::Close(bool startMetagame) {
  chestController->OnAnimationComplete.DeregisterListener(
      Listen<&Overview::ContinueAfterChestAnimation>(this));
  CloseWithPopupsAbove(parentUiContainer.Get());
  if (isGamePlayActive && startMetagame) ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/false);
}

/// Remembers the current progress for the next opening, which animates what has changed since then. Forgets
/// it if the shown theme is over.
void Overview::OnClosed() {
  StopRoutines();
  Snapshot& lastShown = LastShown();
  if (!IsThemePlayable()) {
    lastShown = {};
    state = State::Default;
    return;
  }
  if (auto current = CurrentChallenge()) lastShown.challenge = std::move(current);
  if (auto current = CurrentProgress()) lastShown.player = std::move(current);
}

// ---- buttons

bool Overview::OnBackButtonPressed() {
  if (!buttons.empty() && buttons.front()->Interactable()) OnCloseButtonClicked();
  return false;
}

void Overview::OnCloseButtonClicked() {
  if (AcceptClick()) Close(/*startMetagame=*/true);
}

void Overview::OnContinueButtonClicked() {
  using Metagame::MetagameService;
  if (!AcceptClick() || IsStandaloneScene()) return;  // a preview has no levels
  // While the overview was open, another device may have ended the challenge or reached its next theme.
  if (!IsThemePlayable() || !LevelPlay::Current().GetCurrentLevelData(Gameplay::GameplayMode::DailyChallenge))
    return Close(/*startMetagame=*/true);
  ServiceLocator::GetMetagameService()->StartLevel(MetagameService::PreGameUIState::DailyChallengeStandard);
}

void Overview::OnChestClicked() {
  if (IsStandaloneScene()) return;
  DataCortexTrackingService::Instance().SendDailyChallengePopupTracking("feature_screen", "tap_on_chest");
}

// ---- what follows the chest's animation

/// The chest has shown what has happened since the player last saw the overview. `state` says what that is.
void Overview::ContinueAfterChestAnimation() {
  switch (state) {
    case State::Default:  // nothing
      return;
    case State::StepFinished:  // a level is won, but the theme has more levels
      return SetButtonsInteractable(true);
    case State::Finished:   // a theme is won, and the challenge has more themes
    case State::Completed:  // the last theme is won
      return ClaimReward();
    case State::Failed:  // a level is lost, and so is the challenge
      return ShowFarewellAfterChestAndRewards();
    case State::IsOver:  // the challenge's time is up
      return AnnounceEndOfChallenge();
  }
}

/// When a challenge is lost, both the chest and the rewards play an animation. Called at the end of each.
/// After both, a character comments on the loss.
void Overview::ShowFarewellAfterChestAndRewards() {
  --lossAnimationsLeft;
  if (lossAnimationsLeft == 0) ShowFarewell("challenge_failed_dialogue");
}

void Overview::AnnounceEndOfChallenge() {
  Close(/*startMetagame=*/false);
  DailyChallengeService::Instance().ShowEndOfChallengeUI([fromLevel = isGamePlayActive] {
    if (fromLevel) ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/false);
  });
}

/// Claims the theme's reward from the backend. Without a connection, the player gets the reward later.
void Overview::ClaimReward() {
  Backend::BackendService& backend = *ServiceLocator::GetBackendService();
  if (!backend.IsOnlineAndLoggedIn()) {
    backend.ReLoginToPlayFab(/*showSpinner=*/false);
    return ExplainPendingReward();
  }
  const Engine::Ref<Overview> overview(this);
  const auto spinner = Vexo::LoadingScreen::HoldSpinner();  // visible until both callbacks are destroyed
  const auto onClaimed = [overview, spinner](const auto* /*reward*/) {
    if (overview) overview->RunIfOpen(&Overview::ShowClaimedReward);
  };
  const auto onFailed = [overview, spinner](const auto* /*reward*/) {
    if (overview) overview->RunIfOpen(&Overview::ExplainPendingReward);
  };
  RewardService::Instance().ClaimReward(challenge.RewardId(), onClaimed, onFailed);
}

void Overview::ShowClaimedReward() {
  auto& popup = ServiceLocator::GetUIService()->GetUIContainer<RewardUIContainer>();
  if (popup.ShowDailyChallenge(challenge.Theme, challenge.Rewards, /*onContinue=*/{}))
    RunWhenClosed(popup, &Overview::ContinueAfterReward);
  else
    ContinueAfterReward();
}

/// The reward stays pending, and the island hands it out later.
void Overview::ExplainPendingReward() {
  using Loc::ScriptLocalization::Get;
  auto& dialog = ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>();
  dialog.Show(Get("DailyChallengesGeneric/offline_reward_headline"),
              Get("DailyChallengesGeneric/offline_reward_body"), /*confirm=*/{}, /*cancel=*/{},
              /*confirmOnly=*/true);
  RunWhenClosed(dialog, &Overview::ContinueAfterReward);  // also when the back key closes it
}

void Overview::ContinueAfterReward() {
  if (state == State::Completed)
    ShowFarewell("challenge_completed_dialogue");
  else
    Close(/*startMetagame=*/true);
}

/// Lets a character comment on the lost or completed challenge.
void Overview::ShowFarewell(std::string_view termName) {
  const bool isTutorial = DailyChallengeService::Instance().IsTutorialChallenge();
  const std::string term =
      isTutorial ? "DailyChallengesGeneric/" + std::string(termName) : ThemeTermKey(termName);
  auto& toaster = ServiceLocator::GetUIService()->GetUIContainer<Vexo::FTUE::ImageToaster>();
  using Speaker = FTUE::TalkingHeadCharacter;  // the hero always smiles, which doesn't suit bad news
  toaster.Show(state == State::Failed ? Speaker::SecondCharacter : Speaker::HeroCharacter,
               Loc::ScriptLocalization::Get(term),
               {.yPosition = 100, .showTapToContinue = true, .useCloseButton = true});
  // Register this after Show: if the toaster is still closing, Show calls the listeners of OnClosed.
  RunWhenClosed(toaster, &Overview::AnnounceEndOfChallenge);
}

void Overview::RunWhenClosed(Vexo::UIContainer& popup, Step step) {
  stepAfterPopup = step;
  popup.OnClosed.RegisterOnce(Listen<&Overview::PopupAboveClosed>(this));
}

void Overview::PopupAboveClosed(Vexo::UIContainer*) { RunIfOpen(stepAfterPopup); }

void Overview::RunIfOpen(Step step) {
  if (parentUiContainer->InitializedOrOpen()) (this->*step)();
}

}  // namespace QIV::DailyChallenge
