// Formats durations, and finds the next date with a given time of day.
#pragma once
#include <cstdint>
#include <optional>

#include "engine/describe/description.h"
#include "game/util/date_time.h"

namespace com::kvib::lib::vo {

/// A time of day.
struct MomentVO {
  static void Describe(Engine::Description<MomentVO>& d) { d.Fields<&MomentVO::hour, &MomentVO::minute>(); }
  int hour = 0, minute = 0;
};

struct NotificationSettingsVO {
  static void Describe(Engine::Description<NotificationSettingsVO>& d);
  /// No notification is shown between these two, if both are set.
  std::optional<MomentVO> localNotificationSleepTimeStart{}, localNotificationSleepTimeEnd{};
  std::string googleFCMSenderId{};  // this build's id at the phone's push service
};

}  // namespace com::kvib::lib::vo

namespace com::kvib::lib::util::TimeHelper {

using Vexo::DateTime;

/// Returns the largest unit and the next smaller one in the player's language, such as "2d 3h". Negative
/// durations count as 0.
std::string FormatDuration(std::int64_t seconds);
/// Returns the next date with the time of day `moment`, which can be in the same minute as `date`. Keeps the
/// fraction of a second that `date` has.
DateTime GetNextDate(const vo::MomentVO& moment, DateTime date);
/// Like GetNextDate, but the result is always later than `date`.
inline DateTime GetNextDateAfter(const vo::MomentVO& moment, DateTime date) {
  return GetNextDate(moment, std::chrono::floor<std::chrono::minutes>(date) + std::chrono::minutes(1));
}
/// Divides the day into intervals of `hours`, from midnight on. Returns the next start of an interval, which
/// may be `now`.
DateTime GetNextIntervalByHours(int hours, DateTime now);
DateTime GetDateTimeByLinuxTimeStamp(std::int64_t seconds);

}  // namespace com::kvib::lib::util::TimeHelper

namespace QIV {
namespace TimeHelper = com::kvib::lib::util::TimeHelper;
using com::kvib::lib::vo::MomentVO;
using com::kvib::lib::vo::NotificationSettingsVO;
}  // namespace QIV
