// A server on this machine that replies as the test wants.
#pragma once
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

/// Each caller gets a thread of its own; `serve` may use its socket until the end of the call.
class LocalServer {
 public:
  explicit LocalServer(std::function<void(int client)> serve) : serve(std::move(serve)) {
    sockaddr_in here{};
    here.sin_family = AF_INET;
    here.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof here;
    bind(door, reinterpret_cast<sockaddr*>(&here), length);
    listen(door, 100);
    getsockname(door, reinterpret_cast<sockaddr*>(&here), &length);
    port = ntohs(here.sin_port);
    doorman = std::thread([this] {
      for (int client; (client = accept(door, nullptr, nullptr)) >= 0;)
        callers.emplace_back([this, client] {
          this->serve(client);
          close(client);
        });
    });
  }
  /// Gives every client the same reply.
  explicit LocalServer(std::string reply)
      : LocalServer([reply = std::move(reply)](int client) {
          ReceiveRequest(client);
          Send(client, reply);
        }) {}
  ~LocalServer() {
    ending = true;
    shutdown(door, SHUT_RDWR);
    doorman.join();
    close(door);
    for (auto& caller : callers) caller.join();
  }

  int Port() const { return port; }
  std::string Address() const { return "http://127.0.0.1:" + std::to_string(port); }
  /// Whether the server is being destroyed: a long `serve` has to check it.
  bool Ending() const { return ending; }

  /// Reads everything that a caller sends, to the end of its body.
  static std::string ReceiveRequest(int client) {
    std::string all;
    for (char part[4096];;) {
      const auto head = all.find("\r\n\r\n");
      const auto length = all.find("Content-Length: ");
      const std::size_t body = length < head ? std::stoul(all.substr(length + 16)) : 0;
      if (head != all.npos && all.size() >= head + 4 + body) return all;
      const ssize_t got = recv(client, part, sizeof part, 0);
      if (got <= 0) return all;
      all.append(part, static_cast<std::size_t>(got));
    }
  }
  /// False when the caller has gone.
  static bool Send(int client, std::string_view text) {
    return send(client, text.data(), text.size(), MSG_NOSIGNAL) == static_cast<ssize_t>(text.size());
  }

 private:
  std::function<void(int)> serve;
  int door = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0), port = 0;
  std::atomic<bool> ending = false;
  std::thread doorman;
  std::vector<std::thread> callers;
};
