// A thread that does jobs one after the other.
#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

namespace Engine {

/// Jobs may do whatever StartWorker allows. The thread starts with the first job.
class Worker {
 public:
  Worker() = default;
  /// Waits until no job is left.
  ~Worker();
  Worker(const Worker&) = delete;
  Worker& operator=(const Worker&) = delete;

  /// Main thread only. In a Simulation, the job is done when this function returns.
  void Run(std::function<void()> job);
  /// Waits until no job is left.
  void Finish();
  /// Whether all jobs are done.
  bool Idle();

 private:
  void RunJobs();

  std::mutex guard;
  std::condition_variable jobsChanged;
  std::deque<std::function<void()>> jobs;  // the first one may be running
  bool ending = false;
  std::thread thread;
};

}  // namespace Engine
