#include "engine/system/clock.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace Engine {
namespace {

constexpr std::int64_t hour = 3'600'000;  // milliseconds

/// The clocks also run during a test, so they may be a little past the expected time, but never before it.
auto IsJustPast(std::int64_t expected) {
  constexpr std::int64_t durationOfTest = 5000;
  return testing::AllOf(testing::Ge(expected), testing::Lt(expected + durationOfTest));
}

TEST(Clock, SkipMovesAllClocks) {
  const auto boot = Clock::BootMilliseconds(), utc = Clock::UtcMilliseconds();
  Clock::Skip(/*seconds=*/3600);
  EXPECT_THAT(Clock::BootMilliseconds() - boot, IsJustPast(hour));
  EXPECT_THAT(Clock::UtcMilliseconds() - utc, IsJustPast(hour));
  EXPECT_THAT(Clock::TrueUtcMilliseconds() - utc, IsJustPast(hour));
}

TEST(Clock, ADeviceErrorMovesOnlyTheClocksOfTheDevice) {
  const auto boot = Clock::BootMilliseconds(), utc = Clock::UtcMilliseconds();
  Clock::Skip(/*seconds=*/3600);  // an error must not undo this
  // The device's clock is two hours slow, and the device was switched on when the test began.
  Clock::SetDeviceError(/*utcMilliseconds=*/-2 * hour, /*bootMilliseconds=*/-boot);
  EXPECT_THAT(Clock::UtcMilliseconds() - utc, IsJustPast(-hour));
  EXPECT_THAT(Clock::BootMilliseconds(), IsJustPast(hour));
  EXPECT_THAT(Clock::TrueUtcMilliseconds() - utc, IsJustPast(hour));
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
