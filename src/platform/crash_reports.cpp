#include "platform/crash_reports.h"

#include <future>
#include <map>

#include "engine/base/log.h"
#include "platform/service_log.h"

namespace Platform {

namespace {
bool IsPowerOfTen(int number) {
  while (number % 10 == 0) number /= 10;
  return number == 1;
}

class CrashReportFile : public ICrashReports {
 public:
  /// Writes on another thread, as looking up the names of the stack's functions takes longer than a frame.
  /// The destructor waits for that thread.
  void Send(std::string_view name, std::string_view reason, const Engine::Stack& stack) override {
    std::string entry = std::string(name) + '\n' + std::string(reason) + '\n';
    // Some reports come every minute, so repeats are counted, and only the 10th, 100th … is written.
    int& times = timesSent[std::hash<std::string>{}(entry)];
    ++times;
    if (!IsPowerOfTen(times)) return;
    // Log only the first line, as the others may contain details such as a quoted request.
    const std::string_view firstLine = reason.substr(0, reason.find('\n'));
    Engine::Log::Info("crash report: " + std::string(name) + ": " + std::string(firstLine));
    if (times > 1) entry += std::to_string(times) + " times\n";
    if (!user.empty()) entry += "player " + user + '\n';
    auto writeEntry = [this, entry = std::move(entry), stack,
                       previousWrite = std::move(lastWrite)]() mutable {
      if (previousWrite.valid()) previousWrite.get();  // only one thread at a time may write
      serviceLog.Write(entry + stack.Text());
    };
    lastWrite = std::async(std::launch::async, std::move(writeEntry));
  }
  void SetUserIdentifier(std::string_view id) override { user = id; }

 private:
  std::string user;
  std::map<std::size_t, int> timesSent;  // by the hash of name and reason
  const ServiceLog serviceLog{"crash_reports.txt"};
  std::future<void> lastWrite;
};
}  // namespace

std::unique_ptr<ICrashReports> ICrashReports::Embedded() { return std::make_unique<CrashReportFile>(); }

void ReportCrash(std::string_view name, std::string_view reason) {
  ReportCrash(name, reason, Engine::StackHere());
}

}  // namespace Platform
