/*
 * Appends entries with their UTC time to a file in the data folder, and sets the file aside once
 * it has grown past a limit.
 */
#include "platform/service_log.h"

#include <ctime>
#include <filesystem>
#include <fstream>

#include "engine/system/clock.h"
#include "engine/system/files.h"

namespace Platform {

namespace {
constexpr std::uintmax_t maxBytes = 256 * 1024;
}

ServiceLog::ServiceLog(const std::string& fileName) : path(Engine::Files::DataFolder() + '/' + fileName) {}

void ServiceLog::Write(std::string_view entry) const {
  namespace fs = std::filesystem;
  std::error_code error;  // the file may be missing
  // Checks the size before writing, so the last entry may exceed the limit. The rename replaces an
  // older ".before" file, so only one is kept.
  if (const auto size = fs::file_size(path, error); !error && size > maxBytes)
    fs::rename(path, path + ".before", error);  // the entry below then begins a new file
  const std::time_t now = Engine::Clock::UtcMilliseconds() / 1000;
  std::tm utc{};
  char time[32] = "";
  std::strftime(time, sizeof time, "%F %T ", gmtime_r(&now, &utc));
  std::ofstream(path, std::ios::app) << time << entry << '\n';
}

}  // namespace Platform
