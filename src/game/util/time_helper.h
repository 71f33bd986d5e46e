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

/// In the player's language, with the largest unit and the one below it: "2d 3h". A negative one counts as 0.
std::string FormatDuration(std::int64_t seconds);
/// Today when the moment has not passed, else tomorrow. The same minute has not passed.
DateTime GetNextDate(const vo::MomentVO& moment, DateTime date);
/// The same, but always later than the date: within the moment's minute it is tomorrow's.
inline DateTime GetNextDateAfter(const vo::MomentVO& moment, DateTime date) {
  return GetNextDate(moment, std::chrono::floor<std::chrono::minutes>(date) + std::chrono::minutes(1));
}
/// Counts so many hours again and again from midnight, up to the first time that is not over.
DateTime GetNextIntervalByHours(int hours, DateTime now);
/// Of seconds since 1970.
DateTime GetDateTimeByLinuxTimeStamp(std::int64_t seconds);

}  // namespace com::kvib::lib::util::TimeHelper

namespace QIV {
namespace TimeHelper = com::kvib::lib::util::TimeHelper;
using com::kvib::lib::vo::MomentVO;
using com::kvib::lib::vo::NotificationSettingsVO;
}  // namespace QIV
