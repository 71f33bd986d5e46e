// The time server that a debug build starts for itself when the settings name none.
#pragma once
#include "engine/system/udp.h"

namespace Platform {

/// Time servers count from 1900.
inline constexpr std::int64_t secondsFrom1900To1970 = 2'208'988'800;

/// Answers SNTP requests on a port of this machine. Clock::SetDeviceError doesn't affect the answers. Port 0
/// means any free port.
class TimeServer {
 public:
  explicit TimeServer(int port = 0) : server(port, &Answer) {}
  /// 0 when the port is taken.
  int Port() const { return server.Port(); }

 private:
  /// Returns the reply to an SNTP packet. Empty unless the packet comes from a client.
  static std::string Answer(std::string_view request);
  Engine::UdpServer server;
};

}  // namespace Platform
