// Crash reports: failures that should never happen.
#pragma once
#include "engine/base/stack.h"
#include "platform/provided.h"

namespace Platform {

class ICrashReports {
 public:
  virtual ~ICrashReports() = default;
  virtual void Send(std::string_view name, std::string_view reason, const Engine::Stack& stack) = 0;
  /// The backend's id of the player, for all reports from here on.
  virtual void SetUserIdentifier(std::string_view) {}

  /// Writes crash_reports.txt.
  static std::unique_ptr<ICrashReports> Embedded();
};

/// Reports leave the device: no player's record, password or token belongs into one.
void ReportCrash(std::string_view name, std::string_view reason);
/// From elsewhere: in a catch it is StackOfThrow.
inline void ReportCrash(std::string_view name, std::string_view reason, const Engine::Stack& stack) {
  Provided<ICrashReports>::Get().Send(name, reason, stack);
}

}  // namespace Platform
