// Crash reports, sent after failures that should never happen.
#pragma once
#include "engine/base/stack.h"
#include "platform/provided.h"

namespace Platform {

class ICrashReports {
 public:
  virtual ~ICrashReports() = default;
  virtual void Send(std::string_view name, std::string_view reason, const Engine::Stack& stack) = 0;
  /// Sets the player's backend id, which all later reports include.
  virtual void SetUserIdentifier(std::string_view) {}

  /// Writes the reports to crash_reports.txt.
  static std::unique_ptr<ICrashReports> Embedded();
};

/// Crash reports leave the device, so never include a player's record, password or token.
void ReportCrash(std::string_view name, std::string_view reason);
/// Reports `stack` instead of the caller's own. In a catch block, pass StackOfThrow().
inline void ReportCrash(std::string_view name, std::string_view reason, const Engine::Stack& stack) {
  Provided<ICrashReports>::Get().Send(name, reason, stack);
}

}  // namespace Platform
