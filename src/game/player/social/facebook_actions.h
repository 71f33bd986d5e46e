// The calls to Facebook that run through the action queue.
#pragma once
#include "game/backend/queue/action_base.h"
#include "platform/social/social.h"

namespace com::kvib::qiv::action {

class FacebookLoginAction;

namespace vo {
/// Never stored: it holds a token.
struct FacebookLoginVO {
  using Action = FacebookLoginAction;
  std::vector<std::string> permissions{"public_profile", "email", "user_friends"};
  std::optional<Platform::SocialToken> accessToken{};
};
}  // namespace vo

/// Uses the current token while it is valid, and refreshes it shortly before it expires. Without a valid
/// token, the player has to log in.
class FacebookLoginAction : public QIV::Backend::ActionBase<Platform::SocialToken> {
 public:
  explicit FacebookLoginAction(vo::FacebookLoginVO record = {}) : record(std::move(record)) {}
  bool IsStandalone() const override { return true; }
  bool NeedsPlayFabLogin() const override { return false; }

 private:
  void Send() override;
  void RestoreLostToken();
  void LogIn();
  void StartTokenRefresh();

  vo::FacebookLoginVO record;
};

class FacebookRefreshTokenAction : public QIV::Backend::ActionBase<Platform::SocialResult> {
 public:
  bool IsStandalone() const override { return true; }
  bool NeedsPlayFabLogin() const override { return false; }

 private:
  void Send() override;
};

class FacebookLogoutAction : public QIV::Backend::ActionBase<> {
 public:
  bool IsStandalone() const override { return true; }

 private:
  void Send() override;
};

/// Fetches the player's first name, and stores it as UserService::FacebookName.
class FacebookProfileAction : public QIV::Backend::ActionBase<> {
  void Send() override;
};

}  // namespace com::kvib::qiv::action
