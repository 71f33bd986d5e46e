#include "game/metagame/level_flow/pre_game_ui.h"

#include "engine/scene/frame.h"
#include "game/backend/backend_service.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/i_event_screens.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/level_flow/ui_helper.h"
#include "game/metagame/shop/ask_for_lives_ui.h"
#include "game/metagame/shop/diamond_shop_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/player/economy/lives_service.h"
#include "game/player/records/game_data.h"
#include "game/services/ads/ad_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/fabric_helper.h"
#include "game/tutorial/steps.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"
#include "game/util/time_helper.h"

namespace QIV::Gameplay::UI {

using Audio::AudioActionNames;
using Backend::UserService;
using Engine::Listen;
namespace Loca = Loc::ScriptLocalization;
ENGINE_REGISTER(PreGameUI);

namespace {
constexpr int lastLevelToStartImmediately = 4;  // counted from 0
constexpr float secondsBetweenRedraws = 0.5f;

/// An event's screen opens the pre-game screen with a state of its own, which decides the mode.
GameplayMode ModeFor(PreGameUI::PreGameUIState state, GameplayMode requestedMode) {
  switch (state) {
    case PreGameUI::PreGameUIState::CollectionEventStandard: return GameplayMode::CollectionEvent;
    case PreGameUI::PreGameUIState::DailyChallengeStandard: return GameplayMode::DailyChallenge;
    default: return requestedMode;
  }
}

/// Calls `play` if the player has a life. Otherwise, opens the out-of-lives dialog, and calls `play` only if
/// the player gets new lives there.
void PlayOrOfferLives(std::function<void()> play) {
  PurchaseFlow::CheckForLives([play = std::move(play)](OutOfLivesUserActionEnum action) {
    if (MayPlayAfter(action)) play();
  });
}

/// Returns the power-up that a player gets for watching an ad.
ItemType PowerUpForAd() {
  const auto* powerUpAd = ServiceLocator::GetAdService()->GetAdConfigEntry(
      [](const auto& candidate) { return ItemTypeStringExtension::IsPowerUp(candidate.rewardItemType); });
  return powerUpAd ? powerUpAd->rewardItemType : ItemType::Undefined;
}

/// A player who buys more shots in a level can also get a free power-up. Calls the event of such a purchase,
/// but without shots: PowerUpUI then arms the power-up.
void ArmFreePowerUp(GameplayService& session, ItemType powerUp) {
  session.OnSuccessfulDesperateBuy().CallListeners({.powerUp = powerUp});
}
}  // namespace

void PreGameUI::Describe(Engine::Description<PreGameUI>& d) {
  using P = PreGameUI;
  d.Base<UIContainer>()
      .Fields<&P::level, &P::levelObjective, &P::lifeAmount, &P::lifeDuration, &P::gemAmount,
              &P::noAdAvailableText, &P::goal, &P::headerBanner, &P::gameModeConfiguration,
              &P::pregameBoosterChooseButtons, &P::pregameBoostSettings, &P::lifeUnlimitedSymbol,
              &P::adButtonGroup, &P::adButton, &P::noAdButton, &P::adText, &P::standardHardLevelSceneObjects,
              &P::collectionEventUI, &P::dailyChallengeUIBehaviour, &P::dictionary>()
      .Operations<&P::StartLevel, &P::RestartLevel, &P::WatchAd, &P::OpenShop, &P::OpenLives,
                  &P::CloseClicked>();
}

const std::string& PreGameUI::GetCurrentGameModeDescription(bool forSwipe, GameplayMode mode) {
  namespace Text = Loca::Gameplay;
  switch (LevelPlay::Current().GetCurrentLevelData(mode)->GameMode()) {
    case GameMode::ClearTopRow:
      return forSwipe ? Text::GameModeClearTopRowForSwipe() : Text::GameModeClearTopRow();
    case GameMode::RescueAnimals:
      return forSwipe ? Text::GameModeRescueAnimalsForSwipe() : Text::GameModeRescueAnimals();
    case GameMode::BeatTheBoss:
      return forSwipe ? Text::GameModeBeatTheBossForSwipe() : Text::GameModeBeatTheBoss();
  }
  throw std::logic_error("this game mode has no description");
}

// ---- showing and closing

void PreGameUI::Show(IGameService& game, PreGameUIState state, GameplayMode mode) {
  if (isLevelLoading && Vexo::LoadingScreen::IsActive()) return;  // a second tap while the level loads
  InitializeOnce(game);
  isStartingGameplay = isLevelLoading = false;
  // Remembers to which screen the player returns after the level. A retry doesn't change this.
  if (state != PreGameUIState::Retry)
    game.SetStartedGameplayFromCollectionUI(state == PreGameUIState::CollectionEventStandard);
  gameplayMode = ModeFor(state, mode);
  LevelPlay::Current().PreGameBoost().ClearCurrentlyActivePreGameBoosts();
  const Engine::Asset<LevelData> levelData = LevelPlay::Current().GetCurrentLevelData(gameplayMode);
  if (levelData)
    ShowLevel(*levelData, state);
  else if (!game.IsMetagameActive())  // the event ended while the player was in one of its levels
    QIV::UI::UIHelper::LeaveFinishedLevel(game, /*levelWon=*/false);
}

/// Opens the screen for this level. The game's first levels start immediately.
void PreGameUI::ShowLevel(const LevelData& levelData, PreGameUIState state) {
  FinishClosingNow();  // the screen may still be closing
  shownAfterRetry = state == PreGameUIState::Retry;
  shownLevelId = levelData.LevelId();
  ShowPanelOf(state);
  headerBanner->Object().SetActive(false);  // not in use
  DrawLevel(levelData);
  gameService->Input()->Pause(this, {.gestures = true});
  Show();
  UserService& user = UserService::Instance();
  // The levels of events have no tutorials.
  const int levelForTutorials = gameplayMode == GameplayMode::Standard ? user.CurrentLevel : -1;
  FTUE::FireLevelEvent(FTUE::LevelEvent::PreGameScreenOpened, levelForTutorials);
  if (user.CurrentLevel <= lastLevelToStartImmediately) return StartGameplay(/*immediately=*/true);
  // PreGameScreenOpened may have begun a boost's tutorial, which makes the boost free. Its button must show
  // this.
  InitPreGameBoostHighlightButtons(/*keepHighlight=*/true);
  NoteNotificationOffer();
}

/// After a certain level, the game asks whether it may send notifications. In the next level, it notes in the
/// saved data that it has asked, but never reads that.
void PreGameUI::NoteNotificationOffer() {
  UserService& user = UserService::Instance();
  if (user.CurrentLevel == GameData::Instance().RegisterForNotificationsAfterLevel() + 1)
    user.NotificationStatusTracked = true;
}

/// Shows the level's number, goal, boosts and ad, in the look of its game mode.
void PreGameUI::DrawLevel(const LevelData& levelData) {
  DrawNumberAndGoal(levelData);
  InitPreGameBoostHighlightButtons(/*keepHighlight=*/false);
  adButtonGroup->SetActive(true);  // hidden if the last ad has failed
  UpdateButtonSetup();
  DrawLifeTimer();
  ShowLookOfMode(levelData.LevelId());
}

/// Writes the level's number on the ribbon, which looks different for hard levels. Shows the goal below it.
void PreGameUI::DrawNumberAndGoal(const LevelData& levelData) {
  const UserService& user = UserService::Instance();
  Engine::Text& numberLabel = *level;
  textBuilder.OverwriteWithFormat(Loca::PreGame::Level(), user.CurrentLevel + 1).Draw(numberLabel);
  const bool isHardLevel = user.IsHardLevel(levelData.LevelId());
  standardHardLevelSceneObjects.ToggleVisualsByLevelDifficulty(isHardLevel, gameplayMode);
  Engine::Image& goalPicture = *goal;
  goalPicture.SetSprite(gameModeConfiguration->PictureOf(levelData.GameMode(), &levelData.RackData()));
  if (levelObjective) levelObjective->Set(GetCurrentGameModeDescription(/*forSwipe=*/false, gameplayMode));
}

/// In an event, the screen has the look of the event's theme.
void PreGameUI::ShowLookOfMode(int levelId) {
  collectionEventUI->Hide();
  dailyChallengeUIBehaviour->Show(gameplayMode);  // outside of daily challenges, shows the standard look
  const bool isCollectionEvent = gameplayMode == GameplayMode::CollectionEvent &&
                                 gameService->StartedGameplayFromCollectionUI() &&
                                 CollectionEventService::Instance().IsAllowedToPlay();
  if (isCollectionEvent) collectionEventUI->Show(levelId, gameplayMode, goal->Sprite());
}

void PreGameUI::InitializeOnce(IGameService& game) {
  if (gameService) return;
  gameService = &game;
  // Draws both numbers now and after each change.
  UserService::Instance().Gems.Subscribe(this, Listen<&PreGameUI::DrawGems>(this));
  LivesService::Instance().Lives.Subscribe(this, Listen<&PreGameUI::DrawLives>(this));
  for (const auto& button : pregameBoosterChooseButtons)
    button->OnPurchaseWanted.RegisterListener(Listen<&PreGameUI::OfferBoost>(this));
}

void PreGameUI::ShowPanelOf(PreGameUIState state) {
  for (const auto& [stateOfPanel, panel] : dictionary) panel->SetActive(false);
  if (state == PreGameUIState::CollectionEventStandard) state = PreGameUIState::Standard;
  if (dictionary.ContainsKey(state)) dictionary[state]->SetActive(true);
}

void PreGameUI::DrawLifeTimer() {
  LivesService::Instance().DrawTimer(*lifeDuration, lifeUnlimitedSymbol.Get());
  lifeAmount->Object().SetActive(!LivesService::Instance().HasUnlimitedLives());
}

void PreGameUI::Update() {
  updateUICooldown -= Engine::Frame::Delta();
  if (updateUICooldown > 0) return;
  updateUICooldown = secondsBetweenRedraws;
  UpdateButtonSetup();
  DrawLifeTimer();
}

void PreGameUI::CloseClicked() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  Close();
}

/// After a lost level, that level is still open behind this screen. Closing the screen then also leaves the
/// level.
void PreGameUI::Close() {
  const bool leavesLostLevel = IsLostLevelOpen();
  shownAfterRetry = false;
  UIContainer::Close();
  if (!leavesLostLevel) return;
  DataCortexTrackingService::Instance().SendLevelFailEvent("cancel");
  QIV::UI::UIHelper::LeaveFinishedLevel(*gameService, /*levelWon=*/false);
}

void PreGameUI::Closed() {
  shownAfterRetry = false;
  gameService->Input()->UnPause(this);
  UIContainer::Closed();
}

// ---- the counters

void PreGameUI::OpenShop() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  const auto& challenge = DailyChallengeService::Instance();
  const bool inChallenge = gameplayMode == GameplayMode::DailyChallenge && challenge.IsAbleToPlay();
  DataCortexTrackingService::Instance().SendPreGameScreenDiamondShopTracking(
      std::to_string(shownLevelId),
      inChallenge ? std::optional(challenge.PlayerData()->LevelIndex) : std::nullopt);
  gameService->UI()->GetUIContainer<Metagame::UI::DiamondShopUI>().Show(*gameService);
}

void PreGameUI::OpenLives() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  gameService->UI()->GetUIContainer<AskForLivesUI>().Show(*gameService, /*onDone=*/{}, "heart_icon_screen",
                                                          /*autoAskForLives=*/false);
}

// ---- starting

/// Called by the play button. Starts the level if the player has a life, which a daily challenge doesn't
/// need. In a collection event, an introduction may come first.
void PreGameUI::StartLevel() {
  if (isStartingGameplay) return;
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  if (gameplayMode == GameplayMode::DailyChallenge) return StartWithBoosts();
  PlayOrOfferLives([this] {
    const auto start = [this] { StartWithBoosts(); };
    const bool showsIntroduction = gameService->StartedGameplayFromCollectionUI() &&
                                   IEventScreens::Get().ShowCollectionIntroduction(/*onPlay=*/start);
    if (!showsIntroduction) start();
  });
}

void PreGameUI::RestartLevel() {
  if (IsLostLevelOpen()) DataCortexTrackingService::Instance().SendLevelFailEvent("retry");
  StartLevel();
  gameService->Audio()->PlayMusic(AudioActionNames::PlayBubbleShooterBackgroundMusic);
}

/// Starts the level with the selected boosts. If an event's level can't be played any more, only closes the
/// screen.
void PreGameUI::StartWithBoosts() {
  if (isStartingGameplay || !InitializedOrOpen()) return;  // a second tap, or the screen has closed
  if (IsShownLevelOutdated()) return CloseOutdatedLevel();
  SelectPreGameBoosts();
  StartGameplay(/*immediately=*/false);
}

/// Whether the event has ended, or its next level has changed, while this screen was open.
bool PreGameUI::IsShownLevelOutdated() const {
  if (gameplayMode == GameplayMode::Standard) return false;
  const Engine::Asset<LevelData> next = LevelPlay::Current().GetCurrentLevelData(gameplayMode);
  return !next || next->LevelId() != shownLevelId;
}

/// Closes the screen without starting its level. If the player would then see no screen at all, returns to
/// the island.
void PreGameUI::CloseOutdatedLevel() {
  const bool leavesLostLevel = IsLostLevelOpen();  // Close then returns to the island
  const bool isOnlyScreen = !gameService->IsMetagameActive() && gameService->UI()->PopupCount() == 1;
  Close();
  if (isOnlyScreen && !leavesLostLevel) gameService->StartMetagame(/*levelWon=*/false);
}

/// Restarts the lost level, or loads a new one. With `immediately`, this screen disappears without its
/// closing animation.
void PreGameUI::StartGameplay(bool immediately) {
  isStartingGameplay = true;
  if (IsLostLevelOpen()) return RestartLostLevel(immediately);
  if (immediately) InstantClose();  // otherwise, the screen closes when the loading screen covers it
  LoadLevel();
}

/// Starts the level again that the player has lost. It is still open behind this screen, so needs no loading.
void PreGameUI::RestartLostLevel(bool immediately) {
  shownAfterRetry = false;  // otherwise, closing this screen would leave the level
  if (immediately)
    InstantClose();
  else
    Close();
  gameService->Gameplay()->RestartLevel();
  OnStartGameplay();
}

/// Starts the level behind the loading screen.
void PreGameUI::LoadLevel() {
  isLevelLoading = true;
  const auto whenLevelHasStarted = [this] { OnStartGameplay(); };
  const auto whenGameIsCovered = [this] { CloseCoveredScreensAndLevel(); };
  gameService->StartGameplay(whenLevelHasStarted, whenGameIsCovered, gameplayMode);
}

/// Called when the loading screen covers the game, before the new level starts. If the player comes from
/// another level, removes that level, too.
void PreGameUI::CloseCoveredScreensAndLevel() {
  ClosePopupsAbove(this);  // a notice may have opened in the meantime
  if (Open()) InstantClose();
  const bool comesFromLevel = !gameService->IsMetagameActive();
  if (comesFromLevel) gameService->Gameplay()->ResetVisualsAndClear(/*closeGameplayUI=*/true);
}

/// Called when the level has started.
void PreGameUI::OnStartGameplay() {
  isLevelLoading = false;
  LevelPlay::Current().PreGameBoost().TriggerSelectedPreGameBoosts();
  RepeatUnusedAdReward();
}

// ---- the ad after a lost level

/// After a lost level, shows the button that offers an ad, or the time until the next ad, or neither.
void PreGameUI::UpdateButtonSetup() {
  if (!InitializedOrOpen() && Open()) return;  // the screen is closing, so leave its buttons as they are
  const auto& ads = *ServiceLocator::GetAdService();
  // Also show the ad button when the game is offline. A tap on it then explains why there is no ad.
  const bool isOffline = !ServiceLocator::GetBackendService()->IsOnlineAndLoggedIn();
  const bool isAdOffered = isOffline || (IsLostLevelOpen() && ads.IsAllowedToWatchAd(AdId::LevelFailed));
  const int secondsToNextAd = ads.GetAdCooldown(AdId::LevelFailed);  // -1: the player needn't wait
  const bool mustWait = !isAdOffered && secondsToNextAd >= 0;
  adButton->SetActive(isAdOffered);
  adText->SetActive(isAdOffered);
  noAdButton->SetActive(mustWait);
  if (mustWait)
    textBuilder.Overwrite(std::string_view(Loca::Gameplay::RetryNextBoost()))
        .Append(TimeHelper::FormatDuration(secondsToNextAd))
        .Draw(*noAdAvailableText);
}

void PreGameUI::WatchAd() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  PlayOrOfferLives([this] { PlayAd(); });
}

/// After a lost level, the player can watch an ad, and then restarts the level with a free power-up.
void PreGameUI::PlayAd() {
  const bool isStillOpen = InitializedOrOpen();
  if (isStartingGameplay || !isStillOpen) return;
  auto& ads = *ServiceLocator::GetAdService();
  if (!ads.IsAdAvailable(AdId::LevelFailed)) return ExplainMissingAd();
  if (isAdPlaying) return;
  isAdPlaying = true;
  ads.OnAdFailed.RegisterListener(Listen<&PreGameUI::AdFailed>(this));
  ads.OnAdClosed.RegisterListener(Listen<&PreGameUI::AdClosed>(this));
  ads.PlayAd(AdId::LevelFailed);
}

/// If the game is offline, shows a notice that says so. Otherwise, hides the ad button, as no ad has loaded.
void PreGameUI::ExplainMissingAd() {
  const bool isOnline = PurchaseFlow::RequireLogin();  // if not, this shows the notice
  if (isOnline) adButtonGroup->SetActive(false);
}

void PreGameUI::StopListeningToAd() {
  isAdPlaying = false;
  auto& ads = *ServiceLocator::GetAdService();
  ads.OnAdFailed.DeregisterListener(Listen<&PreGameUI::AdFailed>(this));
  ads.OnAdClosed.DeregisterListener(Listen<&PreGameUI::AdClosed>(this));
}

void PreGameUI::AdFailed() {
  StopListeningToAd();
  DataCortexTrackingService::Instance().SendLevelFailEvent("ad_view", "granted_no");
  adButtonGroup->SetActive(false);
}

/// Called when the player has watched the ad. Starts the level, in which GrantAdReward gives the reward.
void PreGameUI::AdClosed(AdId placement) {
  if (placement != AdId::LevelFailed) return;
  StopListeningToAd();
  modeOfLostLevel = gameplayMode;  // for GrantAdReward
  gameService->Gameplay()->OnObjectiveUIClosed().RegisterListener(Listen<&PreGameUI::GrantAdReward>(this));
  StartLevel();
  gameService->Audio()->PlayMusic(AudioActionNames::PlayBubbleShooterBackgroundMusic);
}

/// Gives the player a free power-up for the ad. Called when the banner with a level's goal has closed, in
/// each level until the power-up is given.
void PreGameUI::GrantAdReward() {
  GameplayService& session = LevelPlay::Current().Session();
  if (!session.Level() || session.State() != IGameplayService::States::Playing) return;
  // Standard levels always give the reward. An event's level only does if the ad followed a lost level of the
  // same kind of event. Otherwise, this function stays registered, and tries again in the next level.
  const bool mayGiveReward = gameplayMode == GameplayMode::Standard || gameplayMode == modeOfLostLevel;
  if (!mayGiveReward) return;
  session.OnObjectiveUIClosed().DeregisterListener(Listen<&PreGameUI::GrantAdReward>(this));
  Vexo::Utilities::FabricHelper::LogAdEvent(AdId::LevelFailed);
  GivePowerUpOfAd();
  ServiceLocator::GetAdService()->AdRewarded(AdId::LevelFailed);
  DataCortexTrackingService::Instance().SendLevelFailEvent("ad_view", "granted_yes");
}

/// Gives the ad's free power-up. If the player then leaves before the first shot, the next standard level
/// calls this again: see RepeatUnusedAdReward.
void PreGameUI::GivePowerUpOfAd() {
  GameplayService& session = LevelPlay::Current().Session();
  if (!session.Level() || session.State() != IGameplayService::States::Playing) return;
  session.OnObjectiveUIClosed().DeregisterListener(Listen<&PreGameUI::GivePowerUpOfAd>(this));
  adRewardIsUnused = true;
  session.FirstBubbleShot().RegisterListener(Listen<&PreGameUI::MarkAdRewardUsed>(this));
  ArmFreePowerUp(session, PowerUpForAd());
}

/// A player who got a free power-up for an ad, but left the level before the first shot, gets it again in the
/// next standard level.
void PreGameUI::RepeatUnusedAdReward() {
  StopListeningToLastLevel();
  if (!adRewardIsUnused || gameplayMode != GameplayMode::Standard) return;
  // The player gets the power-up when the banner with the level's goal has closed.
  gameService->Gameplay()->OnObjectiveUIClosed().RegisterListener(Listen<&PreGameUI::GivePowerUpOfAd>(this));
}

/// If the player left the last level early, these listeners still wait for its banner and for its first shot.
void PreGameUI::StopListeningToLastLevel() {
  IGameplayService& session = *gameService->Gameplay();
  session.OnObjectiveUIClosed().DeregisterListener(Listen<&PreGameUI::GivePowerUpOfAd>(this));
  session.FirstBubbleShot().DeregisterListener(Listen<&PreGameUI::MarkAdRewardUsed>(this));
}

void PreGameUI::ForgetAdReward() {
  adRewardIsUnused = false;
  if (gameService)
    gameService->Gameplay()->OnObjectiveUIClosed().DeregisterListener(
        Listen<&PreGameUI::GrantAdReward>(this));
}

}  // namespace QIV::Gameplay::UI
