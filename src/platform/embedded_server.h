// An embedded service that is called over HTTP, as a real one would be.
//
//   EmbeddedServer server{Service::LevelServer, "http://levels.invalid/",
//                         [this](const Engine::HttpCall& call) {
//                           return Engine::HttpReply::WithStatus(200, SeedsFor(call.address));
//                         }};
#pragma once
#include "engine/system/http.h"
#include "engine/system/worker.h"
#include "platform/faults.h"

namespace Platform {

/// Answers every HttpRequest whose address begins with the prefix. Faults::Of(service) can make requests
/// fail. Declare a server after the members that its handler uses, as the destructor waits for the handler.
class EmbeddedServer : public Engine::Tracked {
 public:
  /// Handles one request at a time. An exception is logged, and answered with status 500.
  using Handler = std::function<Engine::HttpReply(const Engine::HttpCall&)>;
  /// On a worker the handler must not touch the engine's state (see engine/system/post.h).
  enum class Thread { Worker, Main };

  EmbeddedServer(Service service, std::string addressPrefix, Handler handler, Thread thread = Thread::Worker);

 private:
  void Receive(const Engine::HttpCall& call, Engine::HttpRoute::Respond respond);
  void CarryOut(const Engine::HttpCall& call, const Fault& fault, const Engine::HttpRoute::Respond& respond);

  const Service service;
  const Handler handler;
  const Thread thread;
  Engine::Worker worker;
  Engine::HttpRoute route;
};

}  // namespace Platform
