// UserService: login to Facebook, logout, and the stored token.
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_factory.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/player/social/facebook_actions.h"
#include "game/player/social/social_account.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/ui/loading_screen.h"

namespace QIV::Backend {

using Social = Platform::Provided<Platform::ISocial>;

namespace {
std::string ToIsoTime(std::int64_t milliseconds) {
  return Vexo::ToIso8601(Vexo::DateTime(std::chrono::milliseconds(milliseconds)));
}

std::int64_t ToMilliseconds(const std::string& text) {
  return Vexo::ParseDateTime(text).time_since_epoch().count();
}
}  // namespace

/// Logs in to Facebook. If this Facebook account is already linked to the backend account, calls `onDone`.
/// Otherwise, links the two and then calls `afterLinking`.
void UserService::LoginToFacebook(Action onDone, Action afterLinking, Vexo::SpinnerToken spinner) {
  // Linking needs a session, and there is none if the game was started offline.
  if (auto* backend = ServiceLocator::GetBackendService()) backend->ReLoginToPlayFab(/*showSpinner=*/false);
  const auto login =
      ActionFactory::CreateActionForVO(FacebookLoginVO{.accessToken = Social::Get().CurrentToken()});
  login->RegisterErrorEvent([](const std::string&) {
    SocialAccount::ShowError();
    DataCortexTrackingService::Instance().SendFacebookAccountLinkStatusEvent(false);
  });
  login->OnDone().RegisterListener([=, this](const Platform::SocialToken& token) {
    UpdateFacebookToken(token);
    const bool isLinked = PlayFabFacebookId == token.userId;
    if (!isLinked)
      LinkAfterLogin(token, afterLinking, spinner);
    else if (onDone)
      onDone();
  });
  ActionService::Instance().ExecuteImmediate(login);
}

/// If linking fails, the next login tries again. The player sees an error only while waiting behind
/// `spinner`.
void UserService::LinkAfterLogin(const Platform::SocialToken& token, const Action& afterLinking,
                                 const Vexo::SpinnerToken& spinner) {
  // PlayFabFacebookId is set again when linking succeeds. Until then, the game must not log in with the new
  // token, even if it is restarted.
  PlayFabFacebookId.clear();
  const auto* backend = ServiceLocator::GetBackendService();
  if (backend && backend->IsOnlineAndLoggedIn())
    // Use a new spinner, as the old one may have timed out.
    SocialAccount::Instance().LinkFacebookAccount(
        token, afterLinking,
        spinner ? Vexo::LoadingScreen::HoldSpinner(SocialAccount::linkTimeout) : spinner);
  else if (spinner)
    SocialAccount::ShowError();
}

void UserService::LogoutFromFacebook(Action onDone) {
  // Without a login to the backend, ExecuteImmediate only queues the logout. So log in again first.
  if (auto* backend = ServiceLocator::GetBackendService()) backend->ReLoginToPlayFab(/*showSpinner=*/false);
  const auto logout = std::make_shared<FacebookLogoutAction>();
  logout->RegisterErrorEvent([](const std::string&) { SocialAccount::ShowError(); });
  // The spinner shows until the callback that holds it is deleted.
  logout->RegisterOnDoneCallback([=, this, spinner = Vexo::LoadingScreen::HoldSpinner()] {
    ClearFacebookToken();
    SaveUserData({.onlySaveOffline = true, .deferred = true});
    if (onDone) onDone();
  });
  ActionService::Instance().ExecuteImmediate(logout);
}

/// Also logs out, so that the Facebook client forgets the token, too.
void UserService::ClearFacebookToken() {
  Social::Get().LogOut();
  FacebookToken.Clear();
  PlayFabFacebookId.clear();
}

/// Copies the token from the Facebook client to the player's record.
void UserService::UpdateFacebookToken(const Platform::SocialToken& token) {
  FacebookToken = {.permissions = token.permissions,
                   .expirationTimestamp = ToIsoTime(token.expirationTime),
                   .tokenString = token.tokenString,
                   .userId = token.userId,
                   .lastRefresh = token.lastRefresh ? ToIsoTime(*token.lastRefresh) : ""};
}

/// Copies the token from the player's record to the Facebook client.
void UserService::UpdateFacebookToken(const SerializableFacebookAccessToken& stored) {
  if (stored.tokenString.empty()) return;
  Platform::SocialToken token{.tokenString = stored.tokenString,
                              .userId = stored.userId,
                              .expirationTime = ToMilliseconds(stored.expirationTimestamp),
                              .permissions = stored.permissions};
  if (!stored.lastRefresh.empty()) token.lastRefresh = ToMilliseconds(stored.lastRefresh);
  Social::Get().SetCurrentToken(std::move(token));
}

}  // namespace QIV::Backend
