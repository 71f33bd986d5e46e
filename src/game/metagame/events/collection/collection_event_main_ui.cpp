#include "game/metagame/events/collection/collection_event_main_ui.h"

#include "engine/animate/tween.h"
#include "engine/system/settings.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/metagame/events/collection/collection_event_participants_view.h"
#include "game/metagame/events/collection/collection_event_views.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/screens/pet_stats_ui.h"
#include "game/metagame/shop/pending_purchase.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/metagame/shop/reward_ui_container.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/ui_service.h"

namespace QIV::Metagame {

using Audio::AudioActionNames;
using Engine::Listen;
using FTUE::TutorialSteps;
ENGINE_REGISTER(CollectionEventMainUI);

namespace {
constexpr int maxFlyingIcons = 15;
constexpr float secondsBeforeDoobers = 0.5f, secondsBeforeClaimedAnimation = 0.5f;
constexpr float counterPunchScale = 1.2f, counterPunchSeconds = 0.16f;

void TrackEventPage(std::string_view page, std::string_view detail = {}) {
  DataCortexTrackingService::Instance().SendCollectionEventEvent(CollectionEventService::Instance().Id(),
                                                                 page, detail);
}
}  // namespace

void CollectionEventMainUI::Describe(Engine::Description<CollectionEventMainUI>& d) {
  using M = CollectionEventMainUI;
  // `doobering` lets the icons of new items fly into the bar. Content needn't set it, as it is a component of
  // the same object.
  d.Base<UIContainer>()
      .FieldsFromSameObject<&M::doobering>()
      .Fields<&M::progressBar, &M::counter, &M::rewardEntriesParent, &M::itemCounterText,
              &M::facebookButtonText, &M::topCollectorPicture, &M::honours, &M::noTopCollectorYet,
              &M::rewardEntryTemplate, &M::physicalThickness>()
      .Operations<&M::FacebookButtonAction, &M::TopCollectorEvent, &M::InformationButtonEvent,
                  &M::PlayNextLevel, &M::OnCloseButtonClicked, &M::OnSingleDooberComplete,
                  &M::OnDooberingComplete>();
}

// ---- Opening and closing

bool CollectionEventMainUI::ShowMainScreenIfFtueIsFinished(IGameService& game) {
  const CollectionEventService& event = CollectionEventService::Instance();
  if (!event.IsAllowedToPlay()) return false;
  if (IsOpenOrOpening()) return true;
  gameService = &game;
  if (event.HasCollectionEventIntroductionShown())
    OpenMainScreen();
  else
    ShowWelcome();  // the main screen opens when the player leaves the welcome popup
  return true;
}

void CollectionEventMainUI::OpenMainScreen() {
  FinishClosingNow();  // in case the screen is still closing
  Prepare();
  gameService->Input()->Pause(this, {.cameraMovement = true, .gestures = true});
  Show();
  // The items found since the last opening fly into the bar. An inactive object can't run routines.
  if (Object().Active()) StartRoutine(PlayDooberAnimation(groupItems - displayedItems, secondsBeforeDoobers));
}

void CollectionEventMainUI::ShowWelcome() {
  CollectionEventService::Instance().SetCollectionEventIntroductionShown();
  // A player who has found the event without the island's hint no longer needs that hint.
  TutorialSteps::SetAsCompleted(FTUE::FTUEStep::ContextualCollectionEventIntroduction);
  const auto openMainScreen = [game = gameService](CollectionEventPopup&) {
    // GetUIContainer brings this screen to the front again, as the popup has been in front of it.
    game->UI()->GetUIContainer<CollectionEventMainUI>().ShowMainScreenIfFtueIsFinished(*game);
  };
  auto& welcome = gameService->UI()->GetUIContainer<CollectionEventWelcomeView>();
  welcome.Show(/*play=*/openMainScreen, /*cancel=*/openMainScreen);
  welcome.OnClosed.RegisterListener(Listen<&CollectionEventMainUI::OnWelcomeClosed>(this));
}

// Reads the rewards again each time the screen opens, as the event or the account may have changed.
void CollectionEventMainUI::Prepare() {
  const CollectionEventService& event = CollectionEventService::Instance();
  shownEventId = event.Id();
  rewards = event.GetRewards();
  progressBar->OnReachedNewArea.Clear();  // areas that are already full must not be announced
  UpdateProgressBar();
  UpdateRewardsArea();
  UpdateTopCollectorsArea();
  Reskin(event.GetThemeId());
  progressBar->OnReachedNewArea.RegisterListener(
      Listen<&CollectionEventMainUI::OnProgressbarReachedArea>(this));
}

void CollectionEventMainUI::Reskin(CollectionEventThemeId themeId) {
  if (const auto theme = ThemedGraphic::ActiveTheme())
    return ThemedGraphic::ReskinAll(Object(), theme->MainScreen());
  Engine::Log::Error("the config for the theme " +
                     std::string(Engine::NamesOf<CollectionEventThemeId>::Name(themeId)) +
                     " couldn't be found.");
}

void CollectionEventMainUI::OnCloseButtonClicked() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  Close();
}

void CollectionEventMainUI::Close() {
  UIContainer::Close();
  LeaveFinishedLevel();
}

void CollectionEventMainUI::Closed() {
  gameService->Input()->UnPause(this);
  UIContainer::Closed();
  // Leaves the level even if Close wasn't called. Waits a moment, because the caller may leave the level
  // itself.
  CallLater(Listen<&CollectionEventMainUI::LeaveFinishedLevel>(this), /*seconds=*/0);
}

// Updates the label in every frame, as the player may connect to Facebook while this screen is open.
void CollectionEventMainUI::Update() { facebookButtonText->SetKey(CollectionEventInvitations::ButtonKey()); }

void CollectionEventMainUI::Disabled() {
  EndCounterAnimation();
  UIContainer::Disabled();
}

/// Does nothing while this screen is open, or if the loading screen already leads to the island or a level.
void CollectionEventMainUI::LeaveFinishedLevel() {
  if (IsOpenOrOpening() || gameService->IsMetagameActive() || Vexo::LoadingScreen::IsActive()) return;
  gameService->StartMetagame(/*levelWon=*/false);
}

/// The player gets unclaimed rewards later, when CollectionEventService finishes the event.
bool CollectionEventMainUI::CloseIfEventIsOver() {
  const CollectionEventService& event = CollectionEventService::Instance();
  if (event.IsAllowedToPlay() && event.Id() == shownEventId) return false;
  CloseWithPopupsAbove(this);
  return true;
}

// ---- The areas

/// Shows how many items the group had when the player last saw this screen. PlayDooberAnimation adds the new
/// ones.
void CollectionEventMainUI::UpdateProgressBar() {
  std::vector<float> costs;
  for (const RewardVO& reward : rewards) costs.push_back(static_cast<float>(reward.cost));
  progressBar->Init(costs);

  groupItems = std::max(CollectionEventService::Instance().GetAmountOfTotalCollectedEventItems(), 0);
  constexpr auto shownItemsKey = CollectionEventService::PLAYER_PREFS_SHOWN_ITEMS_KEY;
  const std::int64_t storedItems = Engine::Settings::Int(shownItemsKey);
  // A stored number that is too high comes from an earlier event.
  const int lastShownItems = storedItems < 0 || storedItems > groupItems ? 0 : static_cast<int>(storedItems);
  Engine::Settings::SetInt(shownItemsKey, groupItems);
  Engine::Settings::Save();
  progressBar->UpdateBar(lastShownItems, /*showAnimation=*/false, /*add=*/false);
  DrawCounter(lastShownItems);
}

// The last reward's entry is the first child, at the top of the bar.
void CollectionEventMainUI::UpdateRewardsArea() {
  while (rewardEntries.size() < rewards.size()) {
    rewardEntries.push_back(&rewardEntryTemplate.Instantiate({.parent = rewardEntriesParent.Get()}));
    rewardEntries.back()->Object().SetIndex(0);
  }
  for (std::size_t i = 0; i < rewardEntries.size(); ++i) {
    rewardEntries[i]->Object().SetActive(i < rewards.size());
    if (i < rewards.size())
      rewardEntries[i]->Setup(*this, rewards[i], [this, reward = rewards[i]] { ClaimButtonAction(reward); });
  }
}

/// Shows which member of the group has found the most items, or that nobody has found one yet.
void CollectionEventMainUI::UpdateTopCollectorsArea() {
  const auto group = CollectionEventService::Instance().GetParticipants();  // most items first
  const bool hasTopCollector = !group.empty() && group.front().collectedItems > 0;
  for (const auto& crownOrTitle : honours) crownOrTitle->SetActive(hasTopCollector);
  noTopCollectorYet->SetActive(!hasTopCollector);
  if (group.empty()) return;
  const auto& firstMember = group.front();
  topCollectorPicture->SetSprite(SpriteConfiguration::Instance()->GetProfilePicture(
      firstMember.facebookId, firstMember.playfabId, /*useDefaultImage=*/true));
}

// ---- The counter animation

Engine::Routine CollectionEventMainUI::PlayDooberAnimation(int newItems, float delay) {
  pausesUI = true;
  gameService->Input()->PauseUI();
  co_await Engine::Seconds(delay);
  doobering->StartDoobering(std::clamp(newItems, 0, maxFlyingIcons), std::max(1, newItems / maxFlyingIcons));
}

void CollectionEventMainUI::OnSingleDooberComplete(int arrivedItems) {
  Audio::PlaySound(AudioActionNames::PlayDooberingCoinsSound);
  progressBar->UpdateBar(arrivedItems, /*showAnimation=*/true, /*add=*/true);
  DrawCounter(displayedItems + arrivedItems);
  Engine::Tween::Stop(*counter, /*complete=*/true);
  Engine::Tween::ScaleFrom(*counter, Engine::Vec3(counterPunchScale), counterPunchSeconds);
}

/// Called when all icons of new items have flown into the bar.
void CollectionEventMainUI::OnDooberingComplete() {
  // The player's group may have found more items during the animation. If the event has ended, the service no
  // longer knows how many, so the screen keeps the last number.
  const CollectionEventService& event = CollectionEventService::Instance();
  if (event.IsAllowedToPlay()) groupItems = std::max(event.GetAmountOfTotalCollectedEventItems(), 0);
  DrawCounter(groupItems);
  progressBar->UpdateBar(groupItems, /*showAnimation=*/false, /*add=*/false);
  // Updates all rewards, as the bar may not have called OnReachedNewArea for each of them.
  for (std::size_t i = 0; i < rewards.size(); ++i) rewardEntries[i]->UpdateEntry();
  UpdateTopCollectorsArea();  // the top collector's picture may have loaded by now
  EndCounterAnimation();
}

void CollectionEventMainUI::DrawCounter(int items) {
  displayedItems = items;
  itemCounterText->Set(std::to_string(items));
}

void CollectionEventMainUI::EndCounterAnimation() {
  if (!pausesUI) return;
  pausesUI = false;
  if (gameService && gameService->Input()) gameService->Input()->UnPauseUI();
}

void CollectionEventMainUI::OnProgressbarReachedArea(int fullAreas) {
  Audio::PlaySound(AudioActionNames::PlayPetGiftAppear);
  for (std::size_t i = std::min(static_cast<std::size_t>(fullAreas), rewards.size()); i-- > 0;)
    rewardEntries[i]->Unlock(/*claimed=*/false);
}

// ---- Claiming

void CollectionEventMainUI::ClaimButtonAction(const RewardVO& reward) {
  if (Vexo::LoadingScreen::IsSpinnerActive() || CloseIfEventIsOver() || !PurchaseFlow::RequireLogin()) return;
  const auto pendingClaim = PendingPurchase::Begin(reward.itemId, {.dialog = this});
  if (!pendingClaim) return;  // the last claim of this reward still runs
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  TrackEventPage("collection_event_reward_button", "claimed");
  const auto showReward = [self = Engine::Ref<CollectionEventMainUI>(this), reward] {
    if (self) self->OnRewardGranted(reward);
  };
  const auto showOfflineNotice = [] {
    ServiceLocator::GetUIService()->GetUIContainer<OfflineNoticeUI>().ShowOfflineNotice();
  };
  CollectionEventService::Instance().GrantReward(reward, pendingClaim->WhenAnswered(showReward),
                                                 pendingClaim->WhenRefused(showOfflineNotice));
}

void CollectionEventMainUI::OnRewardGranted(const RewardVO& reward) {
  if (reward.Reward.itemType == ItemType::Pet) {
    const auto pet = static_cast<PetId>(reward.Reward.amount);  // for pets, `amount` is the id
    if (pet == PetId::None) return;
    if (IsOpenOrOpening()) CloseWithPopupsAbove(this);
    return UI::PetStatsUI::Present(pet);
  }
  if (!IsOpenOrOpening()) return;  // the screen was closed before the answer came
  const auto entry = std::ranges::find(rewardEntries, reward.itemId,
                                       [](const auto& each) { return each->RewardVO().itemId; });
  // OnRewardPopupClosed marks this entry as claimed.
  claimedEntry = entry == rewardEntries.end() ? nullptr : entry->Get();
  auto& popup = gameService->UI()->GetUIContainer<RewardUIContainer>();
  popup.OnClosed.RegisterOnce(Listen<&CollectionEventMainUI::OnRewardPopupClosed>(this));
  popup.ShowCollectionEvent({reward.Reward}, /*onContinue=*/{});
}

void CollectionEventMainUI::OnRewardPopupClosed(Vexo::UIContainer*) {
  if (claimedEntry && Object().Active()) StartRoutine(PlayDelayedClaimButtonTransition(claimedEntry));
}

Engine::Routine CollectionEventMainUI::PlayDelayedClaimButtonTransition(
    Engine::Ref<CollectionEventRewardEntry> entry) {
  entry->ToggleClaimButton(false);
  co_await Engine::Seconds(secondsBeforeClaimedAnimation);
  entry->Unlock(/*claimed=*/true);
}

// ---- The other buttons

void CollectionEventMainUI::FacebookButtonAction() {
  if (!CloseIfEventIsOver()) CollectionEventInvitations::ButtonClicked(/*beforeConnecting=*/{});
}

void CollectionEventMainUI::TopCollectorEvent() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  if (CloseIfEventIsOver()) return;
  TrackEventPage("collection_event_collectors");
  gameService->UI()->GetUIContainer<CollectionEventParticipantsView>().Show(/*cancel=*/{});
}

void CollectionEventMainUI::InformationButtonEvent() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  if (CloseIfEventIsOver()) return;
  TrackEventPage("collection_event_welcome");
  gameService->UI()->GetUIContainer<CollectionEventInformationView>().Show(/*ok=*/{}, /*cancel=*/{});
}

void CollectionEventMainUI::PlayNextLevel() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  if (CloseIfEventIsOver()) return;
  PurchaseFlow::CheckForLives(
      [self = Engine::Ref<CollectionEventMainUI>(this)](OutOfLivesUserActionEnum action) {
        const bool isStillOpen = self && self->IsOpenOrOpening();
        if (isStillOpen && MayPlayAfter(action)) self->OpenNextLevel();
      });
}

void CollectionEventMainUI::OpenNextLevel() {
  if (CloseIfEventIsOver()) return;  // it may have ended while the player got new lives
  ServiceLocator::GetMetagameService()->StartLevel(
      Gameplay::UI::PreGameUI::PreGameUIState::CollectionEventStandard);
}

}  // namespace QIV::Metagame
