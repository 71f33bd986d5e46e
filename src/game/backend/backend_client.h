// The one way to the backend, embedded or hosted: JSON posted to <address>/Client/<Operation>.
#pragma once
#include <functional>
#include <string>

#include "engine/describe/json.h"
#include "game/core/singleton.h"

namespace Engine {
struct HttpReply;
}

namespace QIV::Backend {

/// Those that the game tells apart; the backend has many more.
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
  ActionAlreadyDone = 9006,  // so long ago that the backend has forgotten its answer
};

struct PlayFabError {
  /// 503 also when no answer came, or none of the backend's own, whatever its status: the call may or may not
  /// have been carried out.
  int HttpCode = 0;
  std::string HttpStatus;
  PlayFabErrorCode Error = PlayFabErrorCode::Unknown;
  std::string ErrorName, ErrorMessage;

  /// The same call may succeed later.
  bool IsTemporary() const;
  bool IsSessionLost() const;
  /// "WrongPrice: the price is 10"
  std::string ToString() const { return ErrorName + ": " + ErrorMessage; }
};

/// Good for as long as the callback that gets it runs.
struct ExecuteCloudScriptResult {
  static ExecuteCloudScriptResult From(const Engine::Json& data);

  /// Null when the function gave none.
  const Engine::Json& FunctionResult;
  /// What the script failed with; empty when it didn't.
  std::string Error;
  /// For developers, who read here why it failed.
  std::string ErrorMessage{}, StackTrace{};
  std::vector<std::string> Logs{};  // "Info: 3 friends found"

  bool HasFunctionResult() const;
  /// The content of a text, the compact JSON of anything else, empty for none.
  std::string Text() const;
};

/// Each call ends in exactly one of its two callbacks, in a later frame.
class BackendClient : public Vexo::Singleton<BackendClient> {
 public:
  using OnResult = std::function<void(const Engine::Json& data)>;
  using OnScriptResult = std::function<void(const ExecuteCloudScriptResult&)>;
  using OnError = std::function<void(const PlayFabError&)>;
  static constexpr int RequestTimeoutMs = 15000;

  const std::string& TitleId() const { return titleId; }
  void SetTitleId(std::string_view value) { titleId = value; }

  /// From the first answer with a session ticket on.
  bool IsClientLoggedIn() const { return !sessionTicket.empty(); }
  /// Whose session it is, or last was.
  const std::string& PlayFabId() const { return playFabId; }
  void ForgetAllCredentials() { sessionTicket.clear(); }

  void Call(std::string_view operation, const Engine::Json& request, OnResult onResult, OnError onError);
  void ExecuteCloudScript(std::string_view function, const Engine::Json& parameter, OnScriptResult onResult,
                          OnError onError);
  /// What ExecuteCloudScript posts.
  static Engine::Json ScriptRequest(std::string_view function, const Engine::Json& parameter);

 private:
  void TakeReply(const Engine::HttpReply& reply, const OnResult& onResult, const OnError& onError);

  std::string titleId, sessionTicket, playFabId;
};

}  // namespace QIV::Backend
