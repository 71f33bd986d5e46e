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
/// "error: " and the like, to stand before the text; nothing for a plain line.
const char* Prefix(LogKind kind);

struct LogLine {
  std::string text;
  Stack stack;
  LogKind kind = LogKind::Log;
};

/// May be called from any thread. Handlers run at once when the line comes from the main thread outside of a
/// handler and of drawing; else at the start of the next frame.
class Log {
 public:
  static void Error(std::string_view text) { Write(LogKind::Error, text); }
  static void Assert(std::string_view text) { Write(LogKind::Assert, text); }
  static void Warning(std::string_view text) { Write(LogKind::Warning, text); }
  static void Info(std::string_view text) { Write(LogKind::Log, text); }
  static void Write(LogKind kind, std::string_view text);
  /// Inside a catch: what was thrown, by whom, and the stack of its throw. The same one again is left out.
  static void Exception(const Tracked* who);

  static Signal<const LogLine&>& OnLine();
  /// Hands waiting lines to the handlers; the frame does it first of all.
  static void Deliver();
  /// While held, lines wait for the next Deliver.
  static void Hold(bool hold);
  /// Where lines go besides stderr. Called from any thread, one at a time.
  static void SetSink(std::function<void(const LogLine&)> sink);
  /// Tests that expect errors keep stderr clean.
  static void Quiet(bool quiet);
};

/// Catches what the call throws and logs it, with `who`.
template <class F>
void Guarded(const Tracked* who, F&& call) {
  try {
    call();
  } catch (...) {
    Log::Exception(who);
  }
}

}  // namespace Engine
