#include "game/debug/journey/device_clock.h"

#include "engine/system/clock.h"

namespace QIV::Debug::DeviceClock {

namespace {
struct ClockErrors {
  std::int64_t utc = 0;   // error of the date and time, in milliseconds
  std::int64_t boot = 0;  // error of the time since the device was switched on, in milliseconds
};

/// Returns by how many milliseconds the clock is wrong, or 0.
std::int64_t RandomError(Engine::Random& random) {
  constexpr float hour = 3600e3f, day = 24 * hour, year = 365 * day;  // milliseconds
  constexpr float limits[] = {hour, day, 30 * day, 20 * year};
  constexpr float chanceOfRightTime = 0.4f;
  const float limit = PickRandom(random, limits);
  const float error = random.Float(-limit, limit);
  return random.Float() < chanceOfRightTime ? 0 : static_cast<std::int64_t>(error);
}

/// Makes the device report that it was switched on this long ago.
void SetTimeSinceBoot(ClockErrors& errors, std::int64_t milliseconds) {
  // Without an error, simulated devices report the time since 1970, as if they had been on ever since.
  const std::int64_t reportedWithoutError = Engine::Clock::TrueUtcMilliseconds();
  errors.boot = milliseconds - reportedWithoutError;
}

void Apply(const ClockErrors& errors) { Engine::Clock::SetDeviceError(errors.utc, errors.boot); }

std::string Describe(const ClockErrors& errors) {
  return errors.utc ? "wrong by " + std::to_string(errors.utc / 3'600'000) + " h" : "right";
}
}  // namespace

void SetInSettings(Robot& robot, Engine::Random& random) {
  constexpr float longestInSettings = 30;  // seconds
  auto& errors = robot.DeviceMemory<ClockErrors>();
  errors.utc = RandomError(random);
  robot.Note("mishap: the device's clock is set " + Describe(errors));
  robot.PauseGameFor(double(random.Float(2, longestInSettings)), [&] { Apply(errors); });
}

void RestoreErrors(Robot& robot) { Apply(robot.DeviceMemory<ClockErrors>()); }

void MaybeRebootDevice(Robot& robot, Engine::Random& random) {
  constexpr float chanceOfReboot = 0.15f, chanceOfEmptyBattery = 0.3f;
  if (random.Float() >= chanceOfReboot) return;
  auto& errors = robot.DeviceMemory<ClockErrors>();
  // The device was switched on after the last run of the game, which may have ended only a second ago.
  SetTimeSinceBoot(errors, /*milliseconds=*/1000);
  const bool isClockLost = random.Float() < chanceOfEmptyBattery;
  if (isClockLost) errors.utc = RandomError(random);
  robot.Note("mishap: the device was switched off, and its clock is " + Describe(errors));
  Apply(errors);
}

}  // namespace QIV::Debug::DeviceClock
