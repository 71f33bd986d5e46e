#include "engine/system/post.h"

#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/base/log.h"
#include "engine/base/state.h"

namespace Engine {

namespace {
using Calls = std::vector<std::function<void()>>;

// Shared with the workers, which may still run when the engine's State has ended.
struct Inbox {
  std::mutex guard;
  Calls arrived;
  bool open = true;
};

struct Mail {
  ~Mail() {
    Calls dropped;  // destroyed on this thread, as calls may hold objects that belong to it
    std::lock_guard lock(inbox->guard);
    inbox->open = false;
    dropped.swap(inbox->arrived);
  }
  std::shared_ptr<Inbox> inbox = std::make_shared<Inbox>();
  Calls running;
  double time = 0;  // total length of all frames so far
  std::multimap<double, std::function<void()>> timed;
};

thread_local std::shared_ptr<Inbox> home;  // set only in workers
}  // namespace

void Post(std::function<void()> call) {
  Inbox& inbox = home ? *home : *State::Get<Mail>().inbox;
  std::lock_guard lock(inbox.guard);
  if (inbox.open) inbox.arrived.push_back(std::move(call));
}

void PostAfter(double seconds, std::function<void()> call) {
  auto& mail = State::Get<Mail>();
  mail.timed.emplace(mail.time + seconds, std::move(call));
}

std::thread StartWorker(std::function<void()> work) {
  return std::thread([work = std::move(work), inbox = State::Get<Mail>().inbox] {
    home = inbox;
    Guarded(nullptr, work);
  });
}

void RunPosted(double frameSeconds) {
  auto& mail = State::Get<Mail>();
  mail.running.clear();
  {
    std::lock_guard lock(mail.inbox->guard);
    mail.running.swap(mail.inbox->arrived);  // calls posted from now on wait for the next frame
  }
  constexpr double rounding = 1e-9;
  mail.time += frameSeconds;
  while (!mail.timed.empty() && mail.timed.begin()->first <= mail.time + rounding)
    mail.running.push_back(std::move(mail.timed.extract(mail.timed.begin()).mapped()));
  for (auto& call : mail.running) Guarded(nullptr, call);
  mail.running.clear();
}

}  // namespace Engine
