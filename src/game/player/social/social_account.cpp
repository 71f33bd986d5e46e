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
std::string UnpaidLinkKey() { return "UnpaidFacebookLink " + UserService::Instance().PlayFabUserId(); }
// In seconds. The spinner must cover a whole change of account, so `longestSwitch` includes all retries of
// the login.
constexpr float longestWaitForQueue = 15, longestSwitch = 180;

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

/// Saves immediately. Otherwise, if the game were killed, it could start with the new login but the old
/// account's record.
void SaveNewAccount() {
  UserService& user = UserService::Instance();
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
  const bool earnsReward = !IsLinkedOnBackend() && !Engine::Settings::Has(UnpaidLinkKey());
  if (earnsReward) {
    Engine::Settings::SetInt(UnpaidLinkKey(), 1);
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
  EventTrigger::CheckEventTrigger(EventTriggerEnum::LinkedToFacebook);
  user.PlayFabFacebookId = request.token.userId;
  accountLinkedInThisRun = user.PlayFabUserId();
  PayLinkReward();
  ActionService::Instance().EnqueueAction(std::make_shared<FacebookProfileAction>());
  user.SaveUserData();
  if (IsStartScreenShowing())
    LoadingScreen::Show([request] { NotifyLinked(request.afterLinking); });
  else
    NotifyLinked(request.afterLinking);
  DataCortexTrackingService::Instance().SendFacebookAccountLinkStatusEvent(true);
}

/// Pays the reward for linking, but only once for each account.
void SocialAccount::PayLinkReward() {
  const RewardData* rewards = ServiceLocator::GetBackendService()->GetRewardData();
  if (!rewards || !Engine::Settings::Has(UnpaidLinkKey()) || !IsLinkedOnBackend()) return;
  Engine::Settings::Delete(UnpaidLinkKey());
  // Save before paying. Otherwise, if the game were killed in between, the reward could be paid twice.
  Engine::Settings::Save();
  for (const Reward& reward : rewards->FacebookLinkReward()) RewardService::GrantReward(reward);
}

void SocialAccount::HandleLinkError(const std::string& errorCode, const LinkRequest& request) {
  const UserService& user = UserService::Instance();
  // Do nothing if the player no longer uses this token, for example after a logout.
  if (user.FacebookToken.tokenString.empty() || user.FacebookToken.userId != request.token.userId) return;
  const auto isError = [&](PlayFabErrorCode code) {
    return errorCode == std::to_string(static_cast<int>(code));
  };
  const bool isPlayerLinked = isError(PlayFabErrorCode::AccountAlreadyLinked);
  const bool isFacebookClaimed = isError(PlayFabErrorCode::LinkedAccountAlreadyClaimed);
  if (request.earnsReward && (isPlayerLinked || isFacebookClaimed))
    Engine::Settings::Delete(UnpaidLinkKey());  // refused, so this link earns no reward
  if (isPlayerLinked) {
    HandlePlayfabAccountAlreadyLinkedToDifferentFacebookAccount(request.token, request.afterLinking);
  } else if (isFacebookClaimed) {
    HandleFacebookAccountAlreadyClaimedByDifferentPlayfabAccount(request.token, request.afterLinking);
  } else if (!request.isRepeated && ServiceLocator::GetBackendService()->IsOnlineAndLoggedIn()) {
    LinkRequest secondTry = request;  // the link may have worked, but its answer was lost
    secondTry.isRepeated = true;
    SendLinkRequest(secondTry);
  } else if (LoadingScreen::IsSpinnerHeld(request.spinner)) {
    ShowError();
  }
}

// ---- conflicts

/// Asks the player whether to switch to the backend account that this Facebook account is linked to.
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

/// Offers to switch to the backend account of the new Facebook account, or to a new one if there is none.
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
    UserService::Instance().ForgetAccount();
    ConnectToFacebook(token);
    UserService::Instance().PlayFabFacebookId = token.userId;
  };
  const auto showNewAccount = [=, this](const BackendService::CombinedInfo&) {
    SaveNewAccount();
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
  const std::string deviceId = StringHelper::GenerateRandomAlphaNumericStringOfLength(deviceIdLength);
  const auto replaceAccount = [deviceId] {
    UserService& user = UserService::Instance();
    user.ForgetAccount(deviceId);
    user.softNotificationOptIn = SoftNotificationOptIn::notYetAsked;
    user.Coins.Set(0);
    user.Gems.Set(0);
  };
  const auto showNewAccount = [=, this](const BackendService::CombinedInfo&) {
    SaveNewAccount();
    if (IsStartScreenShowing())
      switchSpinner = {};
    else
      ShowNewIsland();
    // Don't set PlayFabFacebookId yet, as linking can still fail. After a success, FinishLinking sets it.
    ConnectToFacebook(token);
    LinkFacebookAccount(token, afterLinking, LoadingScreen::HoldSpinner(longestLink));
  };
  SwitchAccount({.deviceId = deviceId, .onLoggedIn = replaceAccount, .onImported = showNewAccount});
}

/// Loads the new account's island behind the loading screen.
void SocialAccount::ShowNewIsland() {
  if (screens) screens->LoadActiveIsland();
  LoadingScreen::Show([this] { switchSpinner = {}; });
}

/// Covers the game, and switches to the other account when all changes of the old one are uploaded.
void SocialAccount::SwitchAccount(BackendService::AccountSwitch change) {
  switchSpinner = LoadingScreen::HoldSpinner(longestSwitch, /*onTimeout=*/{}, /*coversGame=*/true);
  change.onFailed = [this] {
    LoadingScreen::Show([this] {
      switchSpinner = {};
      ShowError();
    });
  };
  UserService::Instance().SaveUserData();
  ServiceLocator::GetRoutineService()->StartRoutine(SwitchWhenQueueIsEmpty(std::move(change)));
}

/// Waits until the backend has all changes of the old account. Otherwise, they would be missing if the player
/// used the old account on another device.
Engine::Routine SocialAccount::SwitchWhenQueueIsEmpty(BackendService::AccountSwitch change) {
  const auto& queue = ActionService::Instance();
  BackendService& backend = *ServiceLocator::GetBackendService();
  const Vexo::Duration timeout(longestWaitForQueue, /*startDirectly=*/true);
  co_await Engine::Until([&] { return queue.IsBackendUpToDate() || timeout.Ended() || !backend.IsOnline(); });
  if (queue.IsBackendUpToDate())
    backend.SwitchToFacebookAccount(std::move(change));
  else
    change.onFailed();
}

}  // namespace QIV::Backend
