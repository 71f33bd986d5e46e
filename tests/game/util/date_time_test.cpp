/*
 * Each row goes through ParseDateTime and back to text through ToIso8601, so a wrong result from
 * either function shows as a different string.
 */
#include "game/util/date_time.h"

#include <gtest/gtest.h>

TEST(DateTime, ParseReadsOnlyIso8601AndTheAmericanForm) {
  constexpr const char* unreadable = "0001-01-01T00:00:00Z";  // what ParseDateTime returns for other texts
  // Missing seconds or a missing time count as zero, and a fraction is cut off, so 30.4567 comes
  // back as 30. 2028 is a leap year and 2027 isn't, which is why one 29 February is read and the
  // other refused. The row with `unreadable` as its text shows that this date can't be told from a
  // failure.
  const std::pair<const char*, const char*> cases[] = {{"2028-02-29T23:59:58Z", "2028-02-29T23:59:58Z"},
                                                       {"2027-03-01T10:20:30.4567Z", "2027-03-01T10:20:30Z"},
                                                       {"2027-03-01 10:20", "2027-03-01T10:20:00Z"},
                                                       {"1899-12-31", "1899-12-31T00:00:00Z"},
                                                       {"12/29/2026 01:18:50", "2026-12-29T01:18:50Z"},
                                                       {unreadable, unreadable},
                                                       {"", unreadable},
                                                       {"2027-02-29", unreadable},
                                                       {"2027-03-01T24:00:00Z", unreadable},
                                                       {"2027-03-01T10", unreadable},
                                                       {"2027-03-01T10:20:30+02:00", unreadable},
                                                       {"29/12/2026 01:18:50", unreadable},
                                                       {"3/1/2027", unreadable}};
  for (const auto& [text, expected] : cases)
    EXPECT_EQ(Vexo::ToIso8601(Vexo::ParseDateTime(text)), expected) << text;
}
