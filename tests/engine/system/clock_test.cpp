#include "engine/system/clock.h"

#include <gtest/gtest.h>

namespace Engine {
namespace {

TEST(Clock, TheDeviceCanBeMovedOnAndSetWrong) {
  const auto boot = Clock::BootMilliseconds(), utc = Clock::UtcMilliseconds();
  const auto near = [](std::int64_t from, std::int64_t to, std::int64_t apart) {
    return to - from >= apart && to - from < apart + 5000;
  };
  EXPECT_TRUE(near(boot, Clock::BootMilliseconds(), 0));
  Clock::Skip(3600);
  EXPECT_TRUE(near(boot, Clock::BootMilliseconds(), 3600000));
  EXPECT_TRUE(near(utc, Clock::UtcMilliseconds(), 3600000));
  EXPECT_TRUE(near(utc, Clock::TrueUtcMilliseconds(), 3600000));
  Clock::SetDeviceError(-7200000, -boot);
  EXPECT_TRUE(near(utc, Clock::UtcMilliseconds(), -3600000));
  EXPECT_TRUE(near(utc, Clock::TrueUtcMilliseconds(), 3600000));
  EXPECT_TRUE(near(0, Clock::BootMilliseconds(), 3600000));
}

TEST(Clock, LocalTimeFollowsTheZoneWithItsSummer) {
  setenv("TZ", "Europe/Berlin", 1);
  EXPECT_EQ(Clock::LocalOffsetSeconds(1704067200), 3600);  // January 2024
  EXPECT_EQ(Clock::LocalOffsetSeconds(1719792000), 7200);  // July
  setenv("TZ", "America/St_Johns", 1);
  EXPECT_EQ(Clock::LocalOffsetSeconds(1704067200), -12600);
  unsetenv("TZ");
}

}  // namespace
}  // namespace Engine
