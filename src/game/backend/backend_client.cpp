#include "game/backend/backend_client.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "engine/system/http.h"
#include "platform/addresses.h"

namespace QIV::Backend {

using Engine::Json;

namespace {
constexpr int temporaryHttpCodes[] = {408, 429, 444, 500, 502, 503, 504, 507};
constexpr int serviceUnavailable = 503;
constexpr int deepestAnswer = 64;

const Json& MemberOf(const Json& object, const char* key) {
  static const Json none;
  const auto found = object.find(key);
  return found == object.end() ? none : *found;
}

std::string TextOf(const Json& object, const char* key) {
  const Json& member = MemberOf(object, key);
  return member.is_string() ? member.get<std::string>() : std::string();
}

std::string Compact(const Json& value) { return value.dump(-1, ' ', false, Json::error_handler_t::replace); }

/// If the body is invalid, or nested so deeply that a copy would overflow the stack, returns a value that
/// isn't a JSON object.
Json ParseAnswer(const std::string& body) {
  bool tooDeep = false;
  const auto keep = [&](int depth, Json::parse_event_t, Json&) {
    return !(tooDeep |= depth > deepestAnswer);
  };
  Json answer = Json::parse(body, keep, false);
  return tooDeep ? Json() : answer;
}

PlayFabError ErrorOf(const Engine::HttpReply& reply, const Json& answer) {
  const Json &code = MemberOf(answer, "code"), &errorCode = MemberOf(answer, "errorCode");
  if (code.is_number_integer() && errorCode.is_number_integer())
    return {code.get<int>(), TextOf(answer, "status"), static_cast<PlayFabErrorCode>(errorCode.get<int>()),
            TextOf(answer, "error"), TextOf(answer, "errorMessage")};
  if (reply.error.empty())
    return {serviceUnavailable, "ServiceUnavailable", PlayFabErrorCode::JsonParseError, "JsonParseError",
            "The response is not in the format of the backend"};
  // Return a temporary error, whatever the HTTP status: the reply may come from a Wi-Fi portal or a firewall.
  return {serviceUnavailable, reply.error, PlayFabErrorCode::ConnectionError, "ConnectionError", reply.error};
}
}  // namespace

bool PlayFabError::IsTemporary() const { return std::ranges::count(temporaryHttpCodes, HttpCode) > 0; }

bool PlayFabError::IsSessionLost() const {
  return Error == PlayFabErrorCode::InvalidSessionTicket || Error == PlayFabErrorCode::NotAuthenticated;
}

ExecuteCloudScriptResult ExecuteCloudScriptResult::From(const Json& data) {
  const Json& error = MemberOf(data, "Error");
  std::string name = TextOf(error, "Error");
  if (name.empty() && !error.is_null()) name = "Cloud Script error";
  ExecuteCloudScriptResult result{MemberOf(data, "FunctionResult"), name, TextOf(error, "Message"),
                                  TextOf(error, "StackTrace")};
  for (const Json& line : MemberOf(data, "Logs"))
    result.Logs.push_back(TextOf(line, "Level") + ": " + TextOf(line, "Message"));
  return result;
}

bool ExecuteCloudScriptResult::HasFunctionResult() const { return !FunctionResult.is_null(); }

std::string ExecuteCloudScriptResult::Text() const {
  if (!HasFunctionResult()) return {};
  return FunctionResult.is_string() ? FunctionResult.get<std::string>() : Compact(FunctionResult);
}

void BackendClient::Call(std::string_view operation, const Json& request, OnResult onResult,
                         OnError onError) {
  Engine::HttpCall call{.address = Platform::Addresses::Backend() + "/Client/" + std::string(operation),
                        .headers = {{"Content-Type", "application/json"}},
                        .body = request.is_null() ? "{}" : Compact(request),
                        .secondsInAll = RequestTimeoutMs / 1000.0,
                        .followsRedirects = false};
  std::string account;  // the account that makes the call; empty for a login
  if (IsClientLoggedIn() && !operation.starts_with("Login")) {
    call.headers.push_back({"X-Authorization", sessionTicket});
    account = playFabId;
  }
  const auto take = [this, account, onResult = std::move(onResult),
                     onError = std::move(onError)](const Engine::HttpReply& reply) {
    if (account.empty() || account == playFabId) return TakeReply(reply, onResult, onError);
    // Another account has logged in meanwhile, but the answer's balances and ids belong to the old one.
    if (onError)
      onError({serviceUnavailable, "ServiceUnavailable", PlayFabErrorCode::ConnectionError, "ConnectionError",
               "Another account has logged in"});
  };
  Engine::HttpRequest::Start(std::move(call), {this, take});
}

void BackendClient::ExecuteCloudScript(std::string_view function, const Json& parameter,
                                       OnScriptResult onResult, OnError onError) {
  Call(
      "ExecuteCloudScript", ScriptRequest(function, parameter),
      [onResult = std::move(onResult)](const Json& data) {
        if (onResult) onResult(ExecuteCloudScriptResult::From(data));
      },
      std::move(onError));
}

Json BackendClient::ScriptRequest(std::string_view function, const Json& parameter) {
  Json request{{"FunctionName", function}};
  if (!parameter.is_null()) request["FunctionParameter"] = parameter;
  return request;
}

void BackendClient::TakeReply(const Engine::HttpReply& reply, const OnResult& onResult,
                              const OnError& onError) {
  const Json answer = ParseAnswer(reply.body);
  const Json& data = MemberOf(answer, "data");
  if (!reply.error.empty() || !data.is_object()) {
    if (onError) onError(ErrorOf(reply, answer));
    return;
  }
  if (std::string ticket = TextOf(data, "SessionTicket"); !ticket.empty()) {
    std::string id = TextOf(data, "PlayFabId");
    if (id.empty()) {  // the action queue needs the id to find the account's actions
      if (onError) onError(ErrorOf(reply, {}));
      return;
    }
    sessionTicket = std::move(ticket);
    playFabId = std::move(id);
  }
  if (onResult) onResult(data);
}

}  // namespace QIV::Backend
