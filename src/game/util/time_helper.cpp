/*
 * Turns seconds into a localized text of two units, and calculates dates from midnight of a given
 * day. The date functions take the current date as a parameter instead of reading a clock, so
 * equal input gives equal results. The end of the file describes the notification settings to the
 * engine by listing their fields.
 */
#include "game/util/time_helper.h"

#include <algorithm>
#include <climits>

#include "game/util/script_localization.h"
#include "game/util/string_builder.h"

namespace com::kvib::lib::util::TimeHelper {

using namespace std::chrono;

std::string FormatDuration(std::int64_t duration) {
  namespace Misc = Loc::ScriptLocalization::Misc;
  // Limits the value before the cast, so that a duration beyond the range of int becomes INT_MAX
  // instead of wrapping to a wrong number.
  const int seconds = static_cast<int>(std::clamp<std::int64_t>(duration, 0, INT_MAX));
  constexpr int minute = 60, hour = 60 * minute, day = 24 * hour;
  // The returned string is a copy, because the next call on the same thread clears the builder.
  const auto format = [](const std::string& term, int larger, int smaller) {
    static thread_local Vexo::GCFree::Strings::StringBuilder text(32);  // reused, as timers call this often
    return std::string(text.Clear().AppendFormat(term, larger, smaller).ToString());
  };
  // 183600 seconds give 183600 / 86400 = 2 days, and the remaining 10800 / 3600 = 3 hours. What is
  // left below the smaller unit is dropped, not rounded.
  if (seconds >= day) return format(Misc::DurationFormatDays(), seconds / day, seconds % day / hour);
  if (seconds >= hour) return format(Misc::DurationFormatHours(), seconds / hour, seconds % hour / minute);
  if (seconds >= minute) return format(Misc::DurationFormatMinutes(), seconds / minute, seconds % minute);
  return format(Misc::DurationFormatSeconds(), seconds, 0);
}

DateTime GetNextDate(const vo::MomentVO& moment, DateTime date) {
  const auto today = floor<days>(date);
  const auto timeOfDay = hours(moment.hour) + minutes(moment.minute);
  // Compares whole minutes. For the moment 8:30, a date at 8:30:45.25 hasn't passed it and leads
  // to 8:30:00.25 on the same day, while 8:31 leads to the next day.
  const bool hasPassedToday = floor<minutes>(date) - today > timeOfDay;
  const auto next = today + timeOfDay + (hasPassedToday ? days(1) : days(0));
  const auto fractionOfSecond = date - floor<seconds>(date);
  return next + fractionOfSecond;
}

DateTime GetNextIntervalByHours(int hours, DateTime now) {
  // Steps on from midnight: with 6 hours, 13:00 leads to 18:00, and exactly 12:00 stays 12:00. A
  // step is at least one hour, as the loop would never end with 0 or a negative number. The
  // parameter hides the chrono type of the same name, which therefore needs its full name.
  DateTime next = floor<days>(now);
  while (next < now) next += std::chrono::hours(std::max(hours, 1));
  return next;
}

DateTime GetDateTimeByLinuxTimeStamp(std::int64_t seconds) { return DateTime(std::chrono::seconds(seconds)); }

}  // namespace com::kvib::lib::util::TimeHelper

namespace com::kvib::lib::vo {

void NotificationSettingsVO::Describe(Engine::Description<NotificationSettingsVO>& d) {
  using N = NotificationSettingsVO;
  d.Fields<&N::localNotificationSleepTimeStart, &N::localNotificationSleepTimeEnd, &N::googleFCMSenderId>();
}

}  // namespace com::kvib::lib::vo
