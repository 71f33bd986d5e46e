#include "game/util/time_helper.h"

#include <gtest/gtest.h>

#include "engine/text/terms.h"
#include "game/util/loca_helper.h"

namespace com::kvib::lib::util {
namespace {

using namespace std::chrono;

TEST(TimeHelper, TellsDurationsInTheTwoLargestUnits) {
  Engine::Terms::Import(
      "Key,English\nMisc/DurationFormatDays,{0}d {1}h\nMisc/DurationFormatHours,{0}h {1}m\n"
      "Misc/DurationFormatMinutes,{0}m {1}s\nMisc/DurationFormatSeconds,{0}s\n");
  // Seconds, and their text. The longest duration is what fits into 32 bits: 24855 days and 3 hours.
  const std::pair<std::int64_t, const char*> cases[] = {
      {-1, "0s"},      {0, "0s"},          {59, "59s"},      {60, "1m 0s"},     {3599, "59m 59s"},
      {3600, "1h 0m"}, {86399, "23h 59m"}, {86400, "1d 0h"}, {273600, "3d 4h"}, {2'300'000'000, "24855d 3h"}};
  for (auto& [seconds, text] : cases) EXPECT_EQ(TimeHelper::FormatDuration(seconds), text);
}

TEST(TimeHelper, FindsTheNextTimeOfDayOrFullInterval) {
  const Vexo::DateTime day = sys_days(2024y / 2 / 28);
  const vo::MomentVO halfPastTen{10, 30};
  // Takes and returns the time since the beginning of the day.
  const auto next = [&](auto time) { return TimeHelper::GetNextDate(halfPastTen, day + time) - day; };
  EXPECT_EQ(next(9h), 10h + 30min);
  EXPECT_EQ(next(10h + 30min + 45s), 10h + 30min) << "the moment must count until its minute is over";
  EXPECT_EQ(next(10h + 31min), 24h + 10h + 30min);

  // Every eight hours: at midnight, 8 and 16 o'clock.
  EXPECT_EQ(TimeHelper::GetNextIntervalByHours(8, day + 9h + 15min), day + 16h);
  EXPECT_EQ(TimeHelper::GetNextIntervalByHours(8, day + 16h), day + 16h);

  EXPECT_EQ(Vexo::ToIso8601(day + 24h + 9h + 5min + 999ms), "2024-02-29T09:05:00Z");
  EXPECT_EQ(Vexo::ToIso8601(Vexo::startOfTime), "1900-01-01T00:00:00Z");
}

TEST(LocaHelper, UsesTheTermForAnAmountIfThereIsOne) {
  Engine::Terms::Import("Key,English\nGem,{0} gems\nGem_A1,one gem\n");  // _A1: for the amount 1
  EXPECT_EQ(LocaHelper::GetLocalizationWithAmount("Gem", 1, /*fillInAmount=*/true), "one gem");
  EXPECT_EQ(LocaHelper::GetLocalizationWithAmount("Gem", 5, true), "5 gems");
  EXPECT_EQ(LocaHelper::GetLocalizationWithAmount("Gem", 5, /*fillInAmount=*/false), "{0} gems");
  EXPECT_FALSE(LocaHelper::LocalizationForAmountExists("Gem", 5));
}

}  // namespace
}  // namespace com::kvib::lib::util
