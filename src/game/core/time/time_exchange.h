// One SNTP exchange with a time server.
#pragma once
#include <cstdint>
#include <future>
#include <optional>
#include <string>

namespace com::kvib::lib::time {

/// Runs on its own thread, which finishes by itself even if this object is destroyed.
class TimeExchange {
 public:
  struct Answer {
    std::int64_t millisecondsSince1900;  // 0 if the server doesn't know the time
    std::int64_t uptimeMilliseconds;     // this device's uptime when the answer came
  };

  TimeExchange(const std::string& host, int port);
  /// Waits for the answer, but not longer than this.
  void Wait(double seconds) const;
  bool Done() const;
  /// Waits until the exchange is done. Empty if no valid answer came in time.
  std::optional<Answer> Result() const { return answer.get(); }

 private:
  std::shared_future<void> connectAttempted;  // ready even if the connection has failed
  std::shared_future<std::optional<Answer>> answer;
};

}  // namespace com::kvib::lib::time
