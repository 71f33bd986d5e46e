/*
 * Runs start steps, each in its own try block, so that an exception from one doesn't end the loop.
 */
#include "game/app/start_steps.h"

#include "engine/base/log.h"
#include "platform/crash_reports.h"

namespace QIV {

void RunStartSteps(std::initializer_list<StartStep> steps) {
  for (const StartStep& step : steps) try {
      step.run();
    } catch (const std::exception& error) {
      Engine::Log::Exception(/*who=*/nullptr);
      Platform::ReportCrash("Start of " + std::string(step.name), error.what(), Engine::StackOfThrow());
    }
}

}  // namespace QIV
