#include "game/metagame/screens/metagame_ui.h"

#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/metagame_element_pools.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/screens/post_game_banner_ui.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/messages/message_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::Metagame::UI {

using Backend::UserService;
using Engine::Listen;
using FTUE::FTUEStep;
using FTUE::TutorialSteps;

ENGINE_REGISTER(MetagameUI);

namespace {
constexpr int firstLevelWithWholeScreen = 6;  // index of the first level with progress bar and support chat
constexpr int valueHolders = 50;

/// Whether the play button leads to a hard level. False after the last level of the game.
bool IsNextLevelHard() {
  const UserService& user = UserService::Instance();
  const auto level = ServiceLocator::GetBackendService()->GetCurrentLevelData();
  return level && !user.ReachedEndOfLevelContent() && user.IsHardLevel(level->LevelId());
}
}  // namespace

void MetagameUI::Describe(Engine::Description<MetagameUI>& d) {
  using M = MetagameUI;
  d.Base<UIContainer>()
      .Fields<&M::nextLevelButtonText, &M::coinCounterText, &M::gemCounterText, &M::livesCounterText,
              &M::livesTimerText, &M::feedTimerText, &M::unlimitedLivesSymbol, &M::FeedButtonHighlighter,
              &M::PetListHighlighter, &M::xpButtonHighlighter, &M::livesNotifiation, &M::shareButtonGroup,
              &M::feedButton, &M::standardUIGroups, &M::buttons, &M::frameImage, &M::promotionButtons,
              &M::swarmLerperForXPParticles, &M::swarmLerperForCoinParticles,
              &M::swarmLerperForCollectionEventParticles, &M::helpshiftConversationView, &M::gemsUiMask,
              &M::progressBar, &M::standardHardLevelSceneObjects>()
      .Operations<&M::StartLevel, &M::FeedPets, &M::ShowPetShop, &M::ShowOrderBoard, &M::ShowShop,
                  &M::ShowSettings, &M::ShowIslandSelection, &M::ShowAskForLives, &M::ToggleCinematicMode,
                  &M::ShareIsland, &M::ShowCheatMenu>();
}

// ---- Showing

void MetagameUI::Show(IMetagameServiceForUI& metagame, IGameService& game) {
  metagameService = &metagame;
  gameService = &game;
  if (!initialized) {
    initialized = true;
    InitializeOnFirstShow();
  }

  const bool showsBarAndSupport = UserService::Instance().CurrentLevel >= firstLevelWithWholeScreen;
  DrawLivesTimer();
  progressBar->Object().SetActive(showsBarAndSupport);
  UpdatePromotionButtons();
  UpdatePlayButtonText();
  UpdateFeedButton();
  UpdateOrderBoardHighlighter();
  UIContainer::Show();
  HandOverPostGameReward();
  // The player is back on the island, so a delayed offer may open by itself now.
  if (stateOfCurrentPormotionPopup == PromotionState::DelayedUntilReenteringMeta)
    stateOfCurrentPormotionPopup = PromotionState::NotYetShown;
  if (helpshiftConversationView && showsBarAndSupport) helpshiftConversationView->SetViewStatus(true);
}

void MetagameUI::InitializeOnFirstShow() {
  UserService& user = UserService::Instance();
  progressBar->Initialize();
  progressBar->SetIslandData(ServiceLocator::GetBackendService()->GetCurrentIslandData());

  MessageService::Instance().OnMessagesUpdated.RegisterListener(Listen<&MetagameUI::OnMessagesUpdated>(this));
  OnMessagesUpdated();
  for (const auto& swarm :
       {swarmLerperForXPParticles, swarmLerperForCoinParticles, swarmLerperForCollectionEventParticles})
    swarm->OnTransformReachedTarget.RegisterListener(Listen<&MetagameUI::OnParticleArrived>(this));
  // Each flying particle has a value holder, which stores the item's kind and amount.
  valueHolderPool.Initialize([] { return std::make_unique<ValueHolderPoolItem>(); }, valueHolders);
  metagameService->OnIslandLoad().RegisterListener(Listen<&MetagameUI::OnIslandLoad>(this));
  metagameService->OnIslandInitialized().RegisterListener(Listen<&MetagameUI::OnIslandInitialized>(this));

  // Subscribe also calls the listener at once, with the current value.
  LivesService::Instance().Lives.Subscribe(this, Listen<&MetagameUI::DrawLives>(this));
  user.Gems.Subscribe(this, Listen<&MetagameUI::DrawGems>(this));
  UpdateCoinCounter();  // OnCoinsChanged doesn't do this while a reward is pending
  user.Coins.Subscribe(this, Listen<&MetagameUI::OnCoinsChanged>(this));

  for (const auto& button : buttons) button->OnClick.Add(Listen<&MetagameUI::PlayButtonSound>(this));
  for (const PromotionButton& offer : promotionButtons) {
    offer.button->OnClick.Add(Listen<&MetagameUI::PlayButtonSound>(this));
    offer.button->OnClick.Add(Listen<&MetagameUI::OpenPromotion>(this));
  }

  user.OnPromotionsUpdate.RegisterListener(Listen<&MetagameUI::UpdatePromotionButtons>(this));
  user.OnInventoryLoaded.RegisterListener(Listen<&MetagameUI::UpdatePromotionButtons>(this));
  user.OnProgressLoaded.RegisterListener(Listen<&MetagameUI::OnProgressLoaded>(this));
  Backend::DooberingService::Instance().OnPetFed.RegisterListener(Listen<&MetagameUI::OnPetFed>(this));
  if (!TutorialSteps::IsComplete(FTUEStep::FinishedLevel2Step4))
    OnPopupOpenedOnTop.RegisterListener(Listen<&MetagameUI::MaskGemsForTutorial>(this));
}

void MetagameUI::Hide(IMetagameService&) {
  if (helpshiftConversationView) helpshiftConversationView->SetViewStatus(false);
}

void MetagameUI::BackButtonPressed() {
  if (isCinematicModeActive) {
    if (shareButtonGroup->ActiveSelf()) ToggleCinematicMode(false);  // inactive while a picture is taken
    return;
  }
  gameService->UI()->GetUIContainer<ConfirmUI>().ShowCloseApplicationDialog();
}

void MetagameUI::Update() {
  if (!initialized) return;
  if (!feedPetsButtonAvailable) UpdateFeedButton();

  updateCounter += Vexo::Time::GamePlay::DeltaTime();
  if (updateCounter < 1) return;
  updateCounter = 0;
  UpdatePromotionTimers();
  DrawLivesTimer();
}

/// Updates the screen, as the player may have switched accounts, or played and fed pets on another device.
void MetagameUI::OnProgressLoaded() {
  UpdatePlayButtonText();
  UpdateFeedButton();
  UserService::Instance().OnInventoryLoaded.RegisterOnce(
      Listen<&MetagameUI::OnInventoryOfLoadedProgress>(this));
  const bool showsBarAndSupport = UserService::Instance().CurrentLevel >= firstLevelWithWholeScreen;
  // The bar and the support button may already be as they should be.
  if (progressBar->Object().ActiveSelf() == showsBarAndSupport) return;
  progressBar->Object().SetActive(showsBarAndSupport);
  if (helpshiftConversationView && gameService->IsMetagameActive())
    helpshiftConversationView->SetViewStatus(showsBarAndSupport);
}

/// Updates the progress bar without an animation. Don't call this at every pull, or the player could miss the
/// animation of a new star.
void MetagameUI::OnInventoryOfLoadedProgress() {
  progressBar->UpdateWidth(/*island=*/nullptr, /*tween=*/false);
  UpdateOrderBoardHighlighter();
  ServiceLocator::GetMetagameService()->CheckPetShopHighlighter();
}

void MetagameUI::OnIslandLoad(IslandData& island) {
  progressBar->ShowIsland(island);
  UpdateOrderBoardHighlighter();
}

void MetagameUI::MaskGemsForTutorial(Vexo::UIContainer*, Vexo::UIContainer* popup) {
  if (!TutorialSteps::IsInProgress(FTUEStep::FinishedLevel2Step4)) return;
  popup->AddUIMaskToOverlay(gemsUiMask.Get());
  OnPopupOpenedOnTop.DeregisterListener(Listen<&MetagameUI::MaskGemsForTutorial>(this));
}

// ---- Counters and badges

void MetagameUI::UpdatePlayButtonText() {
  if (!gameService) return;
  const auto& partsOfPlayButton = standardHardLevelSceneObjects;
  partsOfPlayButton.ToggleVisualsByLevelDifficulty(IsNextLevelHard(), Gameplay::GameplayMode::Standard);
  const int levelNumber = UserService::Instance().CurrentLevel + 1;  // CurrentLevel counts from 0
  numberText.OverwriteWithFormat(Loc::ScriptLocalization::PreGame::Level(), levelNumber)
      .Draw(*nextLevelButtonText);
}

void MetagameUI::UpdateCoinCounter() {
  UpdateCoinCounter(UserService::Instance().Coins, /*forceUpdate=*/true);
}

void MetagameUI::UpdateCoinCounter(int coins, bool forceUpdate) {
  if (forceUpdate || !LevelPlay::CurrentPostGameReward().HasPostGameReward())
    DrawNumber(*coinCounterText, coins);
}

void MetagameUI::DrawLivesTimer() {
  LivesService::Instance().DrawTimer(*livesTimerText, unlimitedLivesSymbol.Get());
  livesCounterText->SetEnabled(!unlimitedLivesSymbol->ActiveSelf());
}

void MetagameUI::DrawLives(int lives) {
  DrawNumber(*livesCounterText, lives);
  UpdateLivesNotification();
}

void MetagameUI::OnMessagesUpdated() {
  isLiveNotificationAvailable =
      MessageService::Instance().HasMessageOfType(MessageService::MessageType::SendLives) &&
      ServiceLocator::GetBackendService()->IsOnlineAndLoggedIn();
  UpdateLivesNotification();
}

/// Shows a badge if friends have sent lives. But after the last level, full lives stay full. Then the
/// friends' lives wait without a badge until an update adds levels.
void MetagameUI::UpdateLivesNotification() {
  const bool isStandardMode = !isCinematicModeActive && !isColorPickerModeActive;
  const bool canUseLives =
      !UserService::Instance().ReachedEndOfLevelContent() || !LivesService::Instance().IsAtMaxLives();
  livesNotifiation->SetActive(isStandardMode && isLiveNotificationAvailable && canUseLives);
}

void MetagameUI::UpdateOrderBoardHighlighter() {
  xpButtonHighlighter->SetActive(IslandUpgradeService::Instance().IsUpgradeAvailable());
}

// ---- Rewards

// Opens the banner that shows the reward of a won level. There is no banner after a level that was started
// from the collection event's screen.
void MetagameUI::HandOverPostGameReward() {
  if (gameService->StartedGameplayFromCollectionUI()) {
    LevelPlay::CurrentPostGameReward().Clear();  // only forgets what to show: the player already has it
    return UpdateCoinCounter();
  }
  if (!LevelPlay::CurrentPostGameReward().HasPostGameReward()) return;
  auto& banner = gameService->UI()->GetUIContainer<PostGameBannerUI>();
  banner.OnClosed.RegisterListener(Listen<&MetagameUI::OnPostGameBannerClosed>(this));
  banner.Show(*gameService);
}

void MetagameUI::OnPostGameBannerClosed(Vexo::UIContainer*) {
  if (!gameService->LevelFinishedEventNeedsFiring()) return;
  gameService->SetLevelFinishedEventNeedsFiring(false);
  FTUE::FireLevelEvent(FTUE::LevelEvent::LevelWonBackInMetagame, UserService::Instance().LastFinishedLevel);
}

void MetagameUI::SpawnItemParticles(ItemType itemType, Engine::Vec3 position, int amount) {
  if (itemType == ItemType::Coins)
    FlyToCounter(ParticleKind::Coins, *swarmLerperForCoinParticles, position, itemType, amount);
  else if (itemType == ItemType::XP)
    FlyToCounter(ParticleKind::XP, *swarmLerperForXPParticles, position, itemType, amount);
  else if (itemType == ItemType::CI)
    FlyToCounter(ParticleKind::CI, *swarmLerperForCollectionEventParticles, position, itemType, amount);
}

/// Spawns a particle that flies from `start` to the swarm's counter on this screen.
void MetagameUI::FlyToCounter(ParticleKind kind, Vexo::SwarmLerperAnimation& swarm, Engine::Vec3 start,
                              ItemType itemType, int amount) {
  auto* pool = metagameService->MetagameElementsPool().GetParticlePool(kind);
  if (!pool) return;
  ValueHolderPoolItem& itemOfParticle = valueHolderPool.Spawn();
  itemOfParticle.IntValue = amount;
  itemOfParticle.IntValue2 = static_cast<int>(itemType);
  // The particle becomes a child of its pool, so that it isn't destroyed when the player travels.
  auto& particle = pool->Spawn(&pool->Object(), start, GetTransform().Rotation());
  // Flies to the swarm's own target, the counter. Then OnParticleArrived receives the two references.
  swarm.AddToSwarmAndLerp(&particle.Object(), /*reference1=*/&particle, /*reference2=*/&itemOfParticle,
                          /*target=*/nullptr, /*burstDirection=*/{0, 1});
}

/// Called when a particle of FlyToCounter reaches its counter. The two references are those that FlyToCounter
/// has added: the particle, and a record of the item that it stands for.
void MetagameUI::OnParticleArrived(Engine::SceneObject*, Engine::Tracked* reference1,
                                   Engine::Tracked* reference2) {
  auto* particle = static_cast<Vexo::PoolSystem::ScenePoolItem*>(reference1);
  auto* itemOfParticle = static_cast<ValueHolderPoolItem*>(reference2);
  const auto itemType = static_cast<ItemType>(itemOfParticle->IntValue2);
  if (itemType == ItemType::Coins) ShowArrivedCoins();
  if (particle) particle->Despawn();
  itemOfParticle->Despawn();
}

/// Updates the coin counter, and lets it jump up in size for a moment.
void MetagameUI::ShowArrivedCoins() {
  UpdateCoinCounter();
  Engine::Tween::Stop(coinCounterText->Object(), /*complete=*/true);
  Engine::Tween::ScaleFrom(coinCounterText->Object(), Engine::Vec3(1.2f), 0.16f);
}

}  // namespace QIV::Metagame::UI
