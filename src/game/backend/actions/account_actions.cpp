/*
 * Sends the requests that log a player in or link a further identity, and decides how often a
 * failed login is repeated. Device and Facebook logins meet in SendLogin, which completes the
 * request and turns the reply into a LoginResult. Both count down the same field, retry, but with
 * different meanings, so their limits differ. The link actions build their requests from their
 * records.
 */
#include "game/backend/actions/account_actions.h"

#include <nlohmann/json.hpp>

#include "game/backend/queue/action_helper.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"

namespace com::kvib::qiv::action {

using Engine::Json;
using QIV::Backend::PlayFabError;
using QIV::Backend::UserService;

namespace {
// Links are persisted actions with a record each; logins aren't, so they don't appear here.
const util::ActionFactory::Registered<vo::PlayFabLinkAndroidAccountVO, vo::PlayFabLinkIOSAccountVO,
                                      vo::PlayFabLinkFacebookAccountVO>
    persistedLinks;

constexpr int badRequest = 400;

std::string GivenOrStoredToken(const std::string& givenToken) {
  return givenToken.empty() ? UserService::Instance().FacebookToken.tokenString : givenToken;
}
}  // namespace

Json InfoRequestParameters() {
  return {{"GetUserInventory", true},
          {"GetUserVirtualCurrency", true},
          {"GetUserAccountInfo", true},
          {"GetUserData", true},
          {"GetTitleData", true}};
}

/// `retry` is the number of retries that are left.
void LoginAction::OnPlayFabError(const PlayFabError& error) {
  // Starting from 2, the first two errors each use up one retry and send again; the third finds 0
  // and fails.
  if (retry == 0) return Fail(error.ErrorMessage);
  --retry;
  Retry();
}

void LoginAction::OnTimeout() {
  // Timeouts and errors share the counter: after two errors, the first timeout already gives up.
  if (retry == 0) return GiveUp();
  --retry;
  Retry();
}

/// `idKey` is the request's name for the device id.
void LoginAction::SendDeviceLogin(std::string_view operation, const char* idKey) {
  const std::string& deviceId = credential.empty() ? UserService::Instance().DeviceId() : credential;
  SendLogin(operation, {{idKey, deviceId}, {"CreateAccount", true}});
}

void LoginAction::SendLogin(std::string_view operation, Json request) {
  // Added here so that callers pass only what differs between the logins.
  request["TitleId"] = QIV::Backend::BackendSettings::Instance().PlayFabTitleId();
  request["InfoRequestParameters"] = InfoRequestParameters();
  Call(operation, std::move(request),
       [this](const Json& data) { Succeed(util::ActionHelper::Read<PlayFab::LoginResult>(data)); });
}

void PlayFabLoginIOSAction::OnTimeout() {
  // Listeners hear of a timeout only when no retry is left, and before the base method gives up.
  if (retry == 0) OnTimedOut.CallListeners();
  LoginAction::OnTimeout();
}

void PlayFabLoginFacebookAction::OnTimeout() {
  // Counts down before the check, unlike the base class: from 2, the first timeout leaves 1 and
  // retries, the second leaves 0 and gives up.
  --retry;
  if (retry > 0) return Retry();
  retry = 0;  // else GiveUp would keep the listeners
  GiveUp();
}

void PlayFabLoginFacebookAction::Send() {
  // As no account is created, an unknown one comes back as an error, which OnPlayFabError records
  // in accountIsUnknown.
  SendLogin("LoginWithFacebook", {{"AccessToken", GivenOrStoredToken(credential)}, {"CreateAccount", false}});
}

/// `retry` is the number of attempts that are left.
void PlayFabLoginFacebookAction::OnPlayFabError(const PlayFabError& error) {
  // Both flags are set before any failure is reported, and each further error overwrites them.
  tokenWasRejected = error.HttpCode == badRequest;
  accountIsUnknown = error.Error == QIV::Backend::PlayFabErrorCode::AccountNotFound;
  --retry;
  const bool hasAttemptsLeft = retry > 0;
  if (tokenWasRejected || !hasAttemptsLeft) return FailWithoutRetry(error.ErrorMessage);
  Retry();
}

void PlayFabLoginFacebookAction::FailWithoutRetry(const std::string& text) {
  retry = 0;
  SetTimeout(/*seconds=*/10);  // only stored: it has no effect on requests
  Fail(text);
}

/// Without a device id, calls the error listeners and throws.
void PlayFabLinkAndroidAccountAction::Send() {
  if (record.deviceId.empty()) {
    // Listeners come first because the throw leaves the method before a request is sent, so no
    // reply could reach them.
    onError.CallListeners("PlayFabLinkAndroidAccountVO.Execute() needs the deviceId to be set! ");
    throw std::invalid_argument("PlayFabLinkAndroidAccountVO.Execute() needs the deviceId to be set!");
  }
  Call("LinkAndroidDeviceID", {{"AndroidDeviceId", record.deviceId}}, [this](const Json&) { Succeed(); });
}

/// Without a device id, calls the error listeners and throws.
void PlayFabLinkIOSAccountAction::Send() {
  if (record.deviceId.empty()) {
    onError.CallListeners("PlayFabLinkIOSAccountAction.Execute() needs the deviceId to be set!");
    throw std::invalid_argument("PlayFabLinkIOSAccountAction2.Execute() needs the deviceId to be set!");
  }
  Call("LinkIOSDeviceID", {{"DeviceId", record.deviceId}}, [this](const Json&) { Succeed(); });
}

void PlayFabLinkFacebookAccountAction::Send() {
  // Looked up at each send, so a record without a token uses the one stored at that moment.
  const std::string token = GivenOrStoredToken(record.accessToken);
  if (token.empty())
    throw std::invalid_argument(
        GetName() + ".Execute() needs the access token to be set! Call .SetToken(string token) first!");
  Call("LinkFacebookAccount", {{"AccessToken", token}}, [this](const Json&) { Succeed(); });
}

}  // namespace com::kvib::qiv::action
