/*
 * Turns an app link into friends' requests, sends and deletes requests, and caches pictures and
 * first names by Facebook id. The ids in a link pass from ProcessAppLink to HandleAppLink, which
 * fetches each request, and on to HandleAppRequest, which hands a valid one to the listeners of
 * OnAppRequestProcessed. Answers arrive through callbacks. The getters only read the caches, so
 * the matching Load method must have been called and answered first.
 */
#include "game/services/social/facebook_service.h"

#include "game/player/user_service/user_service.h"
#include "game/services/social/app_link.h"
#include "platform/service_settings.h"

namespace com::kvib::lib::facebook {

using Platform::ISocial, Platform::SocialResult;

namespace {
ISocial& Client() { return Platform::Provided<ISocial>::Get(); }
const std::string& OwnId() { return QIV::Backend::UserService::Instance().PlayFabFacebookId; }

/// Empty if the request can't be read, or if the sender's id in its data is wrong.
std::optional<qiv::vo::FbAppRequestVO> ReadAppRequest(const SocialResult& result) {
  if (result.Value("data").empty()) return {};
  qiv::vo::FbAppRequestVO request;
  try {
    Engine::FromJsonText(request, result.Value("data"));
  } catch (const std::exception&) {
    return {};
  }
  // The data was written on the sender's device, so its `fbId` must match the `from.id` of the
  // result. The digit test also rejects the case in which both are empty and thus equal.
  if (!IsGraphId(request.fbId) || request.fbId != result.Value("from.id")) return {};
  return request;
}
}  // namespace

void FacebookService::InitializeOrActivateFacebook() {
  const std::string appId = Platform::ServiceSettings::Text("social_app_id", "pufflewick");
  if (appId.empty()) return;
  // Also runs as the callback of Initialize, so it tests again whether the client has started.
  const auto activate = [this] {
    if (!Client().IsInitialized()) return;
    Client().ActivateApp();
    ProcessAppLink();
  };
  Client().IsInitialized() ? activate() : Client().Initialize(appId, {this, activate});
}

bool FacebookService::IsLoggedIn() const { return Client().CurrentToken().has_value(); }

// ---- requests

void FacebookService::ProcessAppLink() {
  if (Client().IsInitialized())
    Client().GetAppLink({this, [this](const std::string& url) { HandleAppLink(url); }});
}

/// Fetches the friends' requests that the link names. The link may contain an access token, so only its ids
/// are logged.
void FacebookService::HandleAppLink(const std::string& url) {
  const std::vector<std::string> requestIds = RequestIdsOfAppLink(url);
  // Tested before the account, so that a link without requests raises no warning.
  if (requestIds.empty()) return;
  if (!IsGraphId(OwnId())) {  // the player isn't connected to Facebook
    ShowNeedToConnectToFacebookWarning = true;
    return OnNeedToBeConnectedToFacebook.CallListeners();
  }
  // Each callback keeps its own copy of the id, as `requestIds` is gone once this method returns.
  for (const std::string& id : requestIds) {
    Engine::Log::Info("FacebookService.ProcessAppLink request id: " + id);
    // Facebook stores a request under its id and that of the player who got it.
    Client().Graph('/' + id + '_' + OwnId(), ISocial::Method::Get,
                   {this, [this, id](const SocialResult& result) { HandleAppRequest(id, result); }});
  }
}

/// If the download has failed, keeps the request for a later try. If the downloaded data is invalid, deletes
/// the request.
void FacebookService::HandleAppRequest(const std::string& requestId, const SocialResult& result) {
  if (!result.Succeeded())
    return Engine::Log::Warning("the request " + requestId + " could not be fetched: " + result.error);
  const auto request = ReadAppRequest(result);
  Engine::Log::Info("FacebookService.ProcessAppLink fbAppRequest: " + (request ? request->ToString() : ""));
  request ? OnAppRequestProcessed.CallListeners(requestId, *request) : DeleteAppRequest(requestId);
}

/// On the receiver's device, ReadAppRequest checks the sender's id in `fbId`.
std::string FacebookService::AppRequestData(std::string_view type) {
  // `fbId` must be all digits, or HandleAppRequest on the receiver's device deletes the request as
  // invalid.
  const auto& user = QIV::Backend::UserService::Instance();
  return Engine::ToJsonText(qiv::vo::FbAppRequestVO{
      .type = std::string(type), .fbId = user.FacebookToken.userId, .pfId = user.PlayFabUserId()});
}

void FacebookService::AppRequest(Platform::SocialRequest request, AppRequestCallbacks callbacks) {
  const auto callMatchingCallback = [callbacks = std::move(callbacks)](const SocialResult& result) {
    // Tested first, so a cancelled request counts as cancelled even if it also carries an error.
    // At most one callback runs. Each may be empty, and calling an empty std::function would
    // throw.
    if (result.cancelled) {
      if (callbacks.onCancel) callbacks.onCancel();
    } else if (result.error.empty()) {
      if (callbacks.onDone) callbacks.onDone(result);
    } else if (callbacks.onError) {
      callbacks.onError(result.error);
    }
  };
  Client().SendRequest(request, {this, callMatchingCallback});
}

void FacebookService::DeleteAppRequest(const std::string& requestId) {
  // Uses the same path as HandleAppLink, which needs both ids. Without a valid own id, nothing is
  // deleted.
  if (IsGraphId(requestId) && IsGraphId(OwnId()))
    Client().Graph('/' + requestId + '_' + OwnId(), ISocial::Method::Delete);
}

// ---- pictures and names

void FacebookService::LoadAndCachedProfilePictures(const std::vector<std::string>& facebookIds, int size) {
  // With a size of 128 and the id 42, the whole path is "/42/picture?width=128&height=128".
  const std::string path = "/picture?width=" + std::to_string(size) + "&height=" + std::to_string(size);
  for (const std::string& id : facebookIds) {
    if (!IsGraphId(id) || profilePictureCache.contains(id)) continue;
    const auto cachePicture = [this, id](const SocialResult& result) {
      // A failed load caches nothing, so a later call tries again. If two loads of one id overlap,
      // try_emplace keeps the first picture.
      if (result.Succeeded() && result.picture) profilePictureCache.try_emplace(id, result.picture);
    };
    Client().Graph('/' + id + path, ISocial::Method::Get, {this, cachePicture});
  }
}

void FacebookService::LoadFirstNamesBasedOnIds(const std::vector<std::string>& facebookIds) {
  for (const std::string& id : facebookIds) {
    if (!IsGraphId(id) || fbNameCache.contains(id)) continue;
    const auto cacheName = [this, id](const SocialResult& result) {
      // An empty list is skipped because front() would be undefined on it. The name then stays
      // uncached, and a later call asks again.
      if (result.Succeeded() && !result.list.empty()) fbNameCache.try_emplace(id, result.list.front());
    };
    Client().Graph('/' + id + "/first_name", ISocial::Method::Get, {this, cacheName});
  }
}

Engine::Asset<Engine::Sprite> FacebookService::GetProfilePicture(std::string_view facebookId) const {
  // The map's std::less<> lets find take the string_view without building a std::string.
  const auto found = profilePictureCache.find(facebookId);
  return found == profilePictureCache.end() ? nullptr : found->second;
}

std::string FacebookService::GetFbFirstNameById(std::string_view facebookId) const {
  const auto found = fbNameCache.find(facebookId);
  // Returns a copy of the name, or an empty string until it is loaded.
  return found == fbNameCache.end() ? "" : found->second;
}

}  // namespace com::kvib::lib::facebook
