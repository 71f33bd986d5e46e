// The social network: who the player is there, and the requests that friends send each other.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/answer.h"
#include "engine/render/sprite.h"
#include "platform/provided.h"

namespace Platform {

struct SocialToken {
  std::string tokenString{};  // secret: never log it, and store it only encrypted
  std::string userId{};
  std::int64_t expirationTime = 0;  // UTC, milliseconds since 1970
  std::vector<std::string> permissions{};
  std::optional<std::int64_t> lastRefresh{};
};

struct SocialRequest {
  std::string message{}, title{};
  std::string data{};  // reaches the receiver unchanged
  std::vector<std::string> excludeIds{}, filters{};
};

struct SocialResult {
  bool Succeeded() const { return error.empty() && !cancelled; }
  /// Returns an empty text if `dictionary` lacks the key.
  std::string Value(std::string_view key) const {
    const auto found = dictionary.find(key);
    return found == dictionary.end() ? "" : found->second;
  }

  std::string error{};
  bool cancelled = false;
  /// Keys of nested objects are joined with a dot: "from.id".
  std::map<std::string, std::string, std::less<>> dictionary{};
  std::vector<std::string> list{};
  Engine::Asset<Engine::Sprite> picture{};
};

/// Every answer comes once, in a later frame.
class ISocial {
 public:
  using Then = Engine::Answer<const SocialResult&>;
  enum class Method { Get, Delete };

  virtual ~ISocial() = default;
  virtual bool IsInitialized() const = 0;
  virtual void Initialize(const std::string& appId, Engine::Answer<> then) = 0;
  virtual void ActivateApp() = 0;

  /// Empty while the player is not logged in.
  virtual const std::optional<SocialToken>& CurrentToken() const = 0;
  virtual void SetCurrentToken(std::optional<SocialToken> token) = 0;
  /// After a successful LogIn or RefreshToken, CurrentToken returns the new token.
  virtual void LogIn(const std::vector<std::string>& permissions, Then then) = 0;
  virtual void RefreshToken(Then then) = 0;
  virtual void LogOut() = 0;

  /// Returns the link that has opened or resumed the game. Each link is returned only once. If there is none,
  /// the text is empty.
  virtual void GetAppLink(Engine::Answer<const std::string&> then) = 0;
  /// Lets the player choose the receivers. The result contains them, and the request's id as "request".
  virtual void SendRequest(const SocialRequest& request, Then then) = 0;
  /// These are the paths and what their results contain. Method::Delete works only for the first path.
  ///   /REQUEST_USER                    "data" and "from.id"
  ///   /ID/picture?width=W&height=H     the picture
  ///   /ID/first_name                   a list with the name
  ///   /me?fields=first_name            "first_name"
  virtual void Graph(const std::string& path, Method method, Then then = {}) = 0;

  /// See EmbeddedSocial.
  static std::unique_ptr<ISocial> Embedded();
};

}  // namespace Platform
