#include "game/app/start_steps.h"

#include "engine/base/log.h"
#include "platform/crash_reports.h"

namespace QIV {

void Start(std::initializer_list<StartStep> steps) {
  for (const StartStep& step : steps) try {
      step.run();
    } catch (const std::exception& fault) {
      Engine::Log::Exception(nullptr);
      Platform::ReportCrash("Start of " + std::string(step.name), fault.what(), Engine::StackOfThrow());
    }
}

}  // namespace QIV
