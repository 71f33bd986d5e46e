#include "engine/app/pace.h"

#include <cmath>
#include <thread>
#include <utility>

namespace Engine {

namespace {
constexpr double longest = 0.1, step = 1 / 60., near = 0.002;
}

double Pace::RoundFrameTime(double seconds) {
  if (seconds >= longest) return longest;
  const double whole = std::round(seconds / step) * step;
  return whole > 0 && std::abs(seconds - whole) <= near ? whole : seconds;
}

double Pace::Wait(int framesPerSecond) {
  const auto length =
      std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(1. / framesPerSecond));
  due += length;
  if (const auto now = Clock::now(); due + length < now) due = now;  // too late to catch up
  std::this_thread::sleep_until(due);
  const auto now = Clock::now();
  const std::chrono::duration<double> passed = now - std::exchange(last, now);
  return RoundFrameTime(passed.count());
}

void Pace::Restart() { last = due = Clock::now(); }

}  // namespace Engine
