// The game's stored times: whole seconds since 1900, though their names speak of Unix.
#pragma once
#include <cstdint>

#include "game/util/date_time.h"

namespace Vexo::DateUtilities {

DateTime ConvertFromUnixTimestamp(std::int64_t timestampSeconds);
std::int64_t ConvertToUnixTimestamp(DateTime date);
/// By server time.
std::int64_t GetCurrentTimestamp();
/// The same on the player's clock.
std::int64_t GetCurrentLocalTimestamp();

/// Older versions counted from 1970. No time that we store since lies before that year.
bool DoesUnixTimestampNeedAdjustmentForNewTimeProvider(std::int64_t unixTimestamp);
/// From 1970 to 1900. What is not UTC was counted from the player's own midnight of 1970.
std::int64_t AdjustUnixTimestampForNewTimeProviderService(std::int64_t unixTimestamp, bool isUtc);
/// Adjusts what needs it. 0 and less is no time and stays.
std::int64_t CheckTimestampAndAdjustForNewTimeProvider(std::int64_t unixTimestamp, bool isUtc);

}  // namespace Vexo::DateUtilities
