#include "backend/http_server.h"

#include <httplib.h>

namespace Served {

namespace {
constexpr const char* loopback = "127.0.0.1";
/// Each open connection holds a thread.
constexpr int maxConnections = 64;
/// Larger requests are refused, so that they don't fill the memory. The backend itself refuses requests above
/// largestBody.
constexpr std::size_t largestBodyToRead = 16 * Platform::EmbeddedBackend::largestBody;

Engine::HttpCall CallOf(const httplib::Request& request) {
  Engine::HttpCall call{.address = request.target};
  for (const auto& [name, value] : request.headers) call.headers.push_back({name, value});
  if (request.method == "POST") call.body = request.body;
  return call;
}

void Send(Engine::HttpReply reply, httplib::Response& response) {
  response.status = reply.Status();
  for (const auto& [name, value] : reply.headers)
    if (name != "STATUS") response.set_header(name, value);
  response.body = std::move(reply.body);
}
}  // namespace

HttpServer::HttpServer(int port, Platform::EmbeddedBackend::Options backendOptions,
                       Platform::EmbeddedLevelServer::Options levelOptions)
    : backend(std::move(backendOptions)),
      levelServer(std::move(levelOptions)),
      server(std::make_unique<httplib::Server>()) {
  const auto handler = [this](const httplib::Request& request, httplib::Response& response) {
    Send(Answer(CallOf(request)), response);
  };
  server->Get(".{0,200}", handler).Post(".{0,200}", handler);
  server->new_task_queue = [] { return new httplib::ThreadPool(maxConnections); };
  server->set_payload_max_length(largestBodyToRead).set_tcp_nodelay(true);
  server->set_keep_alive_max_count(1000).set_keep_alive_timeout(1);
  // By default, the library sets SO_REUSEPORT, and a second server would silently share the port.
  server->set_socket_options([](socket_t socket) {
    const int yes = 1;
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  });

  const int usedPort = port == 0                              ? server->bind_to_any_port(loopback)
                       : server->bind_to_port(loopback, port) ? port
                                                              : -1;
  if (usedPort < 0) throw std::runtime_error("can't listen on port " + std::to_string(port));
  address = "http://" + std::string(loopback) + ':' + std::to_string(usedPort);
  listener = std::thread([this] { server->listen_after_bind(); });
  // Wait until the server runs: before that, stop() does nothing, and the destructor would hang.
  while (!server->is_running()) std::this_thread::yield();
}

HttpServer::~HttpServer() {
  server->stop();
  listener.join();
}

/// Passes the call to the backend or to the level server. Each of them answers one call at a time.
Engine::HttpReply HttpServer::Answer(const Engine::HttpCall& call) {
  if (call.address.starts_with("/Client/")) {
    const std::lock_guard lock(backendMutex);
    return backend.Answer(call);
  }
  const std::lock_guard lock(levelServerMutex);
  return levelServer.Answer(call);
}

}  // namespace Served
