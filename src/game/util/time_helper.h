// Durations as text, and the next time of day or interval.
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
  std::string googleFCMSenderId{};  // of this build, for a phone's push service
};

}  // namespace com::kvib::lib::vo

namespace com::kvib::lib::util::TimeHelper {

using Vexo::DateTime;

/// Returns the largest unit and the next, in the player's language: "2d 3h". Negative ones count as 0.
std::string FormatDuration(std::int64_t seconds);
/// Returns the next date at the moment's time of day: today's until that minute is over, then tomorrow's.
DateTime GetNextDate(const vo::MomentVO& moment, DateTime date);
/// Like GetNextDate, but returns tomorrow's date as soon as that minute begins.
inline DateTime GetNextDateAfter(const vo::MomentVO& moment, DateTime date) {
  return GetNextDate(moment, std::chrono::floor<std::chrono::minutes>(date) + std::chrono::minutes(1));
}
/// Returns the first multiple of `hours` after midnight that isn't before `now`.
DateTime GetNextIntervalByHours(int hours, DateTime now);
/// Converts seconds since 1970.
DateTime GetDateTimeByLinuxTimeStamp(std::int64_t seconds);

}  // namespace com::kvib::lib::util::TimeHelper

namespace QIV {
namespace TimeHelper = com::kvib::lib::util::TimeHelper;
using com::kvib::lib::vo::MomentVO;
using com::kvib::lib::vo::NotificationSettingsVO;
}  // namespace QIV
