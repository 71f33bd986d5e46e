#include <charconv>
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
constexpr float secondsToNextTry = 1;
constexpr double longestFlushOfSwitch = 15;  // seconds
constexpr const char* acceptedTermsKey = "accepted_terms_of_service_version";

struct LiveOpsHooksResult {
  static void Describe(Engine::Description<LiveOpsHooksResult>& d) {
    d.Fields<&LiveOpsHooksResult::InfoResultPayload>();
  }
  std::optional<BackendService::CombinedInfo> InfoResultPayload;
};

/// 0 when the value is missing or not a number.
int UserDataNumber(const BackendService::CombinedInfo& info, std::string_view key) {
  const std::string* text = info.FindUserData(key);
  if (!text) return 0;
  int number = 0;
  const char* end = text->data() + text->size();
  return std::from_chars(text->data(), end, number).ptr == end ? number : 0;
}

/// Empty when the record is missing or can't be read.
template <class Record>
std::optional<Record> UserDataRecord(const BackendService::CombinedInfo& info, std::string_view key) try {
  const std::string* json = info.FindUserData(key);
  if (!json) return {};
  Record record;
  Engine::FromJsonText(record, *json);
  return record;
} catch (const std::exception&) {
  return {};
}

/// Merges another copy of the account's data into `info`: keeps the newer saved progress, the higher level,
/// the longer unlimited lives and the more advanced island upgrades. Returns whether `info` has changed.
bool TakeWhatIsAhead(const BackendService::CombinedInfo& other, BackendService::CombinedInfo& info) {
  using Upgrades = IslandUpgradeUserDataVO;
  constexpr const char *recordKey = UserData::titleKeyUserData,
                       *upgradesKey = UserData::titleKeyIslandUpgrades;
  bool hasTaken = false;
  const auto theirs = UserDataRecord<UserData::OnlineData>(other, recordKey);
  const auto ours = UserDataRecord<UserData::OnlineData>(info, recordKey);
  if (theirs && !info.FindUserData(recordKey)) {
    Vexo::SetValue(info.UserData, recordKey, {*other.FindUserData(recordKey)});
    hasTaken = true;
  } else if (theirs && ours) {
    const auto endOfLives = [](const UserData::OnlineData& record) {
      return Vexo::ParseDateTime(record.targetUnlimitedLivesDateTime);
    };
    UserData::OnlineData merged = theirs->savedAt > ours->savedAt ? *theirs : *ours;
    merged.currentLevel = std::max(theirs->currentLevel, ours->currentLevel);
    merged.targetUnlimitedLivesDateTime =
        (endOfLives(*theirs) > endOfLives(*ours) ? theirs : ours)->targetUnlimitedLivesDateTime;
    std::string json = Engine::ToJsonText(merged);
    hasTaken = json != Engine::ToJsonText(*ours);
    Vexo::SetValue(info.UserData, recordKey, {std::move(json)});
  }
  const auto theirUpgrades = UserDataRecord<Upgrades>(other, upgradesKey);
  const auto ourUpgrades = UserDataRecord<Upgrades>(info, upgradesKey);
  if (theirUpgrades &&
      (!info.FindUserData(upgradesKey) || (ourUpgrades && ourUpgrades->IsBehind(*theirUpgrades)))) {
    Vexo::SetValue(info.UserData, upgradesKey, {*other.FindUserData(upgradesKey)});
    hasTaken = true;
  }
  return hasTaken;
}

/// If a save is still waiting for the backend's answer, merges it into `info` and returns true.
bool TakeWaitingSave(const std::string& accountId, BackendService::CombinedInfo& info) {
  using Save = PlayFabSaveUserDataAndIslandProgressAction;
  const Save* save = ActionService::Instance().FindUnanswered<Save>(accountId);
  if (!save) return false;
  BackendService::CombinedInfo waiting;
  for (const auto& [key, value] : save->Record().data) Vexo::SetValue(waiting.UserData, key, {value});
  TakeWhatIsAhead(waiting, info);
  return true;
}

void WriteUserDataNumber(const char* key, int number) {
  ActionService::Instance().ExecuteImmediate(std::make_shared<PlayFabUpdateUserDataAction>(
      PlayFabUpdateUserDataVO{.data = {{key, std::to_string(number)}}}));
}
}  // namespace

/// The state that the steps of one login share.
struct BackendService::Login {
  LoginResult result;
  int changesBefore = 0;  // see InventoryAnswer
  bool forcePlayfabDataCopy = false;
  std::optional<AccountSwitch> accountSwitch{};
  int number = 0;
  bool backendCopyIsBehind = false;
  bool isMigrated = true;
};

void BackendService::SwitchToFacebookAccount(AccountSwitch change) {
  std::shared_ptr<LoginAction> login;
  if (change.accessToken.empty())
    login = std::make_shared<PlayFabLoginAndroidAction>(change.deviceId);
  else
    login = std::make_shared<PlayFabLoginFacebookAction>(change.accessToken);
  login->RegisterErrorEvent([this, change, login = login.get()](const std::string&) {
    loginOfOtherAccount.reset();
    const auto& tell =
        login->AccountIsUnknown() && change.onAccountNotFound ? change.onAccountNotFound : change.onFailed;
    if (tell) tell();
    ReLoginToPlayFab(/*showSpinner=*/false);  // the old session may have been lost meanwhile
  });
  const int changesBefore = ActionService::Instance().EndedInventoryChanges();
  login->OnDone().RegisterListener([this, change, changesBefore](const LoginResult& result) {
    if (change.onLoggedIn) change.onLoggedIn();
    LoggedIn(std::make_shared<Login>(Login{.result = result,
                                           .changesBefore = changesBefore,
                                           .forcePlayfabDataCopy = true,
                                           .accountSwitch = change}));
    DataCortexTrackingService::Instance().SendSessionStartBackgroundEvent();
  });
  loginOfOtherAccount = login;
  ActionService::Instance().ExecuteImmediate(login);
}

void BackendService::ReLoginToPlayFab(bool showSpinner) {
  if (!IsOnline() || IsOnlineAndLoggedIn()) return;
  if (!ServiceLocator::GetGameService()) {
    // A session that is lost while the game loads counts as a failed login. With `showSpinner`, the game has
    // just returned from a pause, and its login may still succeed.
    loginHasFailed |= !showSpinner;
    return;
  }
  if (!loginOfOtherAccount.expired()) return;  // a second login would bring the old account back
  if (std::exchange(isCurrentlyInTheProcessOfRelogin, true)) return;
  Vexo::SpinnerToken wait;
  if (showSpinner) wait = Vexo::LoadingScreen::Wait(BackendClient::RequestTimeoutMs / 1000);
  const auto end = [this, wait] { isCurrentlyInTheProcessOfRelogin = false; };
  const int changesBefore = ActionService::Instance().EndedInventoryChanges();
  SendLogin(
      [this, end, changesBefore](const LoginResult& result) {
        end();
        ReLoggedIn(result, changesBefore);
      },
      end);
}

/// If all attempts fail, WaitForLoginTimeout decides how to go on.
void BackendService::PlayfabLogin() {
  const int changesBefore = ActionService::Instance().EndedInventoryChanges();
  SendLogin(
      [this, changesBefore](const LoginResult& result) {
        LoggedIn(std::make_shared<Login>(Login{.result = result, .changesBefore = changesBefore}));
      },
      [this] { loginHasFailed = true; });
}

/// Logs in with the stored Facebook token if it belongs to the Facebook user who is linked to the account.
/// Otherwise, or if that fails, logs in with the device id.
void BackendService::SendLogin(std::function<void(const LoginResult&)> onDone, std::function<void()> onError,
                               bool mayUseFacebook) {
  const std::string& person = UserService().PlayFabFacebookId;
  const bool isLinked = HasFacebookToken() && !person.empty() && person == UserService().FacebookToken.userId;
  if (mayUseFacebook && isLinked) {
    const auto login = std::make_shared<PlayFabLoginFacebookAction>();
    login->OnDone().RegisterListener(onDone);
    login->RegisterErrorEvent([=, this, login = login.get()](const std::string&) {
      if (login->TokenWasRejected())
        UserService().ClearFacebookToken();
      else if (ActionService::Instance().FindUnanswered<PlayFabLinkAndroidAccountAction>(
                   UserService().PlayFabUserId()))
        return onError();  // the device id isn't linked yet and would create a new account
      SendLogin(onDone, onError, /*mayUseFacebook=*/false);
    });
    return ActionService::Instance().ExecuteImmediate(login);
  }
  const auto login = std::make_shared<PlayFabLoginAndroidAction>();
  login->OnDone().RegisterListener(std::move(onDone));
  login->RegisterErrorEvent([onError = std::move(onError)](const std::string&) { onError(); });
  ActionService::Instance().ExecuteImmediate(login);
}

void BackendService::TakeLogin(const LoginResult& result) {
  playFabPlayerInfo = result.InfoResultPayload;  // used until the player's data is imported
  ActionService::Instance().FollowAccount();
  UserService().OnPlayFabLogin(result);
  UserService().UpdatePlayFabPushToken();
  // If the player's record has no Facebook token, log out of Facebook. If the game was killed during a change
  // of account, the session may belong to another player.
  auto& social = Platform::Provided<Platform::ISocial>::Get();
  if (!HasFacebookToken() && social.CurrentToken()) social.LogOut();
  Platform::Provided<Platform::ICrashReports>::Get().SetUserIdentifier(result.PlayFabId);
  if (result.NewlyCreated) DataCortexTrackingService::Instance().SendOrganicInstallEvent();
}

void BackendService::LoggedIn(const LoginPtr& login) {
  login->number = ++newestLogin;
  TakeLogin(login->result);
  const auto flushed = [this, login](bool hasFlushed) {
    const int version = UserDataNumber(login->result.InfoResultPayload, UserData::titleKeyClientVersion);
    if (login->result.NewlyCreated || version > lastVersionToMigrate)
      ExecuteLiveOpsHooks(login, hasFlushed);
    else
      MigratePlayerData(login, hasFlushed);
  };
  // After a change of account, limit the wait for the queue: the spinner covers the game until the new
  // account's data is imported.
  if (login->accountSwitch)
    ActionService::Instance().FlushActionQueue(flushed, longestFlushOfSwitch);
  else
    ActionService::Instance().FlushActionQueue(flushed);
}

void BackendService::MigratePlayerData(const LoginPtr& login, bool hasFlushed) {
  CallLoginStep(
      login, "playerDataMigrationTo1006000", {},
      [this, login, hasFlushed](const ExecuteCloudScriptResult& result) {
        login->isMigrated = result.Error.empty();
        login->forcePlayfabDataCopy = true;
        ExecuteLiveOpsHooks(login, hasFlushed);
      },
      [this, login](const PlayFabError& error) {
        login->isMigrated = false;
        LoginStepFailed(login, error);
      });
}

/// Lets the backend run its live-ops hooks. If they have changed the player's data, or if
/// "forceUserDataReturn" is set, the answer contains this data.
void BackendService::ExecuteLiveOpsHooks(const LoginPtr& login, bool hasFlushed) {
  const int changesBefore = ActionService::Instance().EndedInventoryChanges();
  const auto takeInfo = [this, login, hasFlushed, changesBefore](const ExecuteCloudScriptResult& result) {
    if (!result.Text().empty()) try {
        CombinedInfo info = ActionHelper::Read<LiveOpsHooksResult>(result).InfoResultPayload.value();
        // After the login, an old save in the queue may have overwritten newer data from another device. The
        // answer to the login still contains that data.
        login->backendCopyIsBehind = hasFlushed && TakeWhatIsAhead(login->result.InfoResultPayload, info);
        login->result.InfoResultPayload = std::move(info);
        login->changesBefore = changesBefore;
        login->forcePlayfabDataCopy = true;
      } catch (const std::exception& fault) {
        Platform::ReportCrash("executeLiveOpsHooks failed", fault.what(), Engine::StackOfThrow());
      }
    AfterLogin(login);
  };
  const auto failed = [this, login, hasFlushed](const PlayFabError& error) {
    // Continue with the data from the login. On the backend, an old save in the queue may have overwritten
    // this data, so AfterLogin must upload it again.
    login->backendCopyIsBehind = hasFlushed;
    if (IsPlayerAllowedToPlayOffline()) return AfterLogin(login);
    LoginStepFailed(login, error);
  };
  CallLoginStep(login, "executeLiveOpsHooks",
                {{"forceUserDataReturn", hasFlushed || login->forcePlayfabDataCopy}}, takeInfo, failed);
}

/// The queue doesn't handle this call, so this function repeats it after a temporary failure.
void BackendService::CallLoginStep(const LoginPtr& login, const char* function, const Engine::Json& parameter,
                                   BackendClient::OnScriptResult onResult, BackendClient::OnError onError,
                                   int retries) {
  const auto failed = [=, this](const PlayFabError& error) {
    if (login->number != newestLogin) return;
    if (retries == 0 || !error.IsTemporary()) return onError(error);
    Vexo::ServiceLocator::GetRoutineService()->ExecuteWithDelay(
        [=, this] { CallLoginStep(login, function, parameter, onResult, onError, retries - 1); },
        secondsToNextTry);
  };
  BackendClient::Instance().ExecuteCloudScript(function, parameter, onResult, failed);
}

/// If the loading bar is still shown, reports the error. Otherwise, ignores the error, and continues with the
/// data that the login has returned.
void BackendService::LoginStepFailed(const LoginPtr& login, const PlayFabError& error) {
  if (login->accountSwitch || hasFinishedLoading) return AfterLogin(login);
  GoToErrorState(error.ToString());
}

void BackendService::AfterLogin(const LoginPtr& login) {
  if (login->number != newestLogin) return;
  CombinedInfo& info = login->result.InfoResultPayload;
  login->backendCopyIsBehind |= TakeWaitingSave(login->result.PlayFabId, info);
  if (login->isMigrated && UserDataNumber(info, UserData::titleKeyClientVersion) < clientVersion)
    WriteUserDataNumber(UserData::titleKeyClientVersion, clientVersion);
  SaveAcceptedTermsOfServiceVersion(info);
  // If the player is already in the game, don't overwrite newer progress.
  const bool force = login->accountSwitch || (login->forcePlayfabDataCopy && !hasFinishedLoading);
  ProcessPlayerCombinedInfoResultPayload(
      info, force,
      {.changesBefore = login->changesBefore, .isOfNewAccount = login->accountSwitch.has_value()});
  if (login->backendCopyIsBehind) UserService().SaveUserData();
  // Request the drop tables first, so that they arrive before the loading bar closes. The bar doesn't wait
  // for them.
  UpdateDropTableList();
  UpdateCatalog();
  UpdateVirtualCurrencyDetails();
  if (HasFacebookToken() && IsOnline()) {
    UserService().UpdateFacebookToken(UserService().FacebookToken);
    UserService().LoginToFacebook();
  }
  FetchTuningData();
  if (login->result.NewlyCreated) {
    UserService().WhatsNewVersionDisplayed = clientVersion;
    LivesService::Instance().Lives.Set(LivesService::Instance().MaxLives());
  }
  UpdateProgress(StartStep::AfterLogin);
  if (login->accountSwitch && login->accountSwitch->onImported) login->accountSwitch->onImported(info);
}

void BackendService::SaveAcceptedTermsOfServiceVersion(const CombinedInfo& info) {
  const auto local = static_cast<int>(Engine::Settings::Int(acceptedTermsKey));
  const int onBackend = UserDataNumber(info, UserData::titleKeyAcceptedTermsOfServiceVersion);
  if (local < onBackend) Engine::Settings::SetInt(acceptedTermsKey, onBackend);
  if (local <= onBackend) return;
  EventTrigger::CheckEventTrigger(EventTriggerEnum::TermsOfServiceAccepted);
  WriteUserDataNumber(UserData::titleKeyAcceptedTermsOfServiceVersion, local);
}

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

/// Does less than LoggedIn, as the game is already running: doesn't wait for the queue, and skips migration
/// and hooks.
void BackendService::ReLoggedIn(const LoginResult& result, int changesBefore) {
  TakeLogin(result);
  ProcessPlayerCombinedInfoResultPayload(result.InfoResultPayload, /*forcePlayfabDataCopy=*/false,
                                         {.changesBefore = changesBefore});
  if (ActionService::Instance().IsInQueue<PlayFabSaveUserDataAndIslandProgressAction>())
    UserService().SaveUserData();  // replaces the queued save, which lacks the imported data
  if (HasFacebookToken() && IsOnline()) UserService().LoginToFacebook();
}

bool BackendService::HasFacebookToken() const { return !UserService().FacebookToken.tokenString.empty(); }

}  // namespace QIV::Backend
