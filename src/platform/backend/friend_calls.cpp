/*
 * Acts for a character's account by chaining two backend requests: a login with a token signed
 * here, then an ExecuteCloudScript call that carries the session ticket from the login's answer.
 * Both requests are built up front, and the second waits inside the callback of the first.
 */
#include "platform/backend/friend_calls.h"

#include "engine/base/state.h"
#include "engine/system/clock.h"
#include "engine/system/http.h"
#include "platform/addresses.h"
#include "platform/backend/arguments.h"
#include "platform/backend/signatures.h"

namespace Platform {

namespace {
/// The object that receives the answer to RunAsFriend's login.
struct FriendCaller : Engine::Tracked {};

Engine::HttpCall BackendCall(const std::string& operation, const Engine::Json& body) {
  return {.address = Addresses::Backend() + "/Client/" + operation,
          .headers = {{"Content-Type", "application/json"}},
          .body = body.dump()};
}
}  // namespace

/// Sends a login, and when its answer arrives, the call of the function.
void RunAsFriend(const std::string& socialId, const std::string& function,
                 const std::string& parametersJson) {
  using Engine::Json;
  constexpr int tokenSeconds = 3600;
  // The clock gives milliseconds but the expiry is in seconds: at 5,000,000 ms the token expires
  // at 5000 + 3600 = 8600.
  const std::string token =
      SignSocialToken(socialId, Engine::Clock::ServerUtcMilliseconds() / 1000 + tokenSeconds);
  const Engine::HttpCall login =
      BackendCall("LoginWithFacebook", {{"AccessToken", token}, {"CreateAccount", true}});
  // Malformed parameters throw here, before the login is sent.
  const Engine::HttpCall functionCall = BackendCall(
      "ExecuteCloudScript", {{"FunctionName", function}, {"FunctionParameter", Json::parse(parametersJson)}});
  // Captures a copy, because the callback can run after this function has returned.
  const auto callFunction = [functionCall](const Engine::HttpReply& loginReply) {
    // Text that isn't JSON gives a discarded value instead of an exception, and is_object() then
    // rejects it.
    const Json answer = Json::parse(loginReply.body, nullptr, /*allow_exceptions=*/false);
    if (!loginReply.error.empty() || !answer.is_object()) return;
    Engine::HttpCall callWithTicket = functionCall;
    callWithTicket.headers.push_back(
        {"X-Authorization", answer.value(Json::json_pointer("/data/SessionTicket"), "")});
    Engine::HttpRequest::Start(std::move(callWithTicket));
  };
  Engine::HttpRequest::Start(login, {&Engine::State::Get<FriendCaller>(), callFunction});
}

}  // namespace Platform
