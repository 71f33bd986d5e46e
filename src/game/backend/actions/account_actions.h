// Logs in, and links further identities to the account.
#pragma once
#include "game/backend/actions/action_records.h"
#include "game/backend/queue/action_factory.h"
#include "game/player/records/play_fab_models.h"

namespace com::kvib::qiv::action {

/// The result includes the player's combined info. If `credential` is empty, uses the player's own device id
/// or token.
class LoginAction : public QIV::Backend::ActionBase<PlayFab::LoginResult> {
 public:
  explicit LoginAction(std::string credential = {}) : credential(std::move(credential)) { retry = retries; }
  bool NeedsPlayFabLogin() const override { return false; }
  bool Prioritize() const override { return true; }
  bool IsStandalone() const override { return true; }
  bool IsReadOnly() const override { return true; }
  void OnTimeout() override;
  /// Whether the login failed because the account doesn't exist.
  bool AccountIsUnknown() const { return accountIsUnknown; }

 protected:
  void OnClear() override { retry = retries; }
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
  void SendDeviceLogin(std::string_view operation, const char* idKey);
  void SendLogin(std::string_view operation, Engine::Json request);

  const std::string credential;
  bool accountIsUnknown = false;

 private:
  static constexpr int retries = 2;
};

/// Creates the account if there is none, as every device login does. Tries three times at most.
class PlayFabLoginAndroidAction : public LoginAction {
 public:
  using LoginAction::LoginAction;

 private:
  void Send() override { SendDeviceLogin("LoginWithAndroidDeviceID", "AndroidDeviceId"); }
};

class PlayFabLoginIOSAction : public LoginAction {
 public:
  using LoginAction::LoginAction;
  void OnTimeout() override;

 private:
  void Send() override { SendDeviceLogin("LoginWithIOSDeviceID", "DeviceId"); }
};

/// Never creates an account. Tries twice at most, and only once if the token is rejected.
class PlayFabLoginFacebookAction : public LoginAction {
 public:
  using LoginAction::LoginAction;
  void OnTimeout() override;
  /// After an error: whether the backend has rejected the token, so that no later login can succeed with it.
  bool TokenWasRejected() const { return tokenWasRejected; }

 private:
  void Send() override;
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
  void FailWithoutRetry(const std::string& text);
  bool tokenWasRejected = false;
};

/// Listeners for errors get the backend's error code as text, such as "1012" for an account that is already
/// linked to another player.
template <class VO>
class LinkAction : public QIV::Backend::PersistedAction<VO> {
 public:
  using QIV::Backend::PersistedAction<VO>::PersistedAction;
  bool IsStandalone() const override { return true; }

 protected:
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override {
    if (error.IsSessionLost()) this->RenewSession();
    this->Fail(std::to_string(static_cast<int>(error.Error)));
  }
};

class PlayFabLinkAndroidAccountAction : public LinkAction<vo::PlayFabLinkAndroidAccountVO> {
 public:
  using LinkAction::LinkAction;

 private:
  void Send() override;
};

class PlayFabLinkIOSAccountAction : public LinkAction<vo::PlayFabLinkIOSAccountVO> {
 public:
  using LinkAction::LinkAction;

 private:
  void Send() override;
};

class PlayFabLinkFacebookAccountAction : public LinkAction<vo::PlayFabLinkFacebookAccountVO> {
 public:
  using LinkAction::LinkAction;

 private:
  void Send() override;
};

/// What logins and pulls ask for: inventory, currencies, account, user data and title data.
Engine::Json InfoRequestParameters();

}  // namespace com::kvib::qiv::action
