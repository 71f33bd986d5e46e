#include "game/util/date_time.h"

#include <ctime>

namespace Vexo {

std::string ToIso8601(DateTime date) {
  const std::time_t seconds = std::chrono::floor<std::chrono::seconds>(date).time_since_epoch().count();
  std::tm utc{};
  char text[40] = "";
  std::strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%SZ", gmtime_r(&seconds, &utc));
  return text;
}

}  // namespace Vexo
