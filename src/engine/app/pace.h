// Paces the frames: when one begins, and how long the last one counts.
#pragma once
#include <chrono>

namespace Engine {

class Pace {
 public:
  /// Waits until the next frame is due and returns the seconds since the last one, evened out.
  double Wait(int framesPerSecond);
  /// After a pause: what has passed does not count.
  void Restart();

  /// Cuts what is too long. What is near a whole number of steps of 1/60 s counts as that, so that a steady
  /// game makes one physics step a frame.
  static double Even(double seconds);

 private:
  using Clock = std::chrono::steady_clock;
  Clock::time_point last = Clock::now(), due = last;
};

}  // namespace Engine
