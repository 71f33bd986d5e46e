/*
 * Converts between DateTime and whole seconds counted from startOfTime, and moves stored values
 * that count from 1970 to that base.
 */
#include "game/core/time/date_utilities.h"

#include "engine/system/clock.h"
#include "game/core/time/time_provider_service.h"

namespace Vexo::DateUtilities {

using QIV::TimeProviderService;
using std::chrono::seconds;

namespace {
constexpr std::int64_t secondsFrom1900To1970 =
    -std::chrono::duration_cast<seconds>(startOfTime.time_since_epoch()).count();
}

DateTime ConvertFromUnixTimestamp(std::int64_t timestampSeconds) {
  return startOfTime + seconds(timestampSeconds);
}
std::int64_t ConvertToUnixTimestamp(DateTime date) {
  return std::chrono::duration_cast<seconds>(date - startOfTime).count();
}
std::int64_t GetCurrentTimestamp() { return ConvertToUnixTimestamp(QIV::ServerNow()); }
std::int64_t GetCurrentLocalTimestamp() {
  return ConvertToUnixTimestamp(TimeProviderService::Instance().DeviceTimeNow());
}

bool DoesUnixTimestampNeedAdjustmentForNewTimeProvider(std::int64_t unixTimestamp) {
  // A count from 1900 that is below this limit would mean a date before 1970, so a small positive
  // value is taken to count from 1970. That works for 1970-based dates before 2040.
  return unixTimestamp > 0 && unixTimestamp < secondsFrom1900To1970;
}
std::int64_t AdjustUnixTimestampForNewTimeProviderService(std::int64_t unixTimestamp, bool isUtc) {
  return unixTimestamp + secondsFrom1900To1970 + (isUtc ? 0 : Engine::Clock::LocalOffsetSeconds(0));
}
std::int64_t CheckTimestampAndAdjustForNewTimeProvider(std::int64_t unixTimestamp, bool isUtc) {
  // With `isUtc`, 86400 becomes 2209075200, which is past the limit, so a second call leaves it
  // unchanged.
  return DoesUnixTimestampNeedAdjustmentForNewTimeProvider(unixTimestamp)
             ? AdjustUnixTimestampForNewTimeProviderService(unixTimestamp, isUtc)
             : unixTimestamp;
}

}  // namespace Vexo::DateUtilities
