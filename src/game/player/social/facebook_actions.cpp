#include "game/player/social/facebook_actions.h"

#include "game/backend/queue/action_service.h"
#include "game/core/time/time_provider_service.h"
#include "game/player/user_service/user_service.h"

namespace com::kvib::qiv::action {

using Platform::ISocial, Platform::SocialResult;

namespace {
constexpr std::chrono::days refreshBeforeExpiration{14};

ISocial& SocialClient() { return Platform::Provided<ISocial>::Get(); }

std::chrono::milliseconds TimeLeft(const std::optional<Platform::SocialToken>& token) {
  if (!token || token->tokenString.empty()) return {};
  return Vexo::DateTime(std::chrono::milliseconds(token->expirationTime)) - QIV::ServerNow();
}

/// Returns a listener that calls `onResult`, and keeps the action alive until then.
ISocial::Then ListenerFor(QIV::Backend::ActionBaseGeneric& action,
                          std::function<void(const SocialResult&)> onResult) {
  return {&service::ActionService::Instance(),
          [keptAlive = action.shared_from_this(),
           onResult = std::move(onResult)](const SocialResult& result) { onResult(result); }};
}
}  // namespace

/// Succeeds with a token that is still valid. If there is none, the player has to log in.
void FacebookLoginAction::Send() {
  const bool hadValidToken = TimeLeft(SocialClient().CurrentToken()).count() > 0;
  if (!hadValidToken) RestoreLostToken();
  const auto token = SocialClient().CurrentToken();
  if (TimeLeft(token).count() <= 0) return LogIn();
  // Refresh a token that was just restored, or that expires soon.
  if (!hadValidToken || TimeLeft(token) < refreshBeforeExpiration) StartTokenRefresh();
  Succeed(*token);  // doesn't wait for the refresh, as this token is still valid
}

/// The Facebook client may have lost its token since this action was created. Then this gives the client the
/// copy from the player's record.
void FacebookLoginAction::RestoreLostToken() {
  auto& user = QIV::Backend::UserService::Instance();
  const bool hadTokenAtCreation = TimeLeft(record.accessToken).count() > 0;
  if (hadTokenAtCreation) user.UpdateFacebookToken(user.FacebookToken);
}

void FacebookLoginAction::LogIn() {
  const auto finishLogin = [this](const SocialResult& result) {
    const auto token = SocialClient().CurrentToken();
    if (!result.Succeeded() || !token) {
      SocialClient().LogOut();  // the login may have worked, but its answer was lost
      return Fail(result.error);
    }
    QIV::Backend::UserService::Instance().UpdateFacebookToken(*token);
    Succeed(*token);
  };
  SocialClient().LogIn(record.permissions, ListenerFor(*this, finishLogin));
}

/// Extends the time for which the token is valid. If that fails, the next login tries again.
void FacebookLoginAction::StartTokenRefresh() {
  const auto refresh = std::make_shared<FacebookRefreshTokenAction>();
  refresh->OnDone().RegisterListener([](const SocialResult& result) {
    const auto& token = SocialClient().CurrentToken();
    if (result.Succeeded() && token) QIV::Backend::UserService::Instance().UpdateFacebookToken(*token);
  });
  service::ActionService::Instance().ExecuteImmediate(refresh);
}

void FacebookRefreshTokenAction::Send() {
  SocialClient().RefreshToken(ListenerFor(*this, [this](const SocialResult& result) {
    result.error.empty() ? Succeed(result) : Fail(result.error);
  }));
}

void FacebookLogoutAction::Send() {
  if (SocialClient().CurrentToken()) {
    SocialClient().LogOut();
    Succeed();
  } else {
    Fail("Not logged in to facebook!");
  }
}

void FacebookProfileAction::Send() {
  SocialClient().Graph("/me?fields=first_name", ISocial::Method::Get,
                       ListenerFor(*this, [this](const SocialResult& result) {
                         if (result.Succeeded())
                           QIV::Backend::UserService::Instance().FacebookName = result.Value("first_name");
                         EndSilently();
                       }));
}

}  // namespace com::kvib::qiv::action
