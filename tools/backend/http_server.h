// An HTTP server for the embedded backend and the embedded level server.
#pragma once
#include <memory>
#include <mutex>
#include <string>
#include <thread>

#include "platform/backend/embedded_backend.h"
#include "platform/level_server/embedded_level_server.h"

namespace httplib {
class Server;
}

namespace Served {

/// Only accepts connections from this machine.
class HttpServer {
 public:
  /// Port 0 means any free port. Throws when another program has the port.
  HttpServer(int port, Platform::EmbeddedBackend::Options backendOptions,
             Platform::EmbeddedLevelServer::Options levelOptions);
  ~HttpServer();

  /// "http://127.0.0.1:8080"
  const std::string& Address() const { return address; }

 private:
  Engine::HttpReply Answer(const Engine::HttpCall& call);

  Platform::EmbeddedBackend backend;
  Platform::EmbeddedLevelServer levelServer;
  std::mutex backendMutex, levelServerMutex;
  std::unique_ptr<httplib::Server> server;
  std::string address;
  std::thread listener;
};

}  // namespace Served
