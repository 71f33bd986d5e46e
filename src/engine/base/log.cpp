#include "engine/base/log.h"

#include <cstdio>
#include <deque>
#include <mutex>
#include <thread>

#include "engine/base/listener.h"
#include "engine/base/state.h"

namespace Engine {

namespace {
struct LoggedException {
  Stack stack;
  std::string text;
};
std::mutex logMutex;
struct LogState;
LogState* currentLog = nullptr;  // used by all threads; protected by `logMutex`

/// Belongs to an engine State. While a State is used inside another one, lines go to the inner one's log.
struct LogState {
  LogState() {
    std::lock_guard lock(logMutex);
    outer = std::exchange(currentLog, this);
  }
  ~LogState() {
    std::lock_guard lock(logMutex);
    currentLog = outer;
  }
  LogState* outer;
  Signal<const LogLine&> onLine;
  std::deque<LogLine> undelivered;
  std::vector<LoggedException> loggedExceptions;
  std::function<void(const LogLine&)> sink;
  std::thread::id mainThread = std::this_thread::get_id();
  int holdCount = 0;
  bool quiet = false;
};

void CreateLogStateIfEngineRuns() {
  if (State::Exists()) State::Get<LogState>();
}

void WriteLine(LogLine line) {
  CreateLogStateIfEngineRuns();
  std::unique_lock lock(logMutex);
  LogState* log = currentLog;  // null if no engine runs: then the line only goes to stderr
  if (!log || !log->quiet) std::fprintf(stderr, "%s%s\n", Prefix(line.kind), line.text.c_str());
  if (!log) return;
  if (log->sink) log->sink(line);
  log->undelivered.push_back(std::move(line));
  // Only the main thread calls listeners, so the lines of other threads wait for it.
  const bool deliverNow = std::this_thread::get_id() == log->mainThread && !log->holdCount;
  lock.unlock();
  if (deliverNow) Log::Deliver();
}
}  // namespace

const char* Prefix(LogKind kind) {
  switch (kind) {
    case LogKind::Error: return "error: ";
    case LogKind::Assert: return "assert: ";
    case LogKind::Warning: return "warning: ";
    case LogKind::Exception: return "exception: ";
    case LogKind::Log: break;
  }
  return "";
}

void Log::Write(LogKind kind, std::string_view text) { WriteLine({std::string(text), StackHere(), kind}); }

void Log::Exception(const Tracked* who) {
  std::string text = who ? who->LogName() : "";
  if (!text.empty()) text += ": ";
  try {
    throw;  // the exception that the caller has caught
  } catch (const std::exception& e) {
    text += e.what();
  } catch (...) {
    text += "unknown exception";
  }
  const Stack stack = StackOfThrow();
  CreateLogStateIfEngineRuns();
  {
    std::lock_guard lock(logMutex);
    if (currentLog) {
      for (auto& e : currentLog->loggedExceptions)
        if (e.stack == stack && e.text == text) return;
      currentLog->loggedExceptions.push_back({stack, text});
    }
  }
  WriteLine({std::move(text), stack, LogKind::Exception});
}

Signal<const LogLine&>& Log::OnLine() { return State::Get<LogState>().onLine; }

void Log::Deliver() {
  auto& log = State::Get<LogState>();
  if (log.holdCount) return;
  HoldDelivery();  // listeners may log more lines, which wait for the next call
  std::unique_lock lock(logMutex);
  for (std::size_t n = log.undelivered.size(); n > 0; --n) {
    const LogLine line = std::move(log.undelivered.front());
    log.undelivered.pop_front();
    lock.unlock();
    log.onLine(line);
    lock.lock();
  }
  lock.unlock();
  ResumeDelivery();
}

void Log::HoldDelivery() { ++State::Get<LogState>().holdCount; }
void Log::ResumeDelivery() { --State::Get<LogState>().holdCount; }

void Log::SetSink(std::function<void(const LogLine&)> sink) {
  auto& log = State::Get<LogState>();
  std::lock_guard lock(logMutex);
  log.sink = std::move(sink);
}

void Log::Quiet(bool quiet) {
  auto& log = State::Get<LogState>();
  std::lock_guard lock(logMutex);
  log.quiet = quiet;
}

}  // namespace Engine
