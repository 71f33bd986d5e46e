#include "engine/system/clock.h"

#include <atomic>
#include <chrono>
#include <cmath>
#include <ctime>
#include <fstream>
#include <limits>

#include "engine/base/state.h"

namespace Engine {

namespace {
// Worker threads read these values, but can't use the engine's State. So the values are global. When the
// State ends, `ClockReset` resets some of them.
std::atomic<std::int64_t> skippedMilliseconds;
// Set by SetDeviceError, in milliseconds. A simulated restart of the device changes the time since boot by
// `simulatedRestartShift`.
std::atomic<std::int64_t> deviceUtcError, simulatedRestartShift;
std::atomic<bool> isSimulated;              // see FollowFrames()
std::atomic<std::int64_t> simulationStart;  // simulatedMicroseconds at the start of the simulation
// Simulated time since 1970. This is also the time since boot, as if the device had been switched on in 1970.
std::atomic<std::int64_t> simulatedMicroseconds;

constexpr std::int64_t noServerTime = std::numeric_limits<std::int64_t>::min();
std::atomic<std::int64_t> serverUtcAtBoot = noServerTime;

/// A part of the State, so its destructor runs when the State ends.
struct ClockReset {
  ~ClockReset() {
    skippedMilliseconds = deviceUtcError = simulatedRestartShift = 0;
    serverUtcAtBoot = noServerTime;
  }
};

// Measures the time since boot, including the device's sleep.
#ifdef CLOCK_BOOTTIME
constexpr clockid_t bootClock = CLOCK_BOOTTIME;
#else
constexpr clockid_t bootClock = CLOCK_MONOTONIC;
#endif

std::int64_t Milliseconds(clockid_t clock) {
  timespec t{};
  clock_gettime(clock, &t);
  return std::int64_t{t.tv_sec} * 1000 + t.tv_nsec / 1000000;
}

const auto start = std::chrono::steady_clock::now();
}  // namespace

double Clock::RealSeconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

double Clock::SecondsSinceStart() {
  if (isSimulated) return static_cast<double>(simulatedMicroseconds - simulationStart) / 1e6;
  return RealSeconds() + static_cast<double>(skippedMilliseconds) / 1000;
}

std::int64_t Clock::BootMilliseconds() {
  if (isSimulated) return simulatedMicroseconds / 1000 + simulatedRestartShift;
  return Milliseconds(bootClock) + skippedMilliseconds + simulatedRestartShift;
}

static std::string ReadSystemBootId() {
  std::string id;
  std::getline(std::ifstream("/proc/sys/kernel/random/boot_id"), id);
  return id;
}

std::string Clock::BootId() {
  static const std::string systemBootId = ReadSystemBootId();
  const std::string id = isSimulated ? "simulated" : systemBootId;
  if (simulatedRestartShift == 0) return id;
  return id + '~' + std::to_string(simulatedRestartShift);  // differs after a simulated restart
}

std::int64_t Clock::UtcMilliseconds() { return TrueUtcMilliseconds() + deviceUtcError; }
std::int64_t Clock::TrueUtcMilliseconds() {
  return isSimulated ? simulatedMicroseconds / 1000 : Milliseconds(CLOCK_REALTIME) + skippedMilliseconds;
}

std::int64_t Clock::ServerUtcMilliseconds() {
  const std::int64_t atBoot = serverUtcAtBoot;
  return atBoot == noServerTime ? TrueUtcMilliseconds() : atBoot + BootMilliseconds();
}
void Clock::SetServerUtc(std::int64_t milliseconds) {
  State::Get<ClockReset>();  // undoes this change when the State ends
  serverUtcAtBoot = milliseconds - BootMilliseconds();
}

std::int64_t Clock::LocalOffsetSeconds(std::int64_t utcSeconds) {
  const auto moment = static_cast<std::time_t>(utcSeconds);
  std::tm local{};
  tzset();  // the player may have travelled
  return localtime_r(&moment, &local) ? local.tm_gmtoff : 0;
}

void Clock::Skip(double seconds) {
  if (isSimulated) return Advance(seconds);
  State::Get<ClockReset>();  // undoes this change when the State ends
  skippedMilliseconds += std::llround(seconds * 1000);
}

void Clock::SetDeviceError(std::int64_t utcMilliseconds, std::int64_t bootMilliseconds) {
  State::Get<ClockReset>();  // undoes this change when the State ends
  deviceUtcError = utcMilliseconds;
  simulatedRestartShift = bootMilliseconds;
}

void Clock::FollowFrames(std::optional<std::int64_t> utcMilliseconds) {
  simulationStart = simulatedMicroseconds = utcMilliseconds.value_or(0) * 1000;
  isSimulated = utcMilliseconds.has_value();
}

void Clock::Advance(double seconds) { simulatedMicroseconds += std::llround(seconds * 1e6); }

}  // namespace Engine
