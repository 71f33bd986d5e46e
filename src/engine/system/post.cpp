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

struct PostedCalls {
  ~PostedCalls() {
    Calls dropped;  // destroyed on this thread, as calls may hold objects that belong to it
    std::lock_guard lock(inbox->guard);
    inbox->open = false;
    dropped.swap(inbox->arrived);
  }
  std::shared_ptr<Inbox> inbox = std::make_shared<Inbox>();
  Calls due;
  double frameTime = 0;  // total length of all frames so far
  std::multimap<double, std::function<void()>> delayed;
};

thread_local std::shared_ptr<Inbox> inboxOfWorker;  // set only in workers
}  // namespace

void Post(std::function<void()> call) {
  Inbox& inbox = inboxOfWorker ? *inboxOfWorker : *State::Get<PostedCalls>().inbox;
  std::lock_guard lock(inbox.guard);
  if (inbox.open) inbox.arrived.push_back(std::move(call));
}

void PostAfter(double seconds, std::function<void()> call) {
  auto& posted = State::Get<PostedCalls>();
  posted.delayed.emplace(posted.frameTime + seconds, std::move(call));
}

std::thread StartWorker(std::function<void()> work) {
  return std::thread([work = std::move(work), inbox = State::Get<PostedCalls>().inbox] {
    inboxOfWorker = inbox;
    CatchAndLog(/*who=*/nullptr, work);
  });
}

void RunPosted(double frameSeconds) {
  auto& posted = State::Get<PostedCalls>();
  {
    std::lock_guard lock(posted.inbox->guard);
    posted.due.swap(posted.inbox->arrived);  // calls posted from now on wait for the next frame
  }
  constexpr double rounding = 1e-9;  // seconds; the sum of many frames isn't exact
  posted.frameTime += frameSeconds;
  while (!posted.delayed.empty() && posted.delayed.begin()->first <= posted.frameTime + rounding)
    posted.due.push_back(std::move(posted.delayed.extract(posted.delayed.begin()).mapped()));
  for (auto& call : posted.due) CatchAndLog(/*who=*/nullptr, call);
  posted.due.clear();
}

}  // namespace Engine
