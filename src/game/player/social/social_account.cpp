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
/// The key of a setting. It contains the account's id, as each account can earn the reward for linking.
std::string UnpaidLinkKey() { return "UnpaidFacebookLink " + UserService::Instance().PlayFabUserId(); }
// In seconds. The spinner must cover a whole change of account, so `longestSwitch` includes all retries of
// the login.
constexpr float longestWaitForQueue = 15, longestSwitch = 180;

void TellLinked(const SocialAccount::Action& afterLinking) {
  FacebookService::Instance().OnAccountLinkedToFacebook.CallListeners();
  if (afterLinking) afterLinking();
}

void TellLinkedAndLoaded(const SocialAccount::Action& afterLinking) {
  TellLinked(afterLinking);
  UserService::Instance().TutorialProgress().OnProgressDataLoaded();
}

void Connect(const SocialAccount::Token& token) {
  Platform::Provided<Platform::ISocial>::Get().SetCurrentToken(token);
  UserService::Instance().UpdateFacebookToken(token);
}

/// Saves immediately. Otherwise, if the game were killed, it could start with the new login but the old
/// account's record.
void KeepNewAccount() {
  UserService& user = UserService::Instance();
  user.SaveUserData({.onlySaveOffline = true});
  HelpshiftService::Instance().LoginPlayer(user.PlayFabUserId(), user.FacebookName);
}
}  // namespace

void SocialAccount::ShowError() {
  if (auto* ui = ServiceLocator::GetUIService())
    ui->GetUIContainer<ConfirmUI>().Show(Loc::ScriptLocalization::Error::Text(),
                                         Loc::ScriptLocalization::Facebook::Error(), {}, {}, true);
}

// ---- linking

bool SocialAccount::IsLinkedOnBackend() const {
  const auto& info = ServiceLocator::GetBackendService()->PlayFabPlayerInfo();
  return accountLinkedInThisRun == UserService::Instance().PlayFabUserId() ||
         (info && !info->AccountInfo.FacebookInfo.FacebookId.empty());
}

void SocialAccount::LinkFacebookAccount(const Token& token, const Action& afterLinking,
                                        Vexo::SpinnerToken wait) {
  const bool earnsReward = !IsLinkedOnBackend() && !Engine::Settings::Has(UnpaidLinkKey());
  if (earnsReward) {
    Engine::Settings::SetInt(UnpaidLinkKey(), 1);
    // Save before linking. Otherwise, if the game were killed in between, the reward would never be paid.
    Engine::Settings::Save();
  }
  Send({.token = token, .afterLinking = afterLinking, .wait = std::move(wait), .earnsReward = earnsReward});
}

void SocialAccount::Send(const Link& link) {
  const auto action = ActionFactory::CreateActionForVO(PlayFabLinkFacebookAccountVO{link.token.tokenString});
  action->RegisterOnDoneCallback([=, this] { Linked(link); });
  action->RegisterErrorEvent([=, this](const std::string& code) { LinkFailed(code, link); });
  ActionService::Instance().ExecuteImmediate(action);
}

void SocialAccount::Linked(const Link& link) {
  UserService& user = UserService::Instance();
  EventTrigger::CheckEventTrigger(EventTriggerEnum::LinkedToFacebook);
  user.PlayFabFacebookId = link.token.userId;
  accountLinkedInThisRun = user.PlayFabUserId();
  PayLinkReward();
  ActionService::Instance().EnqueueAction(std::make_shared<FacebookProfileAction>());
  user.SaveUserData();
  if (IsStartScreenShowing())
    LoadingScreen::Show([link] { TellLinked(link.afterLinking); });
  else
    TellLinked(link.afterLinking);
  DataCortexTrackingService::Instance().SendFacebookAccountLinkStatusEvent(true);
}

void SocialAccount::PayLinkReward() {
  const RewardData* rewards = ServiceLocator::GetBackendService()->GetRewardData();
  if (!rewards || !Engine::Settings::Has(UnpaidLinkKey()) || !IsLinkedOnBackend()) return;
  Engine::Settings::Delete(UnpaidLinkKey());
  // Save before paying. Otherwise, if the game were killed in between, the reward could be paid twice.
  Engine::Settings::Save();
  for (const Reward& reward : rewards->FacebookLinkReward()) RewardService::GrantReward(reward);
}

void SocialAccount::LinkFailed(const std::string& errorCode, const Link& link) {
  const UserService& user = UserService::Instance();
  // Do nothing if the player no longer uses this token, for example after a logout.
  if (user.FacebookToken.tokenString.empty() || user.FacebookToken.userId != link.token.userId) return;
  const auto is = [&](PlayFabErrorCode code) { return errorCode == std::to_string(static_cast<int>(code)); };
  if (link.earnsReward &&
      (is(PlayFabErrorCode::AccountAlreadyLinked) || is(PlayFabErrorCode::LinkedAccountAlreadyClaimed)))
    Engine::Settings::Delete(UnpaidLinkKey());  // refused, so this link earns no reward
  if (is(PlayFabErrorCode::AccountAlreadyLinked)) {
    HandlePlayfabAccountAlreadyLinkedToDifferentFacebookAccount(link.token, link.afterLinking);
  } else if (is(PlayFabErrorCode::LinkedAccountAlreadyClaimed)) {
    HandleFacebookAccountAlreadyClaimedByDifferentPlayfabAccount(link.token, link.afterLinking);
  } else if (!link.isRepeated && ServiceLocator::GetBackendService()->IsOnlineAndLoggedIn()) {
    Link again = link;  // the link may have worked, but its answer was lost
    again.isRepeated = true;
    Send(again);
  } else if (LoadingScreen::IsWaiting(link.wait)) {
    ShowError();
  }
}

// ---- conflicts

void SocialAccount::HandleFacebookAccountAlreadyClaimedByDifferentPlayfabAccount(const Token& token,
                                                                                 const Action& afterLinking) {
  UserService::Instance().ClearFacebookToken();
  if (!screens) return;
  screens->ShowConflict([=, this] { RestoreOtherProgress(token, afterLinking); },
                        [=, this] {
                          if (IsStartScreenShowing())
                            LoadingScreen::Show([afterLinking] { TellLinkedAndLoaded(afterLinking); });
                        });
}

void SocialAccount::HandlePlayfabAccountAlreadyLinkedToDifferentFacebookAccount(const Token& token,
                                                                                const Action& afterLinking) {
  UserService::Instance().ClearFacebookToken();
  if (auto* ui = ServiceLocator::GetUIService())
    ui->GetUIContainer<ConfirmUI>().Show(
        Loc::ScriptLocalization::Error::Warning(), Loc::ScriptLocalization::Facebook::ResetProgress(),
        [=, this](ConfirmUI& dialog) {
          RestoreOtherProgress(token, afterLinking, [=, this] { BeginNewProgress(token, afterLinking); });
          dialog.Close();
        },
        [](ConfirmUI& dialog) { dialog.Close(); });
}

void SocialAccount::RestoreOtherProgress(const Token& token, const Action& afterLinking,
                                         const Action& ifThereIsNone) {
  const auto loggedIn = [token] {
    UserService::Instance().ForgetAccount();
    Connect(token);
    UserService::Instance().PlayFabFacebookId = token.userId;
  };
  const auto imported = [=, this](const BackendService::CombinedInfo&) {
    KeepNewAccount();
    if (IsStartScreenShowing())
      return LoadingScreen::Show([=, this] {
        cover = {};
        TellLinkedAndLoaded(afterLinking);
      });
    ShowOtherIsland();
    TellLinkedAndLoaded(afterLinking);
  };
  SwitchAccount({.accessToken = token.tokenString,
                 .onLoggedIn = loggedIn,
                 .onAccountNotFound = ifThereIsNone,
                 .onImported = imported});
}

void SocialAccount::BeginNewProgress(const Token& token, const Action& afterLinking) {
  const std::string deviceId = StringHelper::GenerateRandomAlphaNumericStringOfLength(deviceIdLength);
  const auto loggedIn = [deviceId] {
    UserService& user = UserService::Instance();
    user.ForgetAccount(deviceId);
    user.softNotificationOptIn = SoftNotificationOptIn::notYetAsked;
    user.Coins.Set(0);
    user.Gems.Set(0);
  };
  const auto imported = [=, this](const BackendService::CombinedInfo&) {
    KeepNewAccount();
    if (IsStartScreenShowing())
      cover = {};
    else
      ShowOtherIsland();
    // Don't set PlayFabFacebookId yet, as linking can still fail. After a success, Linked() sets it.
    Connect(token);
    LinkFacebookAccount(token, afterLinking, LoadingScreen::Wait(longestLink));
  };
  SwitchAccount({.deviceId = deviceId, .onLoggedIn = loggedIn, .onImported = imported});
}

void SocialAccount::ShowOtherIsland() {
  if (screens) screens->LoadActiveIsland();
  LoadingScreen::Show([this] { cover = {}; });
}

void SocialAccount::SwitchAccount(BackendService::AccountSwitch change) {
  cover = LoadingScreen::Wait(longestSwitch, {}, /*coversGame=*/true);
  change.onFailed = [this] {
    LoadingScreen::Show([this] {
      cover = {};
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
  const Vexo::Duration patience(longestWaitForQueue, /*startDirectly=*/true);
  co_await Engine::Until(
      [&] { return queue.IsBackendUpToDate() || patience.Ended() || !backend.IsOnline(); });
  if (queue.IsBackendUpToDate())
    backend.SwitchToFacebookAccount(std::move(change));
  else
    change.onFailed();
}

}  // namespace QIV::Backend
