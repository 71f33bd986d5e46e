/*
 * Sleeps until due times spaced one interval apart, then measures the real time between wake-ups,
 * so a slightly late frame shortens the next sleep.
 */
#include "engine/app/pace.h"

#include <cmath>
#include <thread>

namespace Engine {

namespace {
constexpr double longestFrame = 0.1, physicsStep = 1 / 60., tolerance = 0.002;  // seconds
}

double Pace::RoundFrameTime(double seconds) {
  if (seconds >= longestFrame) return longestFrame;
  const double nearestMultiple = std::round(seconds / physicsStep) * physicsStep;
  // 0.0175 s is within 0.002 s of 1/60 s and becomes 1/60 s. 0.001 s rounds to the multiple 0, so
  // it is returned unchanged instead of vanishing.
  return nearestMultiple > 0 && std::abs(seconds - nearestMultiple) <= tolerance ? nearestMultiple : seconds;
}

double Pace::Wait(int framesPerSecond) {
  // `framesPerSecond` must be above 0.
  const auto frameInterval =
      std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(1. / framesPerSecond));
  nextFrameDue += frameInterval;
  // A frame that is more than one interval late isn't made up for by shorter ones.
  if (const auto now = Clock::now(); nextFrameDue + frameInterval < now) nextFrameDue = now;
  std::this_thread::sleep_until(nextFrameDue);
  const auto now = Clock::now();
  const std::chrono::duration<double> passed = now - lastFrame;
  lastFrame = now;
  return RoundFrameTime(passed.count());
}

void Pace::Restart() { lastFrame = nextFrameDue = Clock::now(); }

}  // namespace Engine
