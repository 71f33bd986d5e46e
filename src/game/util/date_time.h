// Dates with a time of day.
#pragma once
#include <chrono>
#include <string>

namespace Vexo {

/// UTC unless a comment says otherwise. Local times are stored as if they were UTC.
using DateTime = std::chrono::sys_time<std::chrono::milliseconds>;

/// 1900-01-01. Our stored times count from here, like the times of time servers.
constexpr DateTime startOfTime{-std::chrono::seconds(2208988800)};

/// 0001-01-01: stands for "never" in records.
constexpr DateTime minDateTime{-std::chrono::seconds(62135596800)};

/// Returns text such as "2021-03-28T09:05:00Z".
std::string ToIso8601(DateTime date);
/// Reads dates such as "2021-03-28T09:05:00Z". Also reads "03/28/2021 09:05:00", which other clients and
/// backend scripts write. The "Z", the seconds or the whole time may be missing. Drops fractions of a second.
/// Returns minDateTime for anything else.
DateTime ParseDateTime(std::string_view text);

/// Drops the fraction. A time that is too long for an int becomes the longest one that fits.
int WholeSeconds(DateTime::duration time);

}  // namespace Vexo
