// A thread that does jobs one after the other.
#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

namespace Engine {

/// Its jobs may do what post.h allows a worker. The thread starts with the first one.
class Worker {
 public:
  Worker() = default;
  /// Finishes the jobs that it has.
  ~Worker();
  Worker(const Worker&) = delete;
  Worker& operator=(const Worker&) = delete;

  /// From the main thread. In a Simulation the job is done when this returns.
  void Run(std::function<void()> job);
  /// Waits until no job is left.
  void Finish();
  /// No job is left.
  bool Idle();

 private:
  void Work();

  std::mutex guard;
  std::condition_variable changed;
  std::deque<std::function<void()>> jobs;  // the first one may be running
  bool ending = false;
  std::thread thread;
};

}  // namespace Engine
