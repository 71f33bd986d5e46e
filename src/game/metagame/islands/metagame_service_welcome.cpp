// The welcome chain: decides which popup, if any, opens when the island is ready.
#include "game/backend/backend_service.h"
#include "game/backend/game_config.h"
#include "game/core/build_info.h"
#include "game/core/service_locator.h"
#include "game/metagame/dialogs/whats_new_ui.h"
#include "game/metagame/islands/i_island_events.h"
#include "game/metagame/islands/i_island_threats.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/screens/metagame_bar_toaster.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/metagame/shop/out_of_lives_ui.h"
#include "game/metagame/shop/reward_ui_container.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/economy/reward_service.h"
#include "game/player/records/game_data.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/social/facebook_service.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/steps.h"
#include "game/tutorial/toasters.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/format_term.h"
#include "game/util/script_localization.h"

namespace QIV::Metagame {

using Backend::InAppPurchaseService;
using Engine::Listen;
using FTUE::FTUEStep;
using FTUE::TutorialSteps;

namespace {

constexpr int whatsNewVersion = BuildInfo::VersionRawNumber;
constexpr int levelOfProgressBarIntroduction = 6, lastLevelWithoutInvitationWarnings = 6;  // level indices
constexpr float secondsToClaimReward = 6;

Backend::UserService& Player() { return Backend::UserService::Instance(); }
IIslandEvents& Events() { return IIslandEvents::Current(); }
Vexo::UIService& Screens() { return *ServiceLocator::GetUIService(); }
bool IsConnected() { return ServiceLocator::GetBackendService()->IsOnlineAndLoggedIn(); }
bool IsScreenFree() { return !Screens().IsInLetterboxMode() && Screens().PopupCount() == 0; }
bool AreFreeGemsDue() {
  std::chrono::milliseconds timeLeft{};
  return Player().IsDailyFreeDiamondsAllowed(timeLeft);
}

/// Plays the arrival or the departure of the daily challenge's threats, such as gulls.
void TriggerThreats() {
  if (IIslandThreats* threats = IIslandThreats::Find()) threats->TriggerContent();
}

/// Returns the theme in the id of a daily challenge's reward, "<challenge>:<theme>". Empty for other rewards.
std::string_view ChallengeThemeOf(const RewardVO& reward) {
  if (reward.Source != RewardSource::DailyChallenge || std::ranges::count(reward.Id, ':') != 1) return {};
  return std::string_view(reward.Id).substr(reward.Id.find(':') + 1);
}

}  // namespace

void MetagameService::InitializeWelcomeChain() {
  onMetagameReadyForInteraction.RegisterListener(Listen<&MetagameService::MetagameReadyForInteraction>(this));
  FacebookService::Instance().OnNeedToBeConnectedToFacebook.RegisterListener(
      Listen<&MetagameService::OnNeedToBeConnectedToFacebook>(this));
}

void MetagameService::MetagameReadyForInteraction() {
  if (!activated || !IsScreenFree()) return;

  // Calls `run` only in the first row whose `isDue` returns true.
  using Self = MetagameService;
  const struct {
    bool (*isDue)(const Self&);
    void (*run)(Self&);
  } chain[] = {
      {[](const Self&) { return Events().HasOldDailyChallenge(); }, [](Self&) { TriggerThreats(); }},

      {[](const Self&) { return Events().DueChallengeIntroduction().has_value(); },
       [](Self& self) { self.ShowDailyChallengeIntroduction(); }},

      {[](const Self&) { return RewardService::Instance().HasPendingRewards() && IsConnected(); },
       [](Self& self) { self.ClaimPendingReward(); }},

      {[](const Self&) { return Events().HasEndedDailyChallenge(); },
       [](Self& self) { self.ShowDailyChallengeEndedUI(); }},

      {[](const Self&) { return Player().WhatsNewVersionDisplayed < whatsNewVersion; },
       [](Self& self) { self.ShowWhatsNew(); }},

      {[](const Self&) {
         return Events().IsAllowedToPlayCollectionEvent() &&
                !TutorialSteps::IsComplete(FTUEStep::ContextualCollectionEventIntroduction);
       },
       [](Self& self) { self.IntroduceCollectionEvent(); }},

      // During a collection event, the daily free gems come with event items. Tells the player about this.
      {[](const Self&) {
         return Events().IsAllowedToPlayCollectionEvent() &&
                Events().GetAmountOfTotalCollectedEventItems() > 0 && AreFreeGemsDue() &&
                !TutorialSteps::IsComplete(FTUEStep::ContextualCollectionEventShopReward1);
       },
       [](Self&) { TutorialSteps::Trigger(FTUEStep::ContextualCollectionEventShopReward1); }},

      // Opens nothing while other popups wait for the island to be at rest. The offers below must come later.
      {[](const Self& self) { return !self.waitingForRest.empty(); }, [](Self&) {}},

      {[](const Self& self) {
         return IsConnected() && self.ui->HasPromotionButton() && self.ui->IsAllowedToShowPromotionPopup();
       },
       [](Self& self) { self.ShowPromotionWhenStoreIsReady(); }},

      {[](const Self&) {
         return FacebookService::Instance().ShowNeedToConnectToFacebookWarning &&
                Player().CurrentLevel > lastLevelWithoutInvitationWarnings;
       },
       [](Self& self) { self.OnNeedToBeConnectedToFacebook(); }},

      {[](const Self&) {
         return Events().LevelNotReachedWarning() &&
                Player().CurrentLevel > lastLevelWithoutInvitationWarnings;
       },
       [](Self& self) { self.OnCollectionEventLevelNotReached(); }},

      {[](const Self& self) {
         const auto& lives = LivesService::Instance();
         return lives.Lives == 0 && !lives.HasUnlimitedLives() && Player().isCompletelyLoaded &&
                !Screens().HasActivePopups() && !self.ui->IsCinematicModeActive();
       },
       [](Self&) { Screens().GetUIContainer<OutOfLivesUI>().Show(/*onDone=*/{}); }},

      // If the player closes the question with the back key, it returns only at the next start.
      {[](const Self& self) {
         return !self.hasAskedForNotifications &&
                Player().softNotificationOptIn == SoftNotificationOptIn::notYetAsked &&
                Player().CurrentLevel > GameData::Instance().RegisterForNotificationsAfterLevel();
       },
       [](Self& self) {
         self.hasAskedForNotifications = true;
         Screens().GetUIContainer<ConfirmUI>().ShowRegisterNotificationDialog({});
       }},

      {[](const Self&) {
         return Player().CurrentLevel == levelOfProgressBarIntroduction &&
                !TutorialSteps::IsComplete(FTUEStep::Contextual_ProgressBarFTUE);
       },
       [](Self& self) { self.IntroduceProgressBar(); }},
  };
  for (const auto& row : chain)
    if (row.isDue(*this)) return row.run(*this);
}

// ---- The daily challenge

/// A speaker introduces the theme of the new daily challenge. After that, its threats arrive.
void MetagameService::ShowDailyChallengeIntroduction() {
  const auto introduction = Events().DueChallengeIntroduction();
  if (!introduction) return;
  if (introduction->isIntroDialogDone) return TriggerThreats();
  auto& toaster = Screens().GetUIContainer<Vexo::FTUE::ImageToaster>();
  toaster.Show(FTUE::TalkingHeadCharacter::HeroCharacter,
               Loc::ScriptLocalization::Get(introduction->localizationPrefix + "/activation_dialogue"),
               {.yPosition = 100, .showTapToContinue = true, .useCloseButton = true});
  introducedChallenge = introduction->localizationPrefix;
  toaster.OnClosed.RegisterOnce(Listen<&MetagameService::OnChallengeIntroductionClosed>(this));
}

/// Plays the arrival of the threats. If they are on another island, travels there first.
void MetagameService::OnChallengeIntroductionClosed(Vexo::UIContainer*) {
  const auto introduction = Events().DueChallengeIntroduction();
  // If another challenge has begun meanwhile, the welcome chain introduces that one first.
  if (!introduction || introduction->localizationPrefix != introducedChallenge) return;
  Events().SetIntroDialogDone();
  if (islandData->Index() == introduction->affectedIslandIndex)
    TriggerThreats();
  else
    TravelTo(introduction->affectedIslandIndex);  // after the arrival, the welcome chain triggers the threats
}

void MetagameService::ShowDailyChallengeEndedUI() {
  if (!Screens().HasActivePopups()) Events().ShowEndOfChallengeUI();
}

// ---- Rewards, news and offers

/// Gets a reward from the backend, such as one for a daily challenge, and shows it once the island is at
/// rest.
void MetagameService::ClaimPendingReward() {
  if (claimingReward) return;  // the backend hasn't answered the last claim yet
  claimingReward = true;
  const Engine::Ref<MetagameService> self(this);
  // Both callbacks hold the spinner, so it is shown until the backend answers.
  const auto spinner = Vexo::LoadingScreen::HoldSpinner(secondsToClaimReward);
  const auto onClaimed = [self, spinner](const RewardVO* claimed) {
    if (!self) return;
    self->claimingReward = false;
    if (claimed) self->ShowWhenAtRest([self, reward = *claimed] { self->ShowClaimedReward(reward); });
  };
  const auto onFailed = [self, spinner](const RewardVO*) {
    if (self) self->claimingReward = false;  // a later run of the welcome chain claims the reward again
  };
  RewardService::Instance().ClaimNextPendingReward(onClaimed, onFailed);
}

/// Opens the popup with the reward. When that closes, continues the welcome chain, which opens the next popup
/// that is due.
void MetagameService::ShowClaimedReward(const RewardVO& reward) {
  const auto* rewards = CatalogService::Instance().GetItemRewards(reward.ItemId);
  if (!rewards || rewards->empty()) return ContinueWelcomeChain();
  // For the reward of a daily challenge, the popup suits the challenge's theme.
  const std::string_view theme = ChallengeThemeOf(reward);
  const bool isShownInTheme = !theme.empty() && Events().ShowDailyChallengeReward(theme, *rewards);
  if (!isShownInTheme) Screens().GetUIContainer<RewardUIContainer>().Show(*rewards, /*onContinue=*/{});
  // If the popup's content is missing, no popup is open. Other popups then wait until the chain runs again,
  // for example after the next level.
  const bool isPopupOpen = Screens().PopupCount() > 0;
  if (!isPopupOpen) return;
  Screens().GetTopUIContainer()->OnClosed.RegisterOnce(Listen<&MetagameService::OnWelcomePopupClosed>(this));
}

/// Shows the release notes, and then continues the welcome chain. Beginners never see the notes of the
/// current version.
void MetagameService::ShowWhatsNew() {
  const int levelNumber = Player().CurrentLevel + 1;  // counted from 1
  const bool isBeginner = levelNumber < GameConfig::Config().WhatsNewMinLevel;
  if (isBeginner) {
    Player().WhatsNewVersionDisplayed = whatsNewVersion;
    Player().SaveUserData();
    return;  // other popups wait until the chain runs again, for example after the next level
  }
  Screens().GetUIContainer<WhatsNewUIContainer>().Show([self = Engine::Ref<MetagameService>(this)] {
    if (self) self->ContinueWelcomeChain();
  });
}

void MetagameService::ShowPromotionWhenStoreIsReady() {
  InAppPurchaseService& store = InAppPurchaseService::Instance();
  if (store.IsInitialized()) return ui->ShowPromotion();
  store.OnInitializedInAppPurchaseService.RegisterOnce(
      Listen<&MetagameService::ShowPromotionUIDelayed>(this));
}

void MetagameService::ShowPromotionUIDelayed() {
  if (activated) ui->ShowPromotion();  // does nothing while a popup or a toaster is open
}

// ---- Introductions

void MetagameService::IntroduceCollectionEvent() {
  if (TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE))
    return TutorialSteps::Trigger(FTUEStep::ContextualCollectionEventIntroduction);
  ServiceLocator::GetFTUEService()->Progress().OnFTUEStepCompleted.RegisterListener(
      Listen<&MetagameService::IntroduceCollectionEventAfter>(this));
}

void MetagameService::IntroduceCollectionEventAfter(FTUEStep completed) {
  if (completed == FTUEStep::FTUEEndFTUE)
    TutorialSteps::Trigger(FTUEStep::ContextualCollectionEventIntroduction);
}

/// Explains the bar that shows the island's progress.
void MetagameService::IntroduceProgressBar() {
  // This step has no content of its own. It only remembers that the toaster has explained the bar.
  constexpr FTUEStep step = FTUEStep::Contextual_ProgressBarFTUE;
  TutorialSteps::Trigger(step);
  Screens().GetUIContainer<UI::MetagameBarToaster>().Show(UI::MetagameProgressState::FirstIntroFTUE,
                                                          ui->ProgressBar(), /*showMask=*/true);
  TutorialSteps::SetAsCompleted(step);
  // A step that is only completed, but not saved, would begin again after a restart.
  ServiceLocator::GetFTUEService()->Progress().SetFTUEStepAsSaved(step);
}

// ---- Invitations that can't be accepted

/// Tells a player who was invited to an event that this needs a connection to Facebook.
void MetagameService::OnNeedToBeConnectedToFacebook() {
  namespace Terms = Loc::ScriptLocalization;
  const bool isWarningDue = FacebookService::Instance().ShowNeedToConnectToFacebookWarning;
  if (!activated || !IsScreenFree() || !isWarningDue) return;
  const auto confirm = [](ConfirmUI& dialog) {
    FacebookService::Instance().ShowNeedToConnectToFacebookWarning = false;  // until the next invitation
    dialog.Close();
  };
  Screens().GetUIContainer<ConfirmUI>().Show(Terms::Error::HeaderAttention(),
                                             Terms::Facebook::CantAcceptInviteFBConnect(), confirm);
}

/// Tells a player who was invited to an event from which level the event is open, and offers to play on.
void MetagameService::OnCollectionEventLevelNotReached() {
  namespace Terms = Loc::ScriptLocalization;
  const auto warning = Events().LevelNotReachedWarning();
  if (!activated || !IsScreenFree() || !warning) return;
  const std::string text = FormatTerm(Terms::Get(warning->localizationPrefix + "/CantAcceptInviteLevel"),
                                      warning->availableFromLevel);
  Events().ClearLevelNotReachedWarning();
  const auto playOn = [](ConfirmUI& dialog) {
    dialog.Close();
    ServiceLocator::GetMetagameService()->StartLevel();
  };
  Screens().GetUIContainer<ConfirmUI>().Show(Terms::Misc::TooLowLevelPopupHeader(), text,
                                             Terms::Misc::TooLowLevelPopupButton(), playOn, /*cancel=*/{},
                                             /*confirmOnly=*/false);
}

}  // namespace QIV::Metagame
