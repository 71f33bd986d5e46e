#include "game/metagame/shop/out_of_lives_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/metagame/shop/ask_for_lives_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/player/economy/lives_service.h"
#include "game/player/economy/reward_service.h"
#include "game/services/ads/ad_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/fabric_helper.h"
#include "game/services/notifications/notification_service.h"
#include "game/services/social/facebook_service.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/script_localization.h"
#include "platform/crash_reports.h"

namespace QIV {

using Engine::Listen;
ENGINE_REGISTER(OutOfLivesUI);

namespace {

bool IsLivesAdAvailable() {
  const AdService* ads = ServiceLocator::GetAdService();
  return ads && ads->IsAdAvailable(AdId::OutOfLives);
}

/// Reports to analytics that the player got lives ("en"). `kingdom` names the screen, and `phylum` tells how
/// the player got them.
void TrackReceivedLives(int amount, std::string_view phylum) {
  DataCortexTrackingService::Instance().SendGameEconomyEvent({.spendCurrency = "en",
                                                              .spendType = "inflow",
                                                              .spendAmount = amount,
                                                              .kingdom = "no_more_lives",
                                                              .phylum = phylum});
}

/// Grants the reward for a watched ad, and reports it to analytics.
void GrantLivesForAd(const AdConfigEntryVO& entry) {
  if (entry.rewardItemType != ItemType::Lives) {
    Platform::ReportCrash("Ad reward not supported",
                          "The given ad reward item type '" +
                              std::string(Engine::NamesOf<ItemType>::Name(entry.rewardItemType)) +
                              "' is not supported yet!");
    return;
  }
  RewardService::GrantReward({ItemType::Lives, entry.rewardAmount});
  ServiceLocator::GetAdService()->AdRewarded(entry.id);
  TrackReceivedLives(entry.rewardAmount, "ad_view");
}

void CancelAdNotification() {
  if (auto* notifications = ServiceLocator::GetNotificationService())
    notifications->CancelAndClearLocalNotifications();
}

/// Later notifies the player that another ad can be watched for lives, unless a level starts before that.
void ScheduleAdNotification(const AdConfigEntryVO& entry) {
  auto* notifications = ServiceLocator::GetNotificationService();
  if (!notifications || entry.notifyAfterSeconds < 1) return;
  notifications->ScheduleLocalNotification(
      TimeProviderService::Instance().DeviceTimeIn(std::chrono::seconds(entry.notifyAfterSeconds)),
      Loc::ScriptLocalization::Get("Notifications/AdPoint" +
                                   std::string(Engine::NamesOf<decltype(entry.id)>::Name(entry.id))));
  ServiceLocator::GetGameService()->Gameplay()->OnLevelStarted().RegisterOnce(
      Listen<&CancelAdNotification>());
}

/// Reports to analytics that the player has paid gems ("hc") for the refill. `kingdom` and `phylum` both name
/// the bought item, and `className` names the screen.
void TrackSpentGems(const PurchaseFlow::ItemVO& refill) {
  DataCortexTrackingService::Instance().SendGameEconomyEvent(
      {.spendCurrency = "hc",
       .spendType = "outflow",
       .spendAmount = static_cast<int>(PurchaseFlow::GetItemPriceAndCurrency(refill).price),
       .kingdom = refill.ItemId,
       .phylum = refill.ItemId,
       .className = "no_more_lives"});
}

/// Reports the purchase of a refill, which fills the lives up.
void TrackRefill(const PurchaseFlow::ItemVO& refill, std::string_view viewName) {
  DataCortexTrackingService::Instance().SendOutOfLivesEvent(viewName, "buy");
  TrackSpentGems(refill);
  TrackReceivedLives(LivesService::Instance().MaxLives(), "purchase");
  Vexo::Utilities::FabricHelper::LogItemPurchase(refill.ItemId);
}

}  // namespace

void OutOfLivesUI::Describe(Engine::Description<OutOfLivesUI>& d) {
  using O = OutOfLivesUI;
  d.Base<UIContainer>()
      .Fields<&O::askFriendsButton, &O::watchAdButton, &O::askFriendsButtonText, &O::nextLive,
              &O::description, &O::refillPrice, &O::livesAmount>()
      .Operations<&O::WatchAd, &O::BuyLives, &O::AskForLives>();
}

void OutOfLivesUI::Show(Callback onDone) {
  FinishClosingNow();
  onDoneCallback = std::move(onDone);
  isAdAvailable = IsLivesAdAvailable();
  outOfLivesUserAction = OutOfLivesUserActionEnum::None;
  ShowAdOrFriendsButton(isAdAvailable);
  LabelAskFriendsButton();
  if (const auto* refill = PurchaseFlow::RefillLivesItem())
    refillPrice->Set(QIV::UI::Grouped(PurchaseFlow::GetItemPriceAndCurrency(*refill).price));
  ServiceLocator::GetInputService()->Pause(this, {.cameraMovement = true, .gestures = true});
  Show();
}

/// Offers to watch an ad for lives, or else to ask friends for some.
void OutOfLivesUI::ShowAdOrFriendsButton(bool withAd) {
  namespace OutOfLives = Loc::ScriptLocalization::OutOfLives;
  watchAdButton->SetActive(withAd);
  askFriendsButton->SetActive(!withAd);
  description->Set(withAd ? OutOfLives::DescriptionWatchAd() : OutOfLives::DescriptionAskForLives());
}

void OutOfLivesUI::LabelAskFriendsButton() {
  const std::string& label = FacebookService::Instance().IsLoggedIn()
                                 ? Loc::ScriptLocalization::AskForLives::AskButton()
                                 : Loc::ScriptLocalization::Facebook::Connect();
  if (label != askFriendsButtonText->Value()) askFriendsButtonText->Set(label);
}

void OutOfLivesUI::Update() {
  LabelAskFriendsButton();  // the player may log in to Facebook while this dialog is open
  LivesService& lives = LivesService::Instance();
  lives.DrawTimer(*nextLive);
  if (const std::string amount = std::to_string(lives.Lives.Value()); amount != livesAmount->Value())
    livesAmount->Set(amount);
  CloseOnceThereAreLives();
}

/// Closes the dialog when the player has a life again. Waits until an ad or a purchase is over, and until the
/// popups above the dialog have closed. But if lives are full, also closes a popup that offers to refill
/// them.
void OutOfLivesUI::CloseOnceThereAreLives() {
  if (adIsPlaying || Vexo::LoadingScreen::IsSpinnerActive()) return;
  const LivesService& lives = LivesService::Instance();
  Vexo::UIContainer* top = ServiceLocator::GetUIService()->GetTopUIContainer();
  const bool mayPlay = lives.Lives.Value() > 0 || lives.HasUnlimitedLives();
  const bool offersUselessRefill = lives.IsAtMaxLives() && dynamic_cast<PurchaseConfirmUI*>(top);
  if (offersUselessRefill || (mayPlay && top == this)) CloseWithPopupsAbove(this);
}

// ---- the ad

void OutOfLivesUI::WatchAd() {
  if (adIsPlaying) return;
  PlayButtonSound();
  if (!IsLivesAdAvailable()) return ShowAdOrFriendsButton(/*withAd=*/false);
  // From now on, Close doesn't tell analytics that the player has cancelled.
  outOfLivesUserAction = OutOfLivesUserActionEnum::WatchedAd;
  adIsPlaying = true;
  adWasFinished = false;
  AdService& ads = *ServiceLocator::GetAdService();
  ads.OnAdFailed.RegisterListener(Listen<&OutOfLivesUI::OnAdFailed>(this));
  ads.OnAdFinished.RegisterListener(Listen<&OutOfLivesUI::OnAdFinished>(this));
  ads.OnAdClosed.RegisterListener(Listen<&OutOfLivesUI::OnAdClosed>(this));
  ads.PlayAd(AdId::OutOfLives);
}

/// Rewards the player, but only once, even if the ad provider reports the end of the ad again.
void OutOfLivesUI::OnAdFinished(AdId adId) {
  if (adId != AdId::OutOfLives || adWasFinished) return;
  adWasFinished = true;
  DataCortexTrackingService::Instance().SendOutOfLivesEvent("ad_button_view", "ad_view");
  Vexo::Utilities::FabricHelper::LogAdEvent(adId);
  if (const AdConfigEntryVO* entry = ServiceLocator::GetAdService()->GetAdConfigEntry(adId)) {
    GrantLivesForAd(*entry);
    ScheduleAdNotification(*entry);
  }
}

void OutOfLivesUI::OnAdClosed(AdId adId) {
  if (adId != AdId::OutOfLives) return;
  StopListeningToAds();
  if (adWasFinished) CloseAndReport(OutOfLivesUserActionEnum::WatchedAd);
}

/// Also called when an ad is skipped after it has counted as watched.
void OutOfLivesUI::OnAdFailed() {
  StopListeningToAds();
  if (adWasFinished)
    CloseAndReport(OutOfLivesUserActionEnum::WatchedAd);
  else
    ShowAdOrFriendsButton(/*withAd=*/false);
}

void OutOfLivesUI::StopListeningToAds() {
  if (!std::exchange(adIsPlaying, false)) return;
  AdService& ads = *ServiceLocator::GetAdService();
  ads.OnAdFailed.DeregisterListener(Listen<&OutOfLivesUI::OnAdFailed>(this));
  ads.OnAdFinished.DeregisterListener(Listen<&OutOfLivesUI::OnAdFinished>(this));
  ads.OnAdClosed.DeregisterListener(Listen<&OutOfLivesUI::OnAdClosed>(this));
}

// ---- gems and friends

/// After the purchase, shows full lives at once. The backend has already refilled them.
void OutOfLivesUI::BuyLives() {
  PlayButtonSound();
  PurchaseFlow::OutOfLivesPurchase(
      [self = Engine::Ref<OutOfLivesUI>(this), view = ViewName()](const PlayFab::PurchaseItemResult&) {
        LivesService& lives = LivesService::Instance();
        lives.SetLives(lives.MaxLives(), {.skipPlayFabUpdate = true});
        if (const auto* refill = PurchaseFlow::RefillLivesItem()) TrackRefill(*refill, view);
        if (self) self->CloseAndReport(OutOfLivesUserActionEnum::PurchasedLives);
      });
}

void OutOfLivesUI::AskForLives() {
  PlayButtonSound();
  const auto onDone = [self = Engine::Ref<OutOfLivesUI>(this)](bool livesGranted) {
    if (self)
      self->CloseAndReport(livesGranted ? OutOfLivesUserActionEnum::LivesAccepded
                                        : OutOfLivesUserActionEnum::AskedFriends);
  };
  ServiceLocator::GetUIService()->GetUIContainer<AskForLivesUI>().Show(
      *ServiceLocator::GetGameService(), onDone, "out_of_Lives_screen", /*autoAskForLives=*/true);
}

/// Does nothing if the player has closed the screen meanwhile, so that no level starts unexpectedly.
void OutOfLivesUI::CloseAndReport(OutOfLivesUserActionEnum action) {
  if (!InitializedOrOpen()) return;
  outOfLivesUserAction = action;
  const Callback callback = std::exchange(onDoneCallback, {});
  CloseWithPopupsAbove(this);
  if (callback) callback(action);
}

void OutOfLivesUI::Close() {
  if (!InitializedOrOpen()) return;
  if (outOfLivesUserAction == OutOfLivesUserActionEnum::None)
    DataCortexTrackingService::Instance().SendOutOfLivesEvent(ViewName(), "cancel");
  UIContainer::Close();
  ServiceLocator::GetInputService()->UnPause(this);
}

void OutOfLivesUI::Closed() {
  ServiceLocator::GetInputService()->UnPause(this);  // also here, as InstantClose doesn't call Close
  StopListeningToAds();
  onDoneCallback = {};
  UIContainer::Closed();
}

}  // namespace QIV
