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
constexpr int lastLevelToStartAtOnce = 4;  // counted from 0
constexpr float secondsBetweenRedraws = 0.5f;

/// Calls `play` if the player has a life. Otherwise, opens the out-of-lives dialog, and calls `play` only if
/// the player gets new lives there.
void WithALife(std::function<void()> play) {
  PurchaseFlow::CheckForLives([play = std::move(play)](OutOfLivesUserActionEnum action) {
    if (MayPlayAfter(action)) play();
  });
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

void PreGameUI::Show(IGameService& game, PreGameUIState reason, GameplayMode mode) {
  if (waitsForLoading && Vexo::LoadingScreen::IsActive()) return;  // a second tap while the level loads
  InitializeOnce(game);
  startingGameplay = waitsForLoading = false;
  const bool retry = reason == PreGameUIState::Retry;
  if (!retry) game.SetStartedGameplayFromCollectionUI(reason == PreGameUIState::CollectionEventStandard);
  gameplayMode = reason == PreGameUIState::CollectionEventStandard  ? GameplayMode::CollectionEvent
                 : reason == PreGameUIState::DailyChallengeStandard ? GameplayMode::DailyChallenge
                                                                    : mode;
  LevelPlay::Current().PreGameBoost().ClearCurrentlyActivePreGameBoosts();
  const Engine::Asset<LevelData> levelData = LevelPlay::Current().GetCurrentLevelData(gameplayMode);
  if (!levelData) {  // the daily challenge or the collection event is over
    if (!game.IsMetagameActive()) QIV::UI::UIHelper::LeaveFinishedLevel(game, /*levelWon=*/false);
    return;
  }

  FinishClosingNow();
  shownAfterRetry = retry;
  shownLevelId = levelData->LevelId();
  UserService& user = UserService::Instance();
  ShowPanelOf(reason);
  headerBanner->Object().SetActive(false);
  line.OverwriteWithFormat(Loca::PreGame::Level(), user.CurrentLevel + 1).Draw(*level);
  standardHardLevelSceneObjects.ToggleVisualsByLevelDifficulty(user.IsHardLevel(levelData->LevelId()),
                                                               gameplayMode);
  goal->SetSprite(gameModeConfiguration->PictureOf(levelData->GameMode(), &levelData->RackData()));
  if (levelObjective) levelObjective->Set(GetCurrentGameModeDescription(/*forSwipe=*/false, gameplayMode));
  InitPreGameBoostHighlightButtons(/*keepHighlight=*/false);
  adButtonGroup->SetActive(true);
  UpdateButtonSetup();
  DrawLifeTimer();
  collectionEventUI->Hide();
  dailyChallengeUIBehaviour->Show(gameplayMode);
  if (gameplayMode == GameplayMode::CollectionEvent && game.StartedGameplayFromCollectionUI() &&
      CollectionEventService::Instance().IsAllowedToPlay())
    collectionEventUI->Show(levelData->LevelId(), gameplayMode, goal->Sprite());

  game.Input()->Pause(this, {.gestures = true});
  Show();
  const bool standard = gameplayMode == GameplayMode::Standard;  // event levels start no tutorials
  FTUE::FireLevelEvent(FTUE::LevelEvent::PreGameScreenOpened, standard ? user.CurrentLevel : -1);
  if (user.CurrentLevel <= lastLevelToStartAtOnce) return StartGameplay(/*immediately=*/true);
  InitPreGameBoostHighlightButtons(/*keepHighlight=*/true);  // again, as a tutorial may have begun by now
  if (user.CurrentLevel == GameData::Instance().RegisterForNotificationsAfterLevel() + 1)
    user.NotificationStatusTracked = true;
}

void PreGameUI::InitializeOnce(IGameService& game) {
  if (gameService) return;
  gameService = &game;
  UserService::Instance().Gems.Get(this, Listen<&PreGameUI::DrawGems>(this));
  LivesService::Instance().Lives.Get(this, Listen<&PreGameUI::DrawLives>(this));
  for (const auto& slot : pregameBoosterChooseButtons)
    slot->OnPurchaseWanted.RegisterListener(Listen<&PreGameUI::OfferBoost>(this));
}

void PreGameUI::ShowPanelOf(PreGameUIState reason) {
  for (const auto& [state, panel] : dictionary) panel->SetActive(false);
  if (reason == PreGameUIState::CollectionEventStandard) reason = PreGameUIState::Standard;
  if (dictionary.ContainsKey(reason)) dictionary[reason]->SetActive(true);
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

void PreGameUI::Close() {
  const bool leavesLostLevel = std::exchange(shownAfterRetry, false);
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
  gameService->UI()->GetUIContainer<AskForLivesUI>().Show(*gameService, {}, "heart_icon_screen",
                                                          /*autoAskForLives=*/false);
}

// ---- starting

void PreGameUI::StartLevel() {
  if (startingGameplay) return;
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  if (gameplayMode == GameplayMode::DailyChallenge) return StartWithBoosts();
  WithALife([this] {
    const auto start = [this] { StartWithBoosts(); };
    if (!gameService->StartedGameplayFromCollectionUI() ||
        !IEventScreens::Get().ShowCollectionIntroduction(start))
      start();
  });
}

void PreGameUI::RestartLevel() {
  if (shownAfterRetry) DataCortexTrackingService::Instance().SendLevelFailEvent("retry");
  StartLevel();
  gameService->Audio()->PlayMusic(AudioActionNames::PlayBubbleShooterBackgroundMusic);
}

void PreGameUI::StartWithBoosts() {
  if (startingGameplay || !InitializedOrOpen()) return;  // a second tap, or the screen has closed
  if (HasEventMovedOn()) {
    const bool overNothing =
        !shownAfterRetry && !gameService->IsMetagameActive() && gameService->UI()->PopupCount() == 1;
    Close();
    if (overNothing) gameService->StartMetagame(false);
    return;
  }
  SelectPreGameBoosts();
  StartGameplay(/*immediately=*/false);
}

/// Whether the event has ended, or its next level has changed, while this screen was open.
bool PreGameUI::HasEventMovedOn() const {
  if (gameplayMode == GameplayMode::Standard) return false;
  const Engine::Asset<LevelData> next = LevelPlay::Current().GetCurrentLevelData(gameplayMode);
  return !next || next->LevelId() != shownLevelId;
}

void PreGameUI::StartGameplay(bool immediately) {
  startingGameplay = true;
  const bool retry = std::exchange(shownAfterRetry, false);
  if (immediately)
    InstantClose();
  else if (retry)
    Close();
  if (retry) {
    gameService->Gameplay()->RestartLevel();
    return OnStartGameplay();
  }
  waitsForLoading = true;
  gameService->StartGameplay([this] { OnStartGameplay(); },
                             [this] {
                               ClosePopupsAbove(this);  // a notice may have opened in the meantime
                               if (Open()) InstantClose();
                               // Closes the last level's HUD and all popups now, while the loading screen
                               // covers them.
                               if (!gameService->IsMetagameActive())
                                 gameService->Gameplay()->ResetVisualsAndClear(/*closeGameplayUI=*/true);
                             },
                             gameplayMode);
}

void PreGameUI::OnStartGameplay() {
  waitsForLoading = false;
  LevelPlay::Current().PreGameBoost().TriggerSelectedPreGameBoosts();
  // If the player hasn't used the reward of the last ad, the next standard level gets it. Event levels don't.
  IGameplayService& session = *gameService->Gameplay();
  session.OnObjectiveUIClosed().DeregisterListener(Listen<&PreGameUI::BringAdReward>(this));
  session.FirstBubbleShot().DeregisterListener(Listen<&PreGameUI::AdRewardUsed>(this));
  if (adRewardIsUnused && gameplayMode == GameplayMode::Standard)
    session.OnObjectiveUIClosed().RegisterListener(Listen<&PreGameUI::BringAdReward>(this));
}

// ---- the ad after a lost level

void PreGameUI::UpdateButtonSetup() {
  const auto& ads = *ServiceLocator::GetAdService();
  // Also show the ad button when the game is offline. A tap on it then explains why there is no ad.
  const bool offline = !ServiceLocator::GetBackendService()->IsOnlineAndLoggedIn();
  const bool offered = offline || (shownAfterRetry && ads.IsAllowedToWatchAd(AdId::LevelFailed));
  const int cooldown = ads.GetAdCooldown(AdId::LevelFailed);
  if (!InitializedOrOpen() && Open()) return;  // the screen is closing, so leave its buttons as they are
  adButton->SetActive(offered);
  adText->SetActive(offered);
  noAdButton->SetActive(!offered && cooldown >= 0);
  if (noAdButton->ActiveSelf())
    line.Overwrite(std::string_view(Loca::Gameplay::RetryNextBoost()))
        .Append(TimeHelper::FormatDuration(cooldown))
        .Draw(*noAdAvailableText);
}

void PreGameUI::WatchAd() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  WithALife([this] { PlayAd(); });
}

void PreGameUI::PlayAd() {
  if (startingGameplay || !InitializedOrOpen()) return;
  auto& ads = *ServiceLocator::GetAdService();
  if (ads.IsAdAvailable(AdId::LevelFailed)) {
    if (std::exchange(playsAd, true)) return;
    ads.OnAdFailed.RegisterListener(Listen<&PreGameUI::AdFailed>(this));
    ads.OnAdClosed.RegisterListener(Listen<&PreGameUI::AdClosed>(this));
    ads.PlayAd(AdId::LevelFailed);
  } else if (PurchaseFlow::RequireLogin()) {
    adButtonGroup->SetActive(false);  // no ad has loaded
  }
}

void PreGameUI::StopListeningToAd() {
  playsAd = false;
  auto& ads = *ServiceLocator::GetAdService();
  ads.OnAdFailed.DeregisterListener(Listen<&PreGameUI::AdFailed>(this));
  ads.OnAdClosed.DeregisterListener(Listen<&PreGameUI::AdClosed>(this));
}

void PreGameUI::AdFailed() {
  StopListeningToAd();
  DataCortexTrackingService::Instance().SendLevelFailEvent("ad_view", "granted_no");
  adButtonGroup->SetActive(false);
}

void PreGameUI::AdClosed(AdId placement) {
  if (placement != AdId::LevelFailed) return;
  StopListeningToAd();
  modeOfAd = gameplayMode;
  gameService->Gameplay()->OnObjectiveUIClosed().RegisterListener(Listen<&PreGameUI::GrantAdReward>(this));
  StartLevel();
  gameService->Audio()->PlayMusic(AudioActionNames::PlayBubbleShooterBackgroundMusic);
}

/// Gives the player a free power-up for the ad. If another power-up is armed or being explained, the free one
/// waits.
void PreGameUI::GrantAdReward() {
  GameplayService& session = LevelPlay::Current().Session();
  if (!session.Level() || session.State() != IGameplayService::States::Playing) return;
  // In an event's level, the player gets the reward only if the ad was shown after a level of the same kind
  // of event.
  if (gameplayMode != GameplayMode::Standard && gameplayMode != modeOfAd) return;
  session.OnObjectiveUIClosed().DeregisterListener(Listen<&PreGameUI::GrantAdReward>(this));
  Vexo::Utilities::FabricHelper::LogAdEvent(AdId::LevelFailed);
  BringAdReward();
  ServiceLocator::GetAdService()->AdRewarded(AdId::LevelFailed);
  DataCortexTrackingService::Instance().SendLevelFailEvent("ad_view", "granted_yes");
}

void PreGameUI::BringAdReward() {
  GameplayService& session = LevelPlay::Current().Session();
  if (!session.Level() || session.State() != IGameplayService::States::Playing) return;
  session.OnObjectiveUIClosed().DeregisterListener(Listen<&PreGameUI::BringAdReward>(this));
  adRewardIsUnused = true;
  session.FirstBubbleShot().RegisterListener(Listen<&PreGameUI::AdRewardUsed>(this));
  const auto* entry = ServiceLocator::GetAdService()->GetAdConfigEntry(
      [](const auto& candidate) { return ItemTypeStringExtension::IsPowerUp(candidate.rewardItemType); });
  session.OnSuccessfulDesperateBuy().CallListeners(
      {.powerUp = entry ? entry->rewardItemType : ItemType::Undefined});
}

void PreGameUI::ForgetAdReward() {
  adRewardIsUnused = false;
  if (gameService)
    gameService->Gameplay()->OnObjectiveUIClosed().DeregisterListener(
        Listen<&PreGameUI::GrantAdReward>(this));
}

}  // namespace QIV::Gameplay::UI
