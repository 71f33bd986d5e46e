#include "game/core/time/date_utilities.h"

#include <gtest/gtest.h>

namespace Vexo::DateUtilities {
namespace {

TEST(DateUtilities, StoredSecondsSince1970BecomeSecondsSince1900) {
  // From 1900 to 1970 there were 2,208,988,800 s. So smaller timestamps are taken to count from 1970.
  const struct {
    std::int64_t stored;
    bool isUtc;  // if not, it is in the player's time zone, here 9 h ahead
    std::int64_t expected;
  } cases[] = {{1'500'000'000, true, 3'708'988'800},
               {1'500'000'000, false, 3'708'988'800 + 9 * 3600},
               {3'708'988'800, true, 3'708'988'800},
               {2'208'988'800, false, 2'208'988'800},
               {2'208'988'799, true, 4'417'977'599},
               {0, false, 0},  // 0 and less are no dates, and stay
               {-5, true, -5}};
  setenv("TZ", "Asia/Tokyo", 1);
  for (auto& c : cases)
    EXPECT_EQ(CheckTimestampAndAdjustForNewTimeProvider(c.stored, c.isUtc), c.expected) << c.stored;
  unsetenv("TZ");

  // Against their names, these two functions also count from 1900. Timestamps have no milliseconds.
  EXPECT_EQ(ToIso8601(ConvertFromUnixTimestamp(3'708'988'800)), "2017-07-14T02:40:00Z");
  EXPECT_EQ(ConvertToUnixTimestamp(ConvertFromUnixTimestamp(3'708'988'800) + std::chrono::milliseconds(999)),
            3'708'988'800);
}

}  // namespace
}  // namespace Vexo::DateUtilities
