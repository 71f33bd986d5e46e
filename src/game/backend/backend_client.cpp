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
constexpr int maxAnswerDepth = 64;

/// Returns JSON null if the member is missing.
const Json& MemberOf(const Json& object, const char* key) {
  static const Json null;
  const auto found = object.find(key);
  return found == object.end() ? null : *found;
}

/// Returns an empty text if the member is missing or isn't a text.
std::string TextOf(const Json& object, const char* key) {
  const Json& member = MemberOf(object, key);
  return member.is_string() ? member.get<std::string>() : std::string();
}

/// Replaces invalid UTF-8, which would make dump() throw.
std::string ToCompactJson(const Json& value) {
  return value.dump(/*indent=*/-1, ' ', /*ensure_ascii=*/false, Json::error_handler_t::replace);
}

/// If the body is invalid, or nested so deeply that a copy would overflow the stack, returns a value that
/// isn't a JSON object.
Json ParseAnswer(const std::string& body) {
  bool isTooDeep = false;
  const auto skipTooDeepValues = [&](int depth, Json::parse_event_t, Json&) {
    if (depth > maxAnswerDepth) isTooDeep = true;
    return !isTooDeep;
  };
  Json answer = Json::parse(body, skipTooDeepValues, /*allow_exceptions=*/false);
  return isTooDeep ? Json() : answer;
}

/// Returns the backend's own error, or a temporary one if the reply doesn't come from the backend.
PlayFabError MakeError(const Engine::HttpReply& reply, const Json& answer) {
  const Json &code = MemberOf(answer, "code"), &errorCode = MemberOf(answer, "errorCode");
  if (code.is_number_integer() && errorCode.is_number_integer())
    return {code.get<int>(), TextOf(answer, "status"), static_cast<PlayFabErrorCode>(errorCode.get<int>()),
            TextOf(answer, "error"), TextOf(answer, "errorMessage")};
  if (reply.error.empty())
    return {serviceUnavailable, "ServiceUnavailable", PlayFabErrorCode::JsonParseError, "JsonParseError",
            "The response is not in the format of the backend"};
  // Ignore the HTTP status: the reply may come from a Wi-Fi portal or a firewall.
  return {serviceUnavailable, reply.error, PlayFabErrorCode::ConnectionError, "ConnectionError", reply.error};
}
}  // namespace

bool PlayFabError::IsTemporary() const { return std::ranges::count(temporaryHttpCodes, HttpCode) > 0; }

bool PlayFabError::IsSessionLost() const {
  return Error == PlayFabErrorCode::InvalidSessionTicket || Error == PlayFabErrorCode::NotAuthenticated;
}

ExecuteCloudScriptResult ExecuteCloudScriptResult::From(const Json& data) {
  const Json& error = MemberOf(data, "Error");
  std::string errorName = TextOf(error, "Error");
  if (errorName.empty() && !error.is_null()) errorName = "Cloud Script error";
  ExecuteCloudScriptResult result{MemberOf(data, "FunctionResult"), errorName, TextOf(error, "Message"),
                                  TextOf(error, "StackTrace")};
  for (const Json& line : MemberOf(data, "Logs"))
    result.Logs.push_back(TextOf(line, "Level") + ": " + TextOf(line, "Message"));
  return result;
}

bool ExecuteCloudScriptResult::HasFunctionResult() const { return !FunctionResult.is_null(); }

std::string ExecuteCloudScriptResult::Text() const {
  if (!HasFunctionResult()) return {};
  return FunctionResult.is_string() ? FunctionResult.get<std::string>() : ToCompactJson(FunctionResult);
}

void BackendClient::Call(std::string_view operation, const Json& request, OnResult onResult,
                         OnError onError) {
  Engine::HttpCall call{.address = Platform::Addresses::Backend() + "/Client/" + std::string(operation),
                        .headers = {{"Content-Type", "application/json"}},
                        .body = request.is_null() ? "{}" : ToCompactJson(request),
                        .secondsInAll = RequestTimeoutMs / 1000.0,
                        .followsRedirects = false};
  std::string callingAccount;  // empty for a login
  if (IsClientLoggedIn() && !operation.starts_with("Login")) {
    call.headers.push_back({"X-Authorization", sessionTicket});
    callingAccount = playFabId;
  }
  const auto onReply = [this, callingAccount, onResult = std::move(onResult),
                        onError = std::move(onError)](const Engine::HttpReply& reply) {
    if (callingAccount.empty() || callingAccount == playFabId) return HandleReply(reply, onResult, onError);
    // Another account has logged in meanwhile, but the answer's balances and ids belong to the old one.
    if (onError)
      onError({serviceUnavailable, "ServiceUnavailable", PlayFabErrorCode::ConnectionError, "ConnectionError",
               "Another account has logged in"});
  };
  Engine::HttpRequest::Start(std::move(call), {this, onReply});
}

void BackendClient::ExecuteCloudScript(std::string_view function, const Json& parameter,
                                       OnScriptResult onResult, OnError onError) {
  Call(
      "ExecuteCloudScript", MakeScriptRequest(function, parameter),
      [onResult = std::move(onResult)](const Json& data) {
        if (onResult) onResult(ExecuteCloudScriptResult::From(data));
      },
      std::move(onError));
}

Json BackendClient::MakeScriptRequest(std::string_view function, const Json& parameter) {
  Json request{{"FunctionName", function}};
  if (!parameter.is_null()) request["FunctionParameter"] = parameter;
  return request;
}

/// After a login, also stores the new session.
void BackendClient::HandleReply(const Engine::HttpReply& reply, const OnResult& onResult,
                                const OnError& onError) {
  const Json answer = ParseAnswer(reply.body);
  const Json& data = MemberOf(answer, "data");
  if (!reply.error.empty() || !data.is_object()) {
    if (onError) onError(MakeError(reply, answer));
    return;
  }
  if (std::string ticket = TextOf(data, "SessionTicket"); !ticket.empty()) {
    std::string id = TextOf(data, "PlayFabId");
    if (id.empty()) {  // the action queue needs the id to find the account's actions
      if (onError) onError(MakeError(reply, /*answer=*/{}));
      return;
    }
    sessionTicket = std::move(ticket);
    playFabId = std::move(id);
  }
  if (onResult) onResult(data);
}

}  // namespace QIV::Backend
