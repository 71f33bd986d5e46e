#include <charconv>
#include <limits>
#include <nlohmann/json.hpp>

#include "engine/system/settings.h"
#include "game/backend/actions/account_actions.h"
#include "game/backend/actions/player_data_actions.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_helper.h"
#include "game/backend/queue/action_service.h"
#include "game/core/build_info.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/social/social_account.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/event_trigger.h"
#include "game/ui/loading_screen.h"
#include "platform/crash_reports.h"
#include "platform/social/social.h"

namespace QIV::Backend {

using PlayFab::LoginResult;

namespace {
constexpr int clientVersion = BuildInfo::VersionRawNumber;
constexpr int lastVersionToMigrate = 1005999;
constexpr float secondsBetweenTries = 1;
constexpr double maxFlushSecondsOfAccountSwitch = 15;
constexpr const char* acceptedTermsKey = "accepted_terms_of_service_version";

struct LiveOpsHooksResult {
  static void Describe(Engine::Description<LiveOpsHooksResult>& d) {
    d.Fields<&LiveOpsHooksResult::InfoResultPayload>();
  }
  std::optional<BackendService::CombinedInfo> InfoResultPayload;
};

/// 0 when the value is missing or not a number.
int ReadUserDataNumber(const BackendService::CombinedInfo& info, std::string_view key) {
  const std::string* text = info.FindUserData(key);
  if (!text) return 0;
  int number = 0;
  const char* end = text->data() + text->size();
  return std::from_chars(text->data(), end, number).ptr == end ? number : 0;
}

/// Empty when the record is missing or can't be read.
template <class Record>
std::optional<Record> ReadUserDataRecord(const BackendService::CombinedInfo& info, std::string_view key) try {
  const std::string* json = info.FindUserData(key);
  if (!json) return {};
  Record record;
  Engine::FromJsonText(record, *json);
  return record;
} catch (const std::exception&) {
  return {};
}

/// Merges the player's progress from `other` into `info`. Returns whether `info` has changed.
bool TakeNewerProgress(const BackendService::CombinedInfo& other, BackendService::CombinedInfo& info) {
  constexpr const char* key = UserData::titleKeyUserData;
  const auto otherRecord = ReadUserDataRecord<UserData::OnlineData>(other, key);
  if (!otherRecord) return false;
  if (!info.FindUserData(key)) {
    Vexo::SetValue(info.UserData, key, {*other.FindUserData(key)});
    return true;
  }
  const auto record = ReadUserDataRecord<UserData::OnlineData>(info, key);
  if (!record) return false;  // a record that can't be read stays in `info`
  using Record = UserData::OnlineData;
  const bool isOtherNewer = otherRecord->savedAt > record->savedAt;
  std::string mergedJson = Engine::ToJsonText(isOtherNewer ? Record::Merge(*otherRecord, *record)
                                                           : Record::Merge(*record, *otherRecord));
  const bool hasChanged = mergedJson != Engine::ToJsonText(*record);
  Vexo::SetValue(info.UserData, key, {std::move(mergedJson)});
  return hasChanged;
}

/// Replaces the island upgrades in `info` if those in `other` are more advanced. Returns whether it did.
bool TakeNewerIslandUpgrades(const BackendService::CombinedInfo& other, BackendService::CombinedInfo& info) {
  constexpr const char* key = UserData::titleKeyIslandUpgrades;
  const auto otherUpgrades = ReadUserDataRecord<IslandUpgradeUserDataVO>(other, key);
  if (!otherUpgrades) return false;
  const auto upgrades = ReadUserDataRecord<IslandUpgradeUserDataVO>(info, key);
  // If `info` has no upgrades, it gets the other ones. If its own can't be read, they stay.
  const bool isBehind = upgrades ? upgrades->IsBehind(*otherUpgrades) : !info.FindUserData(key);
  if (isBehind) Vexo::SetValue(info.UserData, key, {*other.FindUserData(key)});
  return isBehind;
}

/// Merges another copy of the account's data into `info`. Returns whether `info` has changed.
bool TakeNewerData(const BackendService::CombinedInfo& other, BackendService::CombinedInfo& info) {
  const bool hasNewProgress = TakeNewerProgress(other, info);
  const bool hasNewUpgrades = TakeNewerIslandUpgrades(other, info);
  return hasNewProgress || hasNewUpgrades;
}

/// If a save is still waiting for the backend's answer, merges it into `info` and returns true.
bool MergeUnansweredSave(const std::string& accountId, BackendService::CombinedInfo& info) {
  using SaveAction = PlayFabSaveUserDataAndIslandProgressAction;
  const SaveAction* save = ActionService::Instance().FindUnanswered<SaveAction>(accountId);
  if (!save) return false;
  BackendService::CombinedInfo savedInfo;
  for (const auto& [key, value] : save->Record().data) Vexo::SetValue(savedInfo.UserData, key, {value});
  TakeNewerData(savedInfo, info);
  return true;
}

void UploadUserDataNumber(const char* key, int number) {
  ActionService::Instance().ExecuteImmediate(std::make_shared<PlayFabUpdateUserDataAction>(
      PlayFabUpdateUserDataVO{.data = {{key, std::to_string(number)}}}));
}

/// Tells the next login that this account's data needn't be migrated again.
void UploadClientVersion(const BackendService::CombinedInfo& info) {
  if (ReadUserDataNumber(info, UserData::titleKeyClientVersion) < clientVersion)
    UploadUserDataNumber(UserData::titleKeyClientVersion, clientVersion);
}

/// Finds the other account by its Facebook token or, without a token, by its device id.
std::shared_ptr<LoginAction> MakeLoginAction(const BackendService::AccountSwitch& accountSwitch) {
  if (accountSwitch.accessToken.empty())
    return std::make_shared<PlayFabLoginAndroidAction>(accountSwitch.deviceId);
  return std::make_shared<PlayFabLoginFacebookAction>(accountSwitch.accessToken);
}

}  // namespace

/// One login: what it has returned, and what the steps after it have found out.
struct BackendService::Login {
  LoginResult result{};
  /// The version when the login was sent, as a Login is made just before that. If the version changes later,
  /// the inventory in `result` is outdated.
  int inventoryVersion = ActionService::Instance().InventoryVersion();
  std::optional<AccountSwitch> accountSwitch{};
  int number = 0;                     // logins are counted; the steps of all but the newest are ignored
  bool hasSentQueuedActions = false;  // after the login, so that `result` may be outdated
  bool isMigrated = true;             // false if the backend couldn't convert an old account's data
  bool prefersBackendData = false;    // even to newer progress on this device
  bool mustUploadProgress = false;    // after the import, as the backend's copy is outdated
  Vexo::SpinnerToken spinner{};       // shown while this object exists

  void ApplyHooksResult(const ExecuteCloudScriptResult& hooksResult, int versionBeforeHooks);
};

void BackendService::SwitchToFacebookAccount(AccountSwitch accountSwitch) {
  const std::shared_ptr<LoginAction> action = MakeLoginAction(accountSwitch);
  // The listener belongs to `action`, so it captures a plain pointer.
  action->RegisterErrorEvent([this, accountSwitch, action = action.get()](const std::string&) {
    HandleFailedAccountSwitch(accountSwitch, action->AccountIsUnknown());
  });
  const auto login = std::make_shared<Login>();
  login->accountSwitch = accountSwitch;
  login->prefersBackendData = true;  // the progress on this device belongs to the old account
  action->OnDone().RegisterListener([this, login](const LoginResult& result) {
    if (login->accountSwitch->onLoggedIn) login->accountSwitch->onLoggedIn();
    login->result = result;
    RunLoginSteps(login);
    DataCortexTrackingService::Instance().SendSessionStartBackgroundEvent();
  });
  loginOfOtherAccount = action;
  ActionService::Instance().ExecuteImmediate(action);
}

void BackendService::HandleFailedAccountSwitch(const AccountSwitch& accountSwitch, bool isAccountUnknown) {
  loginOfOtherAccount.reset();  // otherwise, ReLoginToPlayFab would do nothing
  if (isAccountUnknown && accountSwitch.onAccountNotFound)
    accountSwitch.onAccountNotFound();
  else if (accountSwitch.onFailed)
    accountSwitch.onFailed();
  ReLoginToPlayFab(/*showSpinner=*/false);  // the old session may have been lost meanwhile
}

/// Called when the player returns to the game, and whenever a session is needed but may have been lost.
void BackendService::ReLoginToPlayFab(bool showSpinner) {
  if (!IsOnline() || IsOnlineAndLoggedIn()) return;
  const bool isGameLoading = !ServiceLocator::GetGameService();
  if (isGameLoading) {
    // With `showSpinner`, the game has just returned from a pause, and PlayfabLogin may still succeed.
    // Otherwise, WaitForLoginTimeout now starts the game offline, or shows an error.
    if (!showSpinner) loginHasFailed = true;
    return;
  }
  const bool isChangingAccount = !loginOfOtherAccount.expired();
  if (isChangingAccount) return;  // a second login would bring the old account back
  if (!isCurrentlyInTheProcessOfRelogin) SendReLogin(showSpinner);
}

/// Logs in again while the game is running.
void BackendService::SendReLogin(bool showSpinner) {
  isCurrentlyInTheProcessOfRelogin = true;
  const auto login = std::make_shared<Login>();
  // `onDone` owns `login`, so the spinner is shown until the backend has answered.
  if (showSpinner) login->spinner = Vexo::LoadingScreen::HoldSpinner(BackendClient::RequestTimeoutMs / 1000);
  const auto onDone = [this, login](const LoginResult& result) {
    isCurrentlyInTheProcessOfRelogin = false;
    login->result = result;
    FinishReLogin(*login);
  };
  SendLogin(onDone, /*onError=*/[this] { isCurrentlyInTheProcessOfRelogin = false; });
}

/// Logs in while the loading bar is shown.
void BackendService::PlayfabLogin() {
  const auto login = std::make_shared<Login>();
  const auto onDone = [this, login](const LoginResult& result) {
    login->result = result;
    RunLoginSteps(login);
  };
  // After an error, WaitForLoginTimeout starts the game offline, or tells the player what is wrong.
  SendLogin(onDone, /*onError=*/[this] { loginHasFailed = true; });
}

/// Logs in with the stored Facebook token if it belongs to the Facebook user who is linked to the account.
/// Otherwise, or if that fails, logs in with the device id.
void BackendService::SendLogin(OnLoggedIn onDone, std::function<void()> onError) {
  const std::string& linkedFacebookId = UserService().PlayFabFacebookId;
  const bool isTokenOfLinkedUser = HasFacebookToken() && !linkedFacebookId.empty() &&
                                   linkedFacebookId == UserService().FacebookToken.userId;
  if (isTokenOfLinkedUser)
    SendFacebookLogin(std::move(onDone), std::move(onError));
  else
    SendDeviceLogin(std::move(onDone), std::move(onError));
}

void BackendService::SendFacebookLogin(OnLoggedIn onDone, std::function<void()> onError) {
  const auto login = std::make_shared<PlayFabLoginFacebookAction>();
  login->OnDone().RegisterListener(onDone);
  // The listener belongs to `login`, so it captures a plain pointer.
  login->RegisterErrorEvent([=, this, login = login.get()](const std::string&) {
    if (login->TokenWasRejected()) UserService().ClearFacebookToken();
    // Without a token, the device id is the only way to log in.
    if (login->TokenWasRejected() || CanLogInWithDevice())
      SendDeviceLogin(onDone, onError);
    else
      onError();
  });
  ActionService::Instance().ExecuteImmediate(login);
}

/// Returns false while the backend may not know yet that this device belongs to the player's account. A login
/// with the device id would then create a new account.
bool BackendService::CanLogInWithDevice() const {
  const std::string& accountId = UserService().PlayFabUserId();
  const bool isDeviceLinkPending =
      ActionService::Instance().FindUnanswered<PlayFabLinkAndroidAccountAction>(accountId);
  return !isDeviceLinkPending;
}

void BackendService::SendDeviceLogin(OnLoggedIn onDone, std::function<void()> onError) {
  const auto login = std::make_shared<PlayFabLoginAndroidAction>();
  login->OnDone().RegisterListener(std::move(onDone));
  login->RegisterErrorEvent([onError = std::move(onError)](const std::string&) { onError(); });
  ActionService::Instance().ExecuteImmediate(login);
}

/// What every login does, even if the game is already running.
void BackendService::ApplyLoginResult(const LoginResult& result) {
  playFabPlayerInfo = result.InfoResultPayload;  // used until the player's data is imported
  ActionService::Instance().SwitchToCurrentAccount();
  UserService().OnPlayFabLogin(result);
  UserService().UpdatePlayFabPushToken();
  // If the player's record has no Facebook token, log out of Facebook. If the game was killed during a change
  // of account, the session may belong to another player.
  auto& facebook = Platform::Provided<Platform::ISocial>::Get();
  if (!HasFacebookToken() && facebook.CurrentToken()) facebook.LogOut();
  Platform::Provided<Platform::ICrashReports>::Get().SetUserIdentifier(result.PlayFabId);
  if (result.NewlyCreated) DataCortexTrackingService::Instance().SendOrganicInstallEvent();
}

/// Sends the queued actions, then migrates the data of an old account or runs the live-ops hooks, and ends
/// with FinishLogin.
void BackendService::RunLoginSteps(const LoginPtr& login) {
  login->number = ++newestLoginNumber;
  ApplyLoginResult(login->result);
  const auto continueLogin = [this, login](bool hasSentActions) {
    login->hasSentQueuedActions = hasSentActions;
    const int dataVersion =
        ReadUserDataNumber(login->result.InfoResultPayload, UserData::titleKeyClientVersion);
    const bool needsMigration = !login->result.NewlyCreated && dataVersion <= lastVersionToMigrate;
    needsMigration ? MigratePlayerData(login) : ExecuteLiveOpsHooks(login);
  };
  // After a change of account, limit the wait for the queue: the spinner covers the game until the new
  // account's data is imported.
  const double longestWait =
      login->accountSwitch ? maxFlushSecondsOfAccountSwitch : std::numeric_limits<double>::infinity();
  ActionService::Instance().FlushActionQueue(continueLogin, longestWait);
}

/// Lets the backend convert the data of an account that an old version of the game has saved.
void BackendService::MigratePlayerData(const LoginPtr& login) {
  CallLoginScript(
      login, "playerDataMigrationTo1006000", /*parameter=*/{},
      [this, login](const ExecuteCloudScriptResult& result) {
        login->isMigrated = result.Error.empty();  // if false, the next login tries again
        // Import the converted data. Even after an error, some of it may have been converted.
        login->prefersBackendData = true;
        ExecuteLiveOpsHooks(login);
      },
      [this, login](const PlayFabError& error) {
        login->isMigrated = false;
        HandleLoginStepError(login, error);
      });
}

/// Replaces the data from the login with the data that the live-ops hooks have returned, if there is any.
/// `versionBeforeHooks` is the inventory's version when the hooks were called.
void BackendService::Login::ApplyHooksResult(const ExecuteCloudScriptResult& hooksResult,
                                             int versionBeforeHooks) {
  try {
    if (hooksResult.Text().empty()) return;  // the hooks have changed nothing
    CombinedInfo info = ActionHelper::Read<LiveOpsHooksResult>(hooksResult).InfoResultPayload.value();
    // The queued actions were sent after the login. If there was an old save among them, it has replaced
    // newer progress from another device. Only the answer to the login still contains that progress.
    mustUploadProgress = hasSentQueuedActions && TakeNewerData(result.InfoResultPayload, info);
    result.InfoResultPayload = std::move(info);
    inventoryVersion = versionBeforeHooks;
    prefersBackendData = true;
  } catch (const std::exception& fault) {
    Platform::ReportCrash("executeLiveOpsHooks failed", fault.what(), Engine::StackOfThrow());
  }
}

/// Calls the backend's live-ops hooks, which are functions that run at each login. If they have changed the
/// player's data, or if "forceUserDataReturn" is set, the answer contains this data. Then it replaces the
/// data from the login.
void BackendService::ExecuteLiveOpsHooks(const LoginPtr& login) {
  // If the inventory's version changes before the answer arrives, the inventory in the answer is outdated.
  const int inventoryVersion = ActionService::Instance().InventoryVersion();
  const auto onResult = [=, this](const ExecuteCloudScriptResult& result) {
    login->ApplyHooksResult(result, inventoryVersion);
    FinishLogin(login);
  };
  const auto onError = [this, login](const PlayFabError& error) { ContinueWithoutHooks(login, error); };
  // Since the login, queued actions or a migration may have changed the data on the backend. Data that
  // replaces the progress on this device must be up to date in any case.
  const bool needsNewData = login->hasSentQueuedActions || login->prefersBackendData;
  CallLoginScript(login, "executeLiveOpsHooks", {{"forceUserDataReturn", needsNewData}}, onResult, onError);
}

/// Called if the live-ops hooks have failed. Continues with the data from the login, if possible.
void BackendService::ContinueWithoutHooks(const LoginPtr& login, const PlayFabError& error) {
  // The queued actions were sent after the login. If there was an old save among them, it has replaced newer
  // progress on the backend. The login has returned that progress before, so upload it again.
  login->mustUploadProgress = login->hasSentQueuedActions;
  if (IsPlayerAllowedToPlayOffline())
    FinishLogin(login);
  else
    HandleLoginStepError(login, error);
}

/// The queue doesn't handle this call, so this function repeats it after a temporary failure.
void BackendService::CallLoginScript(const LoginPtr& login, const char* function,
                                     const Engine::Json& parameter, BackendClient::OnScriptResult onResult,
                                     BackendClient::OnError onError, int retries) {
  const auto retryOrFail = [=, this](const PlayFabError& error) {
    if (login->number != newestLoginNumber) return;
    if (retries == 0 || !error.IsTemporary()) return onError(error);
    Vexo::ServiceLocator::GetRoutineService()->ExecuteWithDelay(
        [=, this] { CallLoginScript(login, function, parameter, onResult, onError, retries - 1); },
        secondsBetweenTries);
  };
  BackendClient::Instance().ExecuteCloudScript(function, parameter, onResult, retryOrFail);
}

/// If the loading bar is still shown, reports the error. Otherwise, ignores the error, and continues with the
/// data that the login has returned.
void BackendService::HandleLoginStepError(const LoginPtr& login, const PlayFabError& error) {
  if (login->accountSwitch || hasFinishedLoading) return FinishLogin(login);
  GoToErrorState(error.ToString());
}

/// Imports the player's data, then requests what the game needs besides: drop tables, catalog, currencies and
/// tuning.
void BackendService::FinishLogin(const LoginPtr& login) {
  if (login->number != newestLoginNumber) return;  // a newer login has begun its own steps
  ImportLoginData(*login);
  // Request the drop tables first, so that they arrive before the loading bar closes. The bar doesn't wait
  // for them.
  UpdateDropTableList();
  UpdateCatalog();
  UpdateVirtualCurrencyDetails();
  if (HasFacebookToken() && IsOnline()) {
    UserService().UpdateFacebookToken(UserService().FacebookToken);  // gives it to the Facebook client
    UserService().LoginToFacebook();
  }
  FetchTuningData();
  if (login->result.NewlyCreated) {
    UserService().WhatsNewVersionDisplayed = clientVersion;  // nothing is new to a new player
    LivesService::Instance().Lives.Set(LivesService::Instance().MaxLives());
  }
  UpdateProgress(StartStep::FinishLogin);
  if (login->accountSwitch && login->accountSwitch->onImported)
    login->accountSwitch->onImported(login->result.InfoResultPayload);
}

/// Copies the backend's data into the game, and uploads what the backend lacks.
void BackendService::ImportLoginData(Login& login) {
  CombinedInfo& info = login.result.InfoResultPayload;
  // The player's last save may still be on its way to the backend. Then `info` lacks that progress.
  if (MergeUnansweredSave(login.result.PlayFabId, info)) login.mustUploadProgress = true;
  if (login.isMigrated) UploadClientVersion(info);
  SaveAcceptedTermsOfServiceVersion(info);
  ProcessPlayerCombinedInfoResultPayload(
      info, /*forcePlayfabDataCopy=*/MustReplaceProgress(login),
      {.inventoryVersion = login.inventoryVersion, .isAfterAccountSwitch = login.accountSwitch.has_value()});
  if (login.mustUploadProgress) UserService().SaveUserData();  // also uploads the progress
}

/// Whether the backend's data replaces the player's progress on this device even if that is newer.
bool BackendService::MustReplaceProgress(const Login& login) const {
  const bool isPlayingThisAccount = hasFinishedLoading && !login.accountSwitch;
  if (isPlayingThisAccount) return false;  // the player may have made progress since the login
  return login.prefersBackendData;
}

/// Stores the newer of the two accepted versions, the device's and the backend's, in both places.
void BackendService::SaveAcceptedTermsOfServiceVersion(const CombinedInfo& info) {
  const auto versionOnDevice = static_cast<int>(Engine::Settings::Int(acceptedTermsKey));
  const int versionOnBackend = ReadUserDataNumber(info, UserData::titleKeyAcceptedTermsOfServiceVersion);
  if (versionOnDevice < versionOnBackend) {
    Engine::Settings::SetInt(acceptedTermsKey, versionOnBackend);
  } else if (versionOnDevice > versionOnBackend) {
    // The backend doesn't know yet that the player has accepted this version. So this is the one time to
    // report it to analytics.
    EventTrigger::CheckEventTrigger(EventTriggerEnum::TermsOfServiceAccepted);
    UploadUserDataNumber(UserData::titleKeyAcceptedTermsOfServiceVersion, versionOnDevice);
  }
}

/// Imports the player's data, balances and items. `forcePlayfabDataCopy` replaces the player's record even if
/// it is newer than the backend's copy.
void BackendService::ProcessPlayerCombinedInfoResultPayload(const CombinedInfo& info,
                                                            bool forcePlayfabDataCopy,
                                                            InventoryAnswer answer) {
  playFabPlayerInfo = info;
  DooberingService::Instance().SetValues(info);
  OnPlayFabPlayerInfoLoaded.CallListeners(info);
  UserService().ImportPlayFabUserData(info, forcePlayfabDataCopy, /*processUserData=*/true);
  ApplyInventory(info, answer);
  SocialAccount::Instance().PayLinkReward();
  if (RequiresUpdate())
    ShowUpdateDialog();
  else
    UpdateProgress(StartStep::Import);
}

/// Does less than RunLoginSteps, as the game is already running: doesn't wait for the queue, and skips
/// migration and hooks.
void BackendService::FinishReLogin(const Login& login) {
  ApplyLoginResult(login.result);
  // Imports the player's data from the backend.
  ProcessPlayerCombinedInfoResultPayload(login.result.InfoResultPayload, /*forcePlayfabDataCopy=*/false,
                                         {.inventoryVersion = login.inventoryVersion});
  ReplaceWaitingSave();
  if (HasFacebookToken() && IsOnline()) UserService().LoginToFacebook();
}

/// A save that still waits in the queue lacks the progress that was just imported, and would delete it on the
/// backend. So replaces that save with a new one.
void BackendService::ReplaceWaitingSave() {
  if (ActionService::Instance().IsInQueue<PlayFabSaveUserDataAndIslandProgressAction>())
    UserService().SaveUserData();
}

bool BackendService::HasFacebookToken() const { return !UserService().FacebookToken.tokenString.empty(); }

}  // namespace QIV::Backend
