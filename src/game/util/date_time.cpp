/*
 * Turns dates into ISO 8601 text and back. For reading, ParseDateTime runs a DateReader over the
 * text, which takes matching characters off the front, and checks the ranges once the pieces are
 * read. Text that doesn't fit ends in minDateTime, so callers have a single value to test for.
 */
#include "game/util/date_time.h"

#include <algorithm>
#include <climits>
#include <cstdio>

namespace Vexo {

namespace {

/// Reads a date piece by piece.
struct DateReader {
  bool Skip(char letter) {
    if (!text.starts_with(letter)) return false;
    text.remove_prefix(1);
    return true;
  }
  /// Reads a number of exactly `count` digits.
  bool ReadDigits(int count, int& number) {
    // A character that isn't a digit stays in the text, so the loop over fraction digits stops
    // right before the "Z".
    for (number = 0; count > 0; --count, text.remove_prefix(1)) {
      if (text.empty() || text[0] < '0' || text[0] > '9') return false;
      number = number * 10 + (text[0] - '0');
    }
    return true;
  }
  std::string_view text;
};

}  // namespace

std::string ToIso8601(DateTime date) {
  using namespace std::chrono;
  // Rounds down even before 1970, where the count is negative, so the time of day is never below
  // zero.
  const sys_days midnight = floor<days>(date);
  const year_month_day day(midnight);
  const hh_mm_ss time(floor<seconds>(date - midnight));
  char text[80];
  std::snprintf(text, sizeof text, "%04d-%02u-%02uT%02d:%02d:%02dZ", int(day.year()), unsigned(day.month()),
                unsigned(day.day()), int(time.hours().count()), int(time.minutes().count()),
                int(time.seconds().count()));
  return text;
}

DateTime ParseDateTime(std::string_view text) {
  namespace chrono = std::chrono;
  DateReader reader{text};
  // The zeros stand for missing parts: a date alone means midnight.
  int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
  const bool hasDate = text.find('/') == text.npos
                           ? reader.ReadDigits(4, year) && reader.Skip('-') && reader.ReadDigits(2, month) &&
                                 reader.Skip('-') && reader.ReadDigits(2, day)
                           : reader.ReadDigits(2, month) && reader.Skip('/') && reader.ReadDigits(2, day) &&
                                 reader.Skip('/') && reader.ReadDigits(4, year);
  if (!hasDate) return minDateTime;
  if (reader.Skip('T') || reader.Skip(' ')) {
    if (!(reader.ReadDigits(2, hour) && reader.Skip(':') && reader.ReadDigits(2, minute))) return minDateTime;
    if (reader.Skip(':') && !reader.ReadDigits(2, second)) return minDateTime;
    if (reader.Skip('.'))
      for (int digit = 0; reader.ReadDigits(1, digit);) continue;  // skips the fraction of a second
  }
  reader.Skip('Z');
  const auto date = chrono::year(year) / month / day;
  const bool hasUnreadText = !reader.text.empty();
  // Until here the pieces were only checked for digits: "2021-02-30" is read in full, but
  // date.ok() refuses it.
  if (hasUnreadText || year < 1 || !date.ok() || hour > 23 || minute > 59 || second > 59) return minDateTime;
  return chrono::sys_days(date) + chrono::hours(hour) + chrono::minutes(minute) + chrono::seconds(second);
}

int WholeSeconds(DateTime::duration time) {
  const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(time).count();
  // Clamped while still 64 bits wide, because the cast alone wouldn't stop at the limits of an
  // int.
  return static_cast<int>(std::clamp<std::int64_t>(seconds, INT_MIN, INT_MAX));
}

}  // namespace Vexo
