/*
 * Installs a log sink that stamps each line with UTC time to the millisecond and flushes it to a
 * file.
 */
#include "engine/system/log_file.h"

#include <cstdio>
#include <ctime>
#include <memory>

#include "engine/base/log.h"
#include "engine/system/clock.h"

namespace Engine {

void StartLogFile(const std::string& path) {
  // Must come before fopen, whose mode "w" would empty the last run's log.
  std::rename(path.c_str(), (path + ".before").c_str());
  const std::shared_ptr<std::FILE> file(std::fopen(path.c_str(), "we"), [](std::FILE* stream) {
    // A shared_ptr calls its deleter even for a null pointer, which fclose must not get.
    if (stream) std::fclose(stream);
  });
  if (!file) return Log::Error("can't write " + path);
  Log::SetSink([file](const LogLine& line) {
    const std::int64_t now = Clock::UtcMilliseconds();
    const std::time_t seconds = now / 1000;
    std::tm utc{};
    char time[32] = "";
    std::strftime(time, sizeof time, "%F %T", gmtime_r(&seconds, &utc));
    std::fprintf(file.get(), "%s.%03d %s%s\n", time, static_cast<int>(now % 1000), Prefix(line.kind),
                 line.text.c_str());
    if (line.kind == LogKind::Exception) std::fputs(line.stack.Text().c_str(), file.get());
    std::fflush(file.get());  // the last lines before a crash are the ones that matter
  });
}

}  // namespace Engine
