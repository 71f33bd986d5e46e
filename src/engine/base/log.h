// The log: lines to stderr, to the profile's file and to the listeners of OnLine.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "engine/base/stack.h"

namespace Engine {

class Tracked;
template <class... A>
class Signal;

enum class LogKind { Error, Assert, Warning, Log, Exception };
/// "error: " and the like, to put before the text; empty for LogKind::Log.
const char* Prefix(LogKind kind);

struct LogLine {
  std::string text;
  Stack stack;
  LogKind kind = LogKind::Log;
};

/// Any thread can write to the log. Listeners of OnLine get lines of the main thread immediately. Lines of
/// other threads wait for Deliver, and so do lines written while drawing or by a listener.
class Log {
 public:
  static void Error(std::string_view text) { Write(LogKind::Error, text); }
  static void Assert(std::string_view text) { Write(LogKind::Assert, text); }
  static void Warning(std::string_view text) { Write(LogKind::Warning, text); }
  static void Info(std::string_view text) { Write(LogKind::Log, text); }
  static void Write(LogKind kind, std::string_view text);
  /// Logs the exception that is being caught, with the name of `who` and the call stack. Logs the same
  /// exception only once.
  static void Exception(const Tracked* who);

  static Signal<const LogLine&>& OnLine();
  /// Passes waiting lines to the listeners of OnLine. Called at the start of each frame.
  static void Deliver();
  /// From now on, new lines wait until the first Deliver after ResumeDelivery. Calls can be nested.
  static void HoldDelivery();
  static void ResumeDelivery();
  /// Sets where lines go besides stderr. The sink may be called from any thread, but only by one at a time.
  static void SetSink(std::function<void(const LogLine&)> sink);
  /// Writes nothing to stderr, for tests that expect errors.
  static void Quiet(bool quiet);
};

/// Runs `call`. Catches and logs any exception, with the name of the object `who`.
template <class F>
void CatchAndLog(const Tracked* who, F&& call) {
  try {
    call();
  } catch (...) {
    Log::Exception(who);
  }
}

}  // namespace Engine
