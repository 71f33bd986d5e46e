// Links the player's Facebook account to his backend account, and settles the two conflicts that this can
// meet.
#pragma once
#include "game/backend/backend_service.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/singleton.h"
#include "game/player/social/i_account_screens.h"
#include "platform/social/social.h"

namespace QIV::Backend {

/// UserService::LoginToFacebook leads here. While a conflict is open the player counts as not connected, and
/// the game on this device is given up only when the login to the other account has succeeded.
class SocialAccount : public Vexo::Singleton<SocialAccount> {
 public:
  using Token = Platform::SocialToken;
  using Action = std::function<void()>;

  void SetScreens(Engine::Ref<IAccountScreens> accountScreens) { screens = accountScreens; }
  /// Says that friends can't be reached.
  static void ShowError();

  /// Seconds until a link without an answer has failed: it is sent twice.
  static constexpr float longestLink = 2 * BackendClient::RequestTimeoutMs / 1000 + 1;
  /// A player who doesn't wait, or no longer, hears of no failure: the next login links again.
  void LinkFacebookAccount(const Token& token, const Action& afterLinking, Vexo::SpinnerToken wait = {});
  /// For the account's first link, once. That may stand without an answer, or come before the game root
  /// brings the rewards.
  void PayLinkReward();
  /// The Facebook account has a game of its own: the player may take that one.
  void HandleFacebookAccountAlreadyClaimedByDifferentPlayfabAccount(const Token& token,
                                                                    const Action& afterLinking);
  /// This game belongs to another Facebook account: the player may take up this one's own game, or else
  /// begin a new one.
  void HandlePlayfabAccountAlreadyLinkedToDifferentFacebookAccount(const Token& token,
                                                                   const Action& afterLinking);

 private:
  struct Link {
    Token token;
    Action afterLinking;
    Vexo::SpinnerToken wait;
    bool earnsReward = false;  // none was due before it
    bool isRepeated = false;
  };
  /// A logout leaves the link there.
  bool IsLinkedOnBackend() const;
  void Send(const Link& link);
  void Linked(const Link& link);
  void LinkFailed(const std::string& errorCode, const Link& link);
  void RestoreOtherProgress(const Token& token, const Action& afterLinking, const Action& ifThereIsNone = {});
  void BeginNewProgress(const Token& token, const Action& afterLinking);
  void ShowOtherIsland();
  void SwitchAccount(BackendService::AccountSwitch change);
  Engine::Routine SwitchWhenQueueIsEmpty(BackendService::AccountSwitch change);
  bool IsStartScreenShowing() const { return screens && screens->IsStartScreenShowing(); }

  Engine::Ref<IAccountScreens> screens;
  std::string accountLinkedInThisRun;
  Vexo::SpinnerToken cover;  // during a change of account
};

}  // namespace QIV::Backend
