// A social network on this machine: the friends are the other profiles, and characters of the game.
#pragma once
#include "platform/social/social.h"
#include "platform/social/social_graph.h"

namespace Platform {

/// Login and the choice of friends are Prompts. Waiting requests open the game at its start and whenever it
/// comes back. Characters send a life a day when they are asked, and join and help in a collection event. The
/// Faults of Service::Social act on every call that would go to a server.
class EmbeddedSocial : public Engine::Tracked, public ISocial {
 public:
  /// None when another one is provided.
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

  /// To send a request in a friend's name, or to see all people. Opened when it is first needed.
  SocialGraph& People();
  /// The next GetAppLink gives this address, in place of the waiting requests.
  void SetAppLink(std::string url) { appLink = std::move(url); }

 private:
  /// As a call to the server: later, and only with a network and without a fault.
  void Serve(Then then, std::function<SocialResult()> call);
  void Refuse(Then then, std::string error);
  /// The same, for the user of a valid token.
  void ServeUser(Then then, std::function<SocialResult(const std::string& userId)> call);
  std::optional<std::string> LoggedInUser() const;
  void IssueToken(const std::string& userId, std::vector<std::string> permissions);
  SocialResult Get(const std::string& userId, const std::string& path);
  void LetCharactersAnswer();
  void AnswerAsCharacter(const SocialGraph::Request& request);

  bool initialized = false;
  std::optional<SocialToken> token;
  std::string appLink;
  std::unique_ptr<SocialGraph> people;
  int characterTimer = 0;  // only the newest one counts
};

}  // namespace Platform
