#include "engine/system/worker.h"

#include "engine/base/log.h"
#include "engine/system/post.h"
#include "engine/system/simulation.h"

namespace Engine {

Worker::~Worker() {
  {
    std::lock_guard lock(guard);
    ending = true;
  }
  jobsChanged.notify_all();
  if (thread.joinable()) thread.join();
}

void Worker::Run(std::function<void()> job) {
  if (!thread.joinable()) thread = StartWorker([this] { RunJobs(); });
  {
    std::lock_guard lock(guard);
    jobs.push_back(std::move(job));
  }
  jobsChanged.notify_all();
  if (Simulation::Running()) Finish();
}

void Worker::Finish() {
  std::unique_lock lock(guard);
  jobsChanged.wait(lock, [this] { return jobs.empty(); });
}

bool Worker::Idle() {
  std::lock_guard lock(guard);
  return jobs.empty();
}

/// Runs on the thread, until `ending` is set and no job is left.
void Worker::RunJobs() {
  std::unique_lock lock(guard);
  for (;;) {
    jobsChanged.wait(lock, [this] { return ending || !jobs.empty(); });
    if (jobs.empty()) return;
    // The job's place in the queue is removed last, as Finish() waits until the queue is empty.
    std::function<void()> job = std::move(jobs.front());
    lock.unlock();
    CatchAndLog(/*who=*/nullptr, job);
    job = nullptr;  // destroys what the job has captured, before Finish() can return
    lock.lock();
    jobs.pop_front();
    jobsChanged.notify_all();
  }
}

}  // namespace Engine
