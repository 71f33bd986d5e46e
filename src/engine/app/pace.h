// Decides when a frame begins, and how much time it covers.
#pragma once
#include <chrono>

namespace Engine {

class Pace {
 public:
  /// Waits until the next frame is due and returns the seconds since the last one, rounded by RoundFrameTime.
  double Wait(int framesPerSecond);
  /// Call this function after a pause, so that the pause doesn't count.
  void Restart();

  /// Limits `seconds` to 0.1. If the time is close to a multiple of 1/60 s, returns that multiple. So at 60
  /// frames per second, each frame has exactly one physics step.
  static double RoundFrameTime(double seconds);

 private:
  using Clock = std::chrono::steady_clock;
  Clock::time_point lastFrame = Clock::now(), nextFrameDue = lastFrame;
};

}  // namespace Engine
