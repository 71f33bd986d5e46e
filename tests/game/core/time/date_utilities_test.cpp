#include "game/core/time/date_utilities.h"

#include <gtest/gtest.h>

namespace Vexo::DateUtilities {
namespace {

TEST(DateUtilities, StoredSecondsSince1970BecomeSecondsSince1900) {
  constexpr std::int64_t from1900To1970 = 2'208'988'800;  // smaller timestamps are taken to count from 1970
  constexpr std::int64_t timeZone = 9 * 3600;             // the player's, in Tokyo
  const struct {
    std::int64_t stored;
    bool isUtc;  // if not, the result is in the player's time zone
    std::int64_t expected;
  } cases[] = {{1'500'000'000, true, 1'500'000'000 + from1900To1970},
               {1'500'000'000, false, 1'500'000'000 + from1900To1970 + timeZone},
               {from1900To1970 - 1, true, from1900To1970 - 1 + from1900To1970},
               // These count from 1900 already.
               {from1900To1970, false, from1900To1970},
               {3'708'988'800, true, 3'708'988'800},
               // 0 and less are no dates.
               {0, false, 0},
               {-5, true, -5}};
  setenv("TZ", "Asia/Tokyo", 1);
  for (auto& c : cases)
    EXPECT_EQ(CheckTimestampAndAdjustForNewTimeProvider(c.stored, c.isUtc), c.expected) << c.stored;
  unsetenv("TZ");
}

TEST(DateUtilities, ConvertsBetweenDatesAndSecondsSince1900) {
  // Against their names, these two functions also count from 1900. Timestamps have no milliseconds.
  EXPECT_EQ(ToIso8601(ConvertFromUnixTimestamp(3'708'988'800)), "2017-07-14T02:40:00Z");
  EXPECT_EQ(ConvertToUnixTimestamp(ConvertFromUnixTimestamp(3'708'988'800) + std::chrono::milliseconds(999)),
            3'708'988'800);
}

}  // namespace
}  // namespace Vexo::DateUtilities
