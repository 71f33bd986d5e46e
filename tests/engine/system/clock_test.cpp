#include "engine/system/clock.h"

#include <gtest/gtest.h>

namespace Engine {
namespace {

constexpr std::int64_t hour = 3'600'000, durationOfTest = 5000;  // milliseconds

TEST(Clock, SkipMovesAllClocks) {
  const auto boot = Clock::BootMilliseconds(), utc = Clock::UtcMilliseconds();
  Clock::Skip(/*seconds=*/3600);
  EXPECT_NEAR(Clock::BootMilliseconds() - boot, hour, durationOfTest);
  EXPECT_NEAR(Clock::UtcMilliseconds() - utc, hour, durationOfTest);
  EXPECT_NEAR(Clock::TrueUtcMilliseconds() - utc, hour, durationOfTest);
}

TEST(Clock, ADeviceErrorMovesOnlyTheClocksOfTheDevice) {
  const auto boot = Clock::BootMilliseconds(), utc = Clock::UtcMilliseconds();
  // The device's clock is two hours slow, and the device has just been switched on again.
  Clock::SetDeviceError(/*utcMilliseconds=*/-2 * hour, /*bootMilliseconds=*/-boot);
  EXPECT_NEAR(Clock::UtcMilliseconds() - utc, -2 * hour, durationOfTest);
  EXPECT_NEAR(Clock::BootMilliseconds(), 0, durationOfTest);
  EXPECT_NEAR(Clock::TrueUtcMilliseconds() - utc, 0, durationOfTest);
}

TEST(Clock, LocalTimeFollowsTheZoneWithItsSummer) {
  setenv("TZ", "Europe/Berlin", 1);
  EXPECT_EQ(Clock::LocalOffsetSeconds(1704067200), 3600);  // January 2024
  EXPECT_EQ(Clock::LocalOffsetSeconds(1719792000), 7200);  // July
  setenv("TZ", "America/St_Johns", 1);
  EXPECT_EQ(Clock::LocalOffsetSeconds(1704067200), -12600);  // three and a half hours behind
  unsetenv("TZ");
}

}  // namespace
}  // namespace Engine
