#include "engine/system/post.h"

#include <memory>
#include <mutex>
#include <vector>

#include "engine/base/log.h"
#include "engine/base/state.h"

namespace Engine {

namespace {
using Calls = std::vector<std::function<void()>>;

// Shared with the workers: one may still run when the engine has ended.
struct Inbox {
  std::mutex guard;
  Calls arrived;
  bool open = true;
};

struct Mail {
  ~Mail() {
    Calls dropped;  // destroyed here: what they hold belongs to this thread
    std::lock_guard lock(inbox->guard);
    inbox->open = false;
    dropped.swap(inbox->arrived);
  }
  std::shared_ptr<Inbox> inbox = std::make_shared<Inbox>();
  Calls running;
};

thread_local std::shared_ptr<Inbox> home;  // of a worker
}  // namespace

void Post(std::function<void()> call) {
  Inbox& inbox = home ? *home : *State::Part<Mail>().inbox;
  std::lock_guard lock(inbox.guard);
  if (inbox.open) inbox.arrived.push_back(std::move(call));
}

std::thread StartWorker(std::function<void()> work) {
  return std::thread([work = std::move(work), inbox = State::Part<Mail>().inbox] {
    home = inbox;
    Guarded(nullptr, work);
  });
}

void RunPosted() {
  auto& mail = State::Part<Mail>();
  mail.running.clear();
  {
    std::lock_guard lock(mail.inbox->guard);
    mail.running.swap(mail.inbox->arrived);  // what these post waits for the next frame
  }
  for (auto& call : mail.running) Guarded(nullptr, call);
  mail.running.clear();
}

}  // namespace Engine
