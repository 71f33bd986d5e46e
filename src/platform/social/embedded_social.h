// A social network on this machine: the friends are the other profiles, and characters of the game.
#pragma once
#include "platform/social/social.h"
#include "platform/social/social_graph.h"

namespace Platform {

/// Login and the choice of friends are Prompts. When the game starts or resumes, GetAppLink returns a link
/// with the requests of friends. Some friends are characters of the game. When asked, each of them sends one
/// life a day. They also help in collection events. The Faults of Service::Social affect every call that
/// would go to a server.
class EmbeddedSocial : public Engine::Tracked, public ISocial {
 public:
  /// Null when another provider is in use.
  static EmbeddedSocial* Current();

  EmbeddedSocial();
  bool IsInitialized() const override { return initialized; }
  void Initialize(const std::string& appId, Engine::Answer<> then) override;
  void ActivateApp() override;
  const std::optional<SocialToken>& CurrentToken() const override { return token; }
  void SetCurrentToken(std::optional<SocialToken> newToken) override;
  void LogIn(const std::vector<std::string>& permissions, Then then) override;
  void RefreshToken(Then then) override;
  void LogOut() override { SetCurrentToken({}); }
  void GetAppLink(Engine::Answer<const std::string&> then) override;
  void SendRequest(const SocialRequest& request, Then then) override;
  void Graph(const std::string& path, Method method, Then then = {}) override;

  /// Opens the database at the first call. Public for tests and debug tools, which add people or send
  /// requests.
  SocialGraph& People();
  /// Makes the next GetAppLink return this link.
  void SetAppLink(std::string url) { appLink = std::move(url); }

 private:
  /// Imitates a request to a server: runs the call in a later frame. `then` gets an error if there is no
  /// network, or if Faults makes the request fail or loses its answer. A lost answer means that the call was
  /// carried out.
  void CallServer(Then then, std::function<SocialResult()> call);
  void AnswerWithError(Then then, std::string error);
  /// Like CallServer, for the user who is logged in.
  void CallServerAsUser(Then then, std::function<SocialResult(const std::string& userId)> call);
  std::optional<std::string> LoggedInUser() const;
  void IssueToken(const std::string& userId, std::vector<std::string> permissions);
  SocialResult GetAtPath(const std::string& userId, const std::string& path);
  std::string TakeLinkToWaitingRequests();
  SocialResult SendRequestTo(const std::vector<std::string>& friends, const std::string& sender,
                             const std::string& data);
  void LetCharactersAnswer();
  void AnswerRequestAsCharacter(const SocialGraph::Request& request);

  bool initialized = false;
  std::optional<SocialToken> token;
  std::string appLink;
  std::unique_ptr<SocialGraph> people;
  int newestTimerNumber = 0;  // counts the started timers; only the latest one acts
};

}  // namespace Platform
