// The game's stored times: whole seconds since 1900, though their names speak of Unix.
#pragma once
#include <cstdint>

#include "game/util/date_time.h"

namespace Vexo::DateUtilities {

DateTime ConvertFromUnixTimestamp(std::int64_t timestampSeconds);
std::int64_t ConvertToUnixTimestamp(DateTime date);
/// By server time.
std::int64_t GetCurrentTimestamp();
/// By server time, in the player's time zone.
std::int64_t GetCurrentLocalTimestamp();

/// Whether the timestamp counts from 1970, as in older versions. Timestamps that count from 1900 are larger.
bool DoesUnixTimestampNeedAdjustmentForNewTimeProvider(std::int64_t unixTimestamp);
/// Converts seconds since 1970 to seconds since 1900. If `isUtc` is false, also adds the offset that the
/// player's time zone had in 1970.
std::int64_t AdjustUnixTimestampForNewTimeProviderService(std::int64_t unixTimestamp, bool isUtc);
/// Calls AdjustUnixTimestampForNewTimeProviderService if the timestamp counts from 1970. Returns all others
/// unchanged. 0 and less mean that no time is set.
std::int64_t CheckTimestampAndAdjustForNewTimeProvider(std::int64_t unixTimestamp, bool isUtc);

}  // namespace Vexo::DateUtilities
