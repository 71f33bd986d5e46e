#include "game/player/social/social_account.h"

#include "engine/system/settings.h"
#include "game/backend/actions/account_actions.h"
#include "game/backend/queue/action_factory.h"
#include "game/backend/queue/action_service.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/player/economy/reward_service.h"
#include "game/player/social/facebook_actions.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/event_trigger.h"
#include "game/services/chat/helpshift_service.h"
#include "game/services/social/facebook_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"
#include "game/util/string_helper.h"

namespace QIV::Backend {

using Vexo::LoadingScreen;

namespace {
constexpr int deviceIdLength = 32;
/// The key of a setting that exists until the reward for linking is paid. It contains the account's id, as
/// each account can earn the reward for linking.
std::string UnpaidLinkRewardKey() { return "UnpaidFacebookLink " + UserService::Instance().PlayFabUserId(); }
// In seconds. The spinner must cover a whole change of account, so `switchTimeout` includes all retries of
// the login.
constexpr float queueTimeout = 15, switchTimeout = 180;

void NotifyLinked(const SocialAccount::Action& afterLinking) {
  FacebookService::Instance().OnAccountLinkedToFacebook.CallListeners();
  if (afterLinking) afterLinking();
}

void NotifyLinkedAndLoaded(const SocialAccount::Action& afterLinking) {
  NotifyLinked(afterLinking);
  UserService::Instance().TutorialProgress().OnProgressDataLoaded();
}

void ConnectToFacebook(const SocialAccount::Token& token) {
  Platform::Provided<Platform::ISocial>::Get().SetCurrentToken(token);
  UserService::Instance().UpdateFacebookToken(token);
}

/// Deletes the old account's data from this device, which then belongs to the new account.
void ReplaceOldAccount(const std::string& newDeviceId) {
  UserService& user = UserService::Instance();
  user.ForgetOldAccount(newDeviceId);
  // ForgetOldAccount keeps these three.
  user.softNotificationOptIn = SoftNotificationOptIn::notYetAsked;
  user.Coins.Set(0);
  user.Gems.Set(0);
}

/// Saves the new account's record, and tells the support chat who plays now.
void SaveAndAnnounceNewAccount() {
  UserService& user = UserService::Instance();
  // Save immediately. Otherwise, if the game were killed, it could start with the new login but the old
  // account's record.
  user.SaveUserData({.onlySaveOffline = true});
  HelpshiftService::Instance().LoginPlayer(user.PlayFabUserId(), user.FacebookName);
}
}  // namespace

void SocialAccount::ShowError() {
  if (auto* ui = ServiceLocator::GetUIService())
    ui->GetUIContainer<ConfirmUI>().Show(Loc::ScriptLocalization::Error::Text(),
                                         Loc::ScriptLocalization::Facebook::Error(), /*confirm=*/{},
                                         /*cancel=*/{},
                                         /*confirmOnly=*/true);
}

// ---- linking

bool SocialAccount::IsLinkedOnBackend() const {
  const auto& info = ServiceLocator::GetBackendService()->PlayFabPlayerInfo();
  return accountLinkedInThisRun == UserService::Instance().PlayFabUserId() ||
         (info && !info->AccountInfo.FacebookInfo.FacebookId.empty());
}

void SocialAccount::LinkFacebookAccount(const Token& token, const Action& afterLinking,
                                        Vexo::SpinnerToken spinner) {
  const bool earnsReward = !IsLinkedOnBackend() && !Engine::Settings::Has(UnpaidLinkRewardKey());
  if (earnsReward) {
    Engine::Settings::SetInt(UnpaidLinkRewardKey(), 1);
    // Save before linking. Otherwise, if the game were killed in between, the reward would never be paid.
    Engine::Settings::Save();
  }
  SendLinkRequest({.token = token,
                   .afterLinking = afterLinking,
                   .spinner = std::move(spinner),
                   .earnsReward = earnsReward});
}

void SocialAccount::SendLinkRequest(const LinkRequest& request) {
  const auto action =
      ActionFactory::CreateActionForVO(PlayFabLinkFacebookAccountVO{request.token.tokenString});
  action->RegisterOnDoneCallback([=, this] { FinishLinking(request); });
  action->RegisterErrorEvent([=, this](const std::string& code) { HandleLinkError(code, request); });
  ActionService::Instance().ExecuteImmediate(action);
}

/// Called when the backend has linked the two accounts.
void SocialAccount::FinishLinking(const LinkRequest& request) {
  UserService& user = UserService::Instance();
  EventTrigger::CheckEventTrigger(EventTriggerEnum::LinkedToFacebook);  // for the analytics
  user.PlayFabFacebookId = request.token.userId;
  accountLinkedInThisRun = user.PlayFabUserId();  // PayLinkReward only pays for linked accounts
  PayLinkReward();
  ActionService::Instance().EnqueueAction(std::make_shared<FacebookProfileAction>());  // fetches the name
  user.SaveUserData();
  // The start screen's `afterLinking` starts the game, so cover the screen first.
  if (IsStartScreenShowing())
    LoadingScreen::Show([request] { NotifyLinked(request.afterLinking); });
  else
    NotifyLinked(request.afterLinking);
  DataCortexTrackingService::Instance().SendFacebookAccountLinkStatusEvent(true);
}

void SocialAccount::PayLinkReward() {
  const RewardData* rewards = ServiceLocator::GetBackendService()->GetRewardData();
  if (!rewards || !Engine::Settings::Has(UnpaidLinkRewardKey()) || !IsLinkedOnBackend()) return;
  Engine::Settings::Delete(UnpaidLinkRewardKey());
  // Save before paying. Otherwise, if the game were killed in between, the reward could be paid twice.
  Engine::Settings::Save();
  for (const Reward& reward : rewards->FacebookLinkReward()) RewardService::GrantReward(reward);
}

/// Called when the backend has not linked the two accounts, or when its answer was lost.
void SocialAccount::HandleLinkError(const std::string& errorCode, const LinkRequest& request) {
  const UserService& user = UserService::Instance();
  // Do nothing if the player no longer uses this token, for example after a logout.
  if (user.FacebookToken.tokenString.empty() || user.FacebookToken.userId != request.token.userId) return;
  const auto isError = [&](PlayFabErrorCode code) {
    return errorCode == std::to_string(static_cast<int>(code));
  };
  // Either account can already be linked: the player's one, or the Facebook account.
  const bool hasOtherFacebookAccount = isError(PlayFabErrorCode::AccountAlreadyLinked);
  const bool hasOtherBackendAccount = isError(PlayFabErrorCode::LinkedAccountAlreadyClaimed);
  if (request.earnsReward && (hasOtherFacebookAccount || hasOtherBackendAccount))
    Engine::Settings::Delete(UnpaidLinkRewardKey());  // refused, so this link earns no reward
  if (hasOtherFacebookAccount) {
    HandlePlayfabAccountAlreadyLinkedToDifferentFacebookAccount(request.token, request.afterLinking);
  } else if (hasOtherBackendAccount) {
    HandleFacebookAccountAlreadyClaimedByDifferentPlayfabAccount(request.token, request.afterLinking);
  } else if (!request.isSecondTry && ServiceLocator::GetBackendService()->IsOnlineAndLoggedIn()) {
    LinkRequest secondTry = request;  // the link may have worked, but its answer was lost
    secondTry.isSecondTry = true;
    SendLinkRequest(secondTry);
  } else if (LoadingScreen::IsSpinnerHeld(request.spinner)) {  // the player is waiting for the link
    ShowError();
  }
}

// ---- conflicts

void SocialAccount::HandleFacebookAccountAlreadyClaimedByDifferentPlayfabAccount(const Token& token,
                                                                                 const Action& afterLinking) {
  UserService::Instance().ClearFacebookToken();
  if (!screens) return;
  screens->ShowConflict([=, this] { SwitchToLinkedAccount(token, afterLinking); },
                        [=, this] {
                          if (IsStartScreenShowing())
                            LoadingScreen::Show([afterLinking] { NotifyLinkedAndLoaded(afterLinking); });
                        });
}

void SocialAccount::HandlePlayfabAccountAlreadyLinkedToDifferentFacebookAccount(const Token& token,
                                                                                const Action& afterLinking) {
  UserService::Instance().ClearFacebookToken();
  if (auto* ui = ServiceLocator::GetUIService())
    ui->GetUIContainer<ConfirmUI>().Show(
        Loc::ScriptLocalization::Error::Warning(), Loc::ScriptLocalization::Facebook::ResetProgress(),
        [=, this](ConfirmUI& dialog) {
          SwitchToLinkedAccount(token, afterLinking, [=, this] { SwitchToNewAccount(token, afterLinking); });
          dialog.Close();
        },
        [](ConfirmUI& dialog) { dialog.Close(); });
}

/// Switches to the backend account that the Facebook account is linked to.
void SocialAccount::SwitchToLinkedAccount(const Token& token, const Action& afterLinking,
                                          const Action& onAccountNotFound) {
  const auto replaceAccount = [token] {
    UserService::Instance().ForgetOldAccount();
    ConnectToFacebook(token);
    UserService::Instance().PlayFabFacebookId = token.userId;
  };
  const auto showNewAccount = [=, this](const BackendService::CombinedInfo&) {
    SaveAndAnnounceNewAccount();
    if (IsStartScreenShowing())
      return LoadingScreen::Show([=, this] {
        switchSpinner = {};
        NotifyLinkedAndLoaded(afterLinking);
      });
    ShowNewIsland();
    NotifyLinkedAndLoaded(afterLinking);
  };
  SwitchAccount({.accessToken = token.tokenString,
                 .onLoggedIn = replaceAccount,
                 .onAccountNotFound = onAccountNotFound,
                 .onImported = showNewAccount});
}

/// Creates a new backend account with a new device id, and links the Facebook account to it.
void SocialAccount::SwitchToNewAccount(const Token& token, const Action& afterLinking) {
  const std::string newDeviceId = StringHelper::GenerateRandomAlphaNumericStringOfLength(deviceIdLength);
  SwitchAccount({.deviceId = newDeviceId,
                 .onLoggedIn = [newDeviceId] { ReplaceOldAccount(newDeviceId); },
                 .onImported = [=, this](const auto&) { StartNewAccount(token, afterLinking); }});
}

/// Called when the new account was created and loaded. Shows it, and links it to the Facebook account.
void SocialAccount::StartNewAccount(const Token& token, const Action& afterLinking) {
  SaveAndAnnounceNewAccount();
  if (IsStartScreenShowing())
    switchSpinner = {};  // uncovers the start screen
  else
    ShowNewIsland();
  ConnectToFacebook(token);  // on this device
  // Link the two accounts on the backend. Don't set PlayFabFacebookId yet, as this can still fail. After a
  // success, FinishLinking sets it.
  LinkFacebookAccount(token, afterLinking, LoadingScreen::HoldSpinner(linkTimeout));
}

/// Loads the new account's island behind the loading screen.
void SocialAccount::ShowNewIsland() {
  if (screens) screens->LoadActiveIsland();
  LoadingScreen::Show([this] { switchSpinner = {}; });
}

/// Covers the game, and switches to the other account when all changes of the old one are uploaded.
void SocialAccount::SwitchAccount(BackendService::AccountSwitch accountSwitch) {
  switchSpinner = LoadingScreen::HoldSpinner(switchTimeout, /*onTimeout=*/{}, /*coversGame=*/true);
  accountSwitch.onFailed = [this] { EndFailedSwitch(); };
  UserService::Instance().SaveUserData();
  ServiceLocator::GetRoutineService()->StartRoutine(SwitchWhenQueueIsEmpty(std::move(accountSwitch)));
}

/// Uncovers the game again, and shows an error. The player still has the old account.
void SocialAccount::EndFailedSwitch() {
  // The spinner has covered the game until now. Remove it behind the loading screen, which then fades out.
  LoadingScreen::Show([this] {
    switchSpinner = {};
    ShowError();
  });
}

/// Waits until the backend has all changes of the old account. Otherwise, they would be missing if the player
/// used the old account on another device.
Engine::Routine SocialAccount::SwitchWhenQueueIsEmpty(BackendService::AccountSwitch accountSwitch) {
  const auto& queue = ActionService::Instance();
  BackendService& backend = *ServiceLocator::GetBackendService();
  const Vexo::Duration timeout(queueTimeout, /*startDirectly=*/true);
  co_await Engine::Until([&] { return queue.IsBackendUpToDate() || timeout.Ended() || !backend.IsOnline(); });
  if (queue.IsBackendUpToDate())
    backend.SwitchToFacebookAccount(std::move(accountSwitch));
  else
    accountSwitch.onFailed();
}

}  // namespace QIV::Backend
