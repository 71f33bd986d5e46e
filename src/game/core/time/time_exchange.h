// One SNTP exchange with a time server.
#pragma once
#include <cstdint>
#include <future>
#include <optional>
#include <string>

namespace com::kvib::lib::time {

/// Runs on a thread of its own. It may be dropped at any time: the thread then ends by itself.
class TimeExchange {
 public:
  struct Answer {
    std::int64_t utcMilliseconds;     // since 1900; 0 from a server that has no time itself
    std::int64_t uptimeMilliseconds;  // of this device, when it came
  };

  TimeExchange(const std::string& host, int port);
  /// Waits for an answer, but for each step of the exchange no longer than this.
  void Wait(double secondsForEachStep) const;
  bool Done() const;
  /// None without a sound answer in time. Waits until it is done.
  std::optional<Answer> Result() const { return answer.get(); }

 private:
  std::shared_future<void> connected;
  std::shared_future<std::optional<Answer>> answer;
};

}  // namespace com::kvib::lib::time
