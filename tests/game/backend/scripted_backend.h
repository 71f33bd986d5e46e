// A running queue, a logged-in client, and a server that answers when and what the test says.
#pragma once
#include <gtest/gtest.h>

#include <deque>
#include <nlohmann/json.hpp>

#include "engine/app/test_world.h"
#include "engine/system/files.h"
#include "engine/system/http.h"
#include "game/backend/queue/action_service.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "platform/addresses.h"
#include "platform/crash_reports_for_tests.h"

class ScriptedBackend {
 public:
  using Json = nlohmann::json;
  struct Request {
    Engine::HttpCall call;
    Engine::HttpRoute::Respond respond;
    Json Body() const { return Json::parse(call.body.value_or("{}")); }
    std::string ActionId() const { return Body().value("/CustomTags/actionId"_json_pointer, ""); }
    /// The cloud-script function with its amount, "addCurrencyV2 25"; else the last part of the address.
    std::string Name() const {
      const Json body = Body();
      if (!body.contains("FunctionName")) return call.address.substr(call.address.rfind('/') + 1);
      const Json amount = body.value("/FunctionParameter/Amount"_json_pointer, Json());
      return body["FunctionName"].get<std::string>() + (amount.is_null() ? "" : ' ' + amount.dump());
    }
  };

  /// With the same `home`, a later backend goes on from this one's files.
  explicit ScriptedBackend(const std::string& home = {}) : world(Engine::TestWorld::Options{.home = home}) {
    Platform::Addresses::UseServer("http://scripted.invalid");
    Vexo::ServiceLocator::SetRoutineService(&routines);
    Queue().Init();
  }

  static QIV::ActionService& Queue() { return QIV::ActionService::Instance(); }
  static std::string QueueFile() { return Engine::Files::DataFolder() + "/actions.dat"; }

  void LogIn(const std::string& playFabId = "A1") {
    QIV::Backend::BackendClient::Instance().Call("LoginWithAndroidDeviceID", {}, {}, {});
    std::rotate(open.begin(), open.end() - 1, open.end());
    AnswerNextRequest({{"SessionTicket", "ticket"}, {"PlayFabId", playFabId}});
  }

  /// Returns the names of the requests that wait for their answer, the oldest first.
  std::vector<std::string> OpenRequests() const {
    std::vector<std::string> names;
    for (const Request& request : open) names.push_back(request.Name());
    return names;
  }
  /// Waits five seconds for a request if none is open, and returns the names of the open ones.
  std::vector<std::string> OpenRequestsAfterAWhile() {
    WaitForRequest();
    return OpenRequests();
  }
  // These answer the oldest open request, play the frame in which the answer arrives, and return the request.
  Request ReplyToNextRequest(Engine::HttpReply reply) {
    if (open.empty()) throw std::logic_error("no request is open");
    const Request request = open.front();
    open.pop_front();
    request.respond(std::move(reply));
    world.Step();
    return request;
  }
  Request AnswerNextRequest(const Json& data = Json::object()) {
    return ReplyToNextRequest(
        Engine::HttpReply::WithStatus(200, Json{{"code", 200}, {"status", "OK"}, {"data", data}}.dump()));
  }
  /// Answers the call of a cloud script with its result.
  Request AnswerNextScript(const Json& result = {{"Status", true}, {"Balance", 1}}) {
    return AnswerNextRequest({{"FunctionResult", result}});
  }
  Request RefuseNextRequest(int httpCode, int errorCode = 1000) {
    const Json error{{"code", httpCode},
                     {"status", "No"},
                     {"error", "Refused"},
                     {"errorCode", errorCode},
                     {"errorMessage", "refused"}};
    return ReplyToNextRequest(Engine::HttpReply::WithStatus(httpCode, error.dump()));
  }
  /// Waits for a request, and returns the seconds it took, or `limit` when none comes.
  double WaitForRequest(double limit = 5) {
    double seconds = 0;
    for (; open.empty() && seconds < limit; seconds += 0.05) world.Step(0.05);
    return seconds;
  }

  Engine::TestWorld world;
  CrashReportsForTests crashes;
  std::deque<Request> open;

 private:
  QIV::RoutineService routines;
  Engine::HttpRoute route{"http://scripted.invalid/",
                          [this](const Engine::HttpCall& call, Engine::HttpRoute::Respond respond) {
                            open.push_back({call, std::move(respond)});
                          }};
};
