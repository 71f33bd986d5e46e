// Sends all calls to the backend, embedded or hosted, as JSON posted to <address>/Client/<Operation>.
#pragma once
#include <functional>
#include <string>

#include "engine/describe/json.h"
#include "game/core/singleton.h"

namespace Engine {
struct HttpReply;
}

namespace QIV::Backend {

/// The codes that the game handles; the backend has many more.
enum class PlayFabErrorCode : int {
  Unknown = 1,
  ConnectionError = 2,
  JsonParseError = 3,
  AccountNotFound = 1001,
  AccountAlreadyLinked = 1011,
  LinkedAccountAlreadyClaimed = 1012,
  WrongPrice = 1053,
  NotAuthenticated = 1074,
  InvalidSessionTicket = 1100,
  ActionAlreadyDone = 9006,  // carried out so long ago that its answer is deleted
};

struct PlayFabError {
  /// 503 if the backend didn't answer. It may have carried out the call nevertheless.
  int HttpCode = 0;
  std::string HttpStatus;
  PlayFabErrorCode Error = PlayFabErrorCode::Unknown;
  std::string ErrorName, ErrorMessage;

  /// Whether the same call may succeed later.
  bool IsTemporary() const;
  bool IsSessionLost() const;
  /// Returns a text such as "WrongPrice: the price is 10".
  std::string ToString() const { return ErrorName + ": " + ErrorMessage; }
};

/// Valid only during the callback that receives it.
struct ExecuteCloudScriptResult {
  static ExecuteCloudScriptResult From(const Engine::Json& data);

  /// Null when the function returned nothing.
  const Engine::Json& FunctionResult;
  /// Empty when the script succeeded.
  std::string Error;
  /// Details for the log.
  std::string ErrorMessage{}, StackTrace{};
  std::vector<std::string> Logs{};  // such as "Info: 3 friends found"

  bool HasFunctionResult() const;
  /// The function result as text: strings as they are, anything else as compact JSON, empty for null.
  std::string Text() const;
};

/// Sends requests to the backend. In a later frame, calls either `onResult` or `onError`.
class BackendClient : public Vexo::Singleton<BackendClient> {
 public:
  using OnResult = std::function<void(const Engine::Json& data)>;
  using OnScriptResult = std::function<void(const ExecuteCloudScriptResult&)>;
  using OnError = std::function<void(const PlayFabError&)>;
  static constexpr int RequestTimeoutMs = 15000;

  const std::string& TitleId() const { return titleId; }
  void SetTitleId(std::string_view value) { titleId = value; }

  bool IsClientLoggedIn() const { return !sessionTicket.empty(); }
  /// The account of the current session, or of the last one.
  const std::string& PlayFabId() const { return playFabId; }
  void ForgetAllCredentials() { sessionTicket.clear(); }

  void Call(std::string_view operation, const Engine::Json& request, OnResult onResult, OnError onError);
  void ExecuteCloudScript(std::string_view function, const Engine::Json& parameter, OnScriptResult onResult,
                          OnError onError);
  static Engine::Json MakeScriptRequest(std::string_view function, const Engine::Json& parameter);

 private:
  void HandleReply(const Engine::HttpReply& reply, const OnResult& onResult, const OnError& onError);

  std::string titleId, sessionTicket, playFabId;
};

}  // namespace QIV::Backend
