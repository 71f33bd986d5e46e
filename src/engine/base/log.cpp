#include "engine/base/log.h"

#include <cstdio>
#include <deque>
#include <mutex>
#include <thread>

#include "engine/base/listener.h"
#include "engine/base/state.h"

namespace Engine {

namespace {
struct Thrown {
  Stack stack;
  std::string text;
};
std::mutex guard;
struct Lines;
Lines* latest = nullptr;  // used by all threads; protected by `guard`

struct Lines {
  Lines() {
    std::lock_guard lock(guard);
    before = std::exchange(latest, this);
  }
  ~Lines() {
    std::lock_guard lock(guard);
    latest = before;
  }
  Lines* before;
  Signal<const LogLine&> onLine;
  std::deque<LogLine> waiting;
  std::vector<Thrown> exceptions;
  std::function<void(const LogLine&)> sink;
  std::thread::id main = std::this_thread::get_id();
  int held = 0;
  bool quiet = false;
};

void Put(LogLine line) {
  if (State::Exists()) State::Part<Lines>();
  std::unique_lock lock(guard);
  Lines* lines = latest;  // without a running engine there is only stderr
  if (!lines || !lines->quiet) std::fprintf(stderr, "%s%s\n", Prefix(line.kind), line.text.c_str());
  if (!lines) return;
  if (lines->sink) lines->sink(line);
  lines->waiting.push_back(std::move(line));
  const bool now = std::this_thread::get_id() == lines->main && !lines->held;
  lock.unlock();
  if (now) Log::Deliver();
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

void Log::Write(LogKind kind, std::string_view text) { Put({std::string(text), StackHere(), kind}); }

void Log::Exception(const Tracked* who) {
  std::string text = who ? who->Where() : "";
  if (!text.empty()) text += ": ";
  try {
    throw;
  } catch (const std::exception& e) {
    text += e.what();
  } catch (...) {
    text += "unknown exception";
  }
  const Stack stack = StackOfThrow();
  if (State::Exists()) State::Part<Lines>();
  {
    std::lock_guard lock(guard);
    if (latest) {
      for (auto& e : latest->exceptions)
        if (e.stack == stack && e.text == text) return;
      latest->exceptions.push_back({stack, text});
    }
  }
  Put({std::move(text), stack, LogKind::Exception});
}

Signal<const LogLine&>& Log::OnLine() { return State::Part<Lines>().onLine; }

void Log::Deliver() {
  auto& lines = State::Part<Lines>();
  if (lines.held) return;
  Hold(true);  // listeners may log more lines, which wait for the next call
  std::unique_lock lock(guard);
  for (std::size_t n = lines.waiting.size(); n > 0; --n) {
    const LogLine line = std::move(lines.waiting.front());
    lines.waiting.pop_front();
    lock.unlock();
    lines.onLine(line);
    lock.lock();
  }
  lock.unlock();
  Hold(false);
}

void Log::Hold(bool hold) { State::Part<Lines>().held += hold ? 1 : -1; }

void Log::SetSink(std::function<void(const LogLine&)> sink) {
  auto& lines = State::Part<Lines>();
  std::lock_guard lock(guard);
  lines.sink = std::move(sink);
}

void Log::Quiet(bool quiet) {
  auto& lines = State::Part<Lines>();
  std::lock_guard lock(guard);
  lines.quiet = quiet;
}

}  // namespace Engine
