#include "engine/system/clock.h"

#include <gtest/gtest.h>

namespace Engine {
namespace {

TEST(Clock, SkipMovesAllClocksAndADeviceErrorOnlyThoseOfTheDevice) {
  const auto boot = Clock::BootMilliseconds(), utc = Clock::UtcMilliseconds();
  constexpr std::int64_t hour = 3'600'000;
  // allows for the time that the test takes
  const auto isLaterBy = [](std::int64_t difference, std::int64_t from, std::int64_t to) {
    return to - from >= difference && to - from < difference + 5000;
  };
  EXPECT_TRUE(isLaterBy(0, boot, Clock::BootMilliseconds()));
  Clock::Skip(3600);
  EXPECT_TRUE(isLaterBy(hour, boot, Clock::BootMilliseconds()));
  EXPECT_TRUE(isLaterBy(hour, utc, Clock::UtcMilliseconds()));
  EXPECT_TRUE(isLaterBy(hour, utc, Clock::TrueUtcMilliseconds()));

  // a clock that is two hours slow, and a restart at the time when the test began
  Clock::SetDeviceError(-2 * hour, -boot);
  EXPECT_TRUE(isLaterBy(-hour, utc, Clock::UtcMilliseconds()));
  EXPECT_TRUE(isLaterBy(hour, utc, Clock::TrueUtcMilliseconds()));
  EXPECT_TRUE(isLaterBy(hour, 0, Clock::BootMilliseconds()));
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
