// Sends and receives single UDP packets. Can be used on any thread.
#pragma once
#include <atomic>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <thread>

namespace Engine {

class UdpSocket {
 public:
  UdpSocket() = default;
  ~UdpSocket() { Close(); }
  UdpSocket(const UdpSocket&) = delete;
  UdpSocket& operator=(const UdpSocket&) = delete;

  /// Returns false when there is no such host. Looking up its name may take long, so leave that to a worker.
  bool Connect(const std::string& host, int port);
  bool Connected() const { return socket >= 0; }
  void SetTimeout(double seconds);  // of Send and Receive
  bool Send(std::string_view packet);
  /// Returns the next packet from the connected host, or nothing if none comes in time.
  std::optional<std::string> Receive();
  void Close();

 private:
  int socket = -1;
};

/// Answers UDP on a loopback port, on a thread of its own.
class UdpServer {
 public:
  using Reply = std::function<std::string(std::string_view packet)>;
  /// If `wantedPort` is 0, uses any free port. An empty reply is not sent.
  UdpServer(int wantedPort, Reply reply);
  ~UdpServer();
  UdpServer(const UdpServer&) = delete;
  UdpServer& operator=(const UdpServer&) = delete;
  /// 0 when the port is taken.
  int Port() const { return port; }

 private:
  int socket = -1, port = 0;
  std::atomic<bool> ending = false;
  std::thread thread;
};

}  // namespace Engine
