#include "journey/runs.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <nlohmann/json.hpp>

#include "engine/base/stack.h"
#include "engine/system/temporary_folder.h"

namespace QIV::Debug {
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(JourneyReport, levels, starts, kills, days, met, fault)
}

namespace Journeys {

using QIV::Debug::JourneyOptions, QIV::Debug::JourneyReport;

namespace {
constexpr int exitCodeCannotRun = 2;  // when no journey can run, for example without content

/// Runs in a process of its own. Makes a journey, and writes its report into this file.
[[noreturn]] void RunJourneyAndExit(const JourneyOptions& options, const std::string& path) {
  try {
    const nlohmann::json report = QIV::Debug::RunJourney(options);
    std::ofstream(path) << report.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    std::exit(exitCodeCannotRun);
  }
  std::exit(0);
}

/// Returns the report that a process has written, or a report of its crash.
JourneyReport ReadReport(std::int32_t seed, int status, const std::string& path) {
  if (WIFEXITED(status) && WEXITSTATUS(status) == 0) return nlohmann::json::parse(std::ifstream(path));
  JourneyReport crashed;
  crashed.fault = "seed " + std::to_string(seed) + ": the process ended with " +
                  (WIFSIGNALED(status) ? "signal " + std::to_string(WTERMSIG(status))
                                       : "exit code " + std::to_string(WEXITSTATUS(status))) +
                  '\n';
  return crashed;
}
}  // namespace

void Run(JourneyOptions options, int runs, int jobs,
         const std::function<void(const JourneyReport&)>& onReport) {
  if (runs == 1)
    return onReport(QIV::Debug::RunJourney(options));  // in this process, which is easier to debug
  const Engine::TemporaryFolder folder;
  // So that leftovers of a crashed journey are deleted with this folder.
  ::setenv("TMPDIR", folder.Path().c_str(), /*overwrite=*/true);
  const auto pathOf = [&](std::int32_t seed) { return folder.Path() + '/' + std::to_string(seed) + ".json"; };
  std::map<pid_t, std::int32_t> seedsByProcess;  // of the running journeys
  bool canRun = true;
  while (!seedsByProcess.empty() || (runs > 0 && canRun)) {
    const bool mayStartAnother = runs > 0 && canRun && std::ssize(seedsByProcess) < jobs;
    if (mayStartAnother) {
      std::fflush(nullptr);  // otherwise the child would print this process's buffered output, too
      const pid_t child = ::fork();
      Engine::Require(child >= 0, "can't start another process");
      if (child == 0) RunJourneyAndExit(options, pathOf(options.seed));
      seedsByProcess[child] = options.seed++;
      --runs;
      continue;
    }
    int status = 0;
    const auto ended = seedsByProcess.extract(::wait(&status));
    if (!ended) continue;
    if (WIFEXITED(status) && WEXITSTATUS(status) == exitCodeCannotRun) canRun = false;
    const std::int32_t seed = ended.mapped();
    if (canRun) onReport(ReadReport(seed, status, pathOf(seed)));
  }
  if (!canRun) throw std::runtime_error("stopped, as a journey can't run");
}

}  // namespace Journeys
