// Logging in, and giving the account further identities to log in with.
#pragma once
#include "game/backend/actions/action_records.h"
#include "game/backend/queue/action_factory.h"
#include "game/player/records/play_fab_models.h"

namespace com::kvib::qiv::action {

/// The result carries the combined player info. Without a credential it takes the one of the player's record.
class LoginAction : public QIV::Backend::ActionBase<PlayFab::LoginResult> {
 public:
  explicit LoginAction(std::string credential = {}) : credential(std::move(credential)) { retry = retries; }
  bool NeedsPlayFabLogin() const override { return false; }
  bool Prioritize() const override { return true; }
  bool IsStandalone() const override { return true; }
  bool IsReadOnly() const override { return true; }
  void OnTimeout() override;
  /// After an error: there is none, and this login makes none.
  bool AccountIsUnknown() const { return accountIsUnknown; }

 protected:
  void OnClear() override { retry = retries; }
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
  bool SendDeviceLogin(std::string_view operation, const char* idKey);
  bool SendLogin(std::string_view operation, Engine::Json request);

  const std::string credential;
  bool accountIsUnknown = false;

 private:
  static constexpr int retries = 2;
};

/// A device login makes the account if there is none. It is sent three times at most.
class PlayFabLoginAndroidAction : public LoginAction {
 public:
  using LoginAction::LoginAction;

 private:
  bool Send() override { return SendDeviceLogin("LoginWithAndroidDeviceID", "AndroidDeviceId"); }
};

class PlayFabLoginIOSAction : public LoginAction {
 public:
  using LoginAction::LoginAction;
  void OnTimeout() override;

 private:
  bool Send() override { return SendDeviceLogin("LoginWithIOSDeviceID", "DeviceId"); }
};

/// Never makes an account. It is sent twice at most, and once if the token is rejected.
class PlayFabLoginFacebookAction : public LoginAction {
 public:
  using LoginAction::LoginAction;
  void OnTimeout() override;
  /// After an error: the backend has rejected the token, which no later login will change.
  bool TokenWasRejected() const { return tokenWasRejected; }

 private:
  bool Send() override;
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
  bool tokenWasRejected = false;
};

/// The error text is the backend's error code, "1012", so that the caller can tell conflicts apart.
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
  bool Send() override;
};

class PlayFabLinkIOSAccountAction : public LinkAction<vo::PlayFabLinkIOSAccountVO> {
 public:
  using LinkAction::LinkAction;

 private:
  bool Send() override;
};

class PlayFabLinkFacebookAccountAction : public LinkAction<vo::PlayFabLinkFacebookAccountVO> {
 public:
  using LinkAction::LinkAction;

 private:
  bool Send() override;
};

/// What logins and pulls ask for: inventory, currencies, account, user data and title data.
Engine::Json InfoRequestParameters();

}  // namespace com::kvib::qiv::action
