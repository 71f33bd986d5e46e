// Links the player's Facebook account to the backend account. If one of them is already linked to another
// account, asks the player what to do.
#pragma once
#include "game/backend/backend_service.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/singleton.h"
#include "game/player/social/i_account_screens.h"
#include "platform/social/social.h"

namespace QIV::Backend {

/// Used by UserService::LoginToFacebook. While the player chooses between two accounts, the game is not
/// connected to Facebook. The device keeps the old account's data until the login to the other account has
/// succeeded.
class SocialAccount : public Vexo::Singleton<SocialAccount> {
 public:
  using Token = Platform::SocialToken;
  using Action = std::function<void()>;

  void SetScreens(Engine::Ref<IAccountScreens> accountScreens) { screens = accountScreens; }
  static void ShowError();

  /// The longest time in seconds that linking can take, including a second try.
  static constexpr float linkTimeout = 2 * BackendClient::RequestTimeoutMs / 1000 + 1;
  /// If linking fails, the next login tries again. An error is shown only while the player is waiting.
  void LinkFacebookAccount(const Token& token, const Action& afterLinking, Vexo::SpinnerToken spinner = {});
  /// Pays the reward for the account's first link to Facebook, but only once. Also called at each start and
  /// login, in case the link's answer was lost, or the rewards weren't loaded yet.
  void PayLinkReward();
  /// Offers to switch to the backend account that the Facebook account is linked to.
  void HandleFacebookAccountAlreadyClaimedByDifferentPlayfabAccount(const Token& token,
                                                                    const Action& afterLinking);
  /// Offers to switch to the backend account that the new Facebook account is linked to. If it isn't linked
  /// to any, creates a new backend account.
  void HandlePlayfabAccountAlreadyLinkedToDifferentFacebookAccount(const Token& token,
                                                                   const Action& afterLinking);

 private:
  struct LinkRequest {
    Token token;
    Action afterLinking;
    Vexo::SpinnerToken spinner;  // empty if the player isn't waiting
    bool earnsReward = false;
    bool isSecondTry = false;
  };
  /// Stays true after a logout from Facebook.
  bool IsLinkedOnBackend() const;
  void SendLinkRequest(const LinkRequest& request);
  void FinishLinking(const LinkRequest& request);
  void HandleLinkError(const std::string& errorCode, const LinkRequest& request);
  void SwitchToLinkedAccount(const Token& token, const Action& afterLinking,
                             const Action& onAccountNotFound = {});
  void SwitchToNewAccount(const Token& token, const Action& afterLinking);
  void StartNewAccount(const Token& token, const Action& afterLinking);
  void ShowNewIsland();
  void SwitchAccount(BackendService::AccountSwitch accountSwitch);
  void EndFailedSwitch();
  Engine::Routine SwitchWhenQueueIsEmpty(BackendService::AccountSwitch accountSwitch);
  bool IsStartScreenShowing() const { return screens && screens->IsStartScreenShowing(); }

  Engine::Ref<IAccountScreens> screens;
  std::string accountLinkedInThisRun;
  Vexo::SpinnerToken switchSpinner;  // covers the game while the player changes to another account
};

}  // namespace QIV::Backend
