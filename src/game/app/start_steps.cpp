#include "game/app/start_steps.h"

#include "engine/base/log.h"
#include "platform/crash_reports.h"

namespace QIV {

void ReportFailedStart(std::string_view name, const std::exception& fault) {
  Engine::Log::Exception(nullptr);
  Platform::ReportCrash("Start of " + std::string(name), fault.what(), Engine::StackOfThrow());
}

}  // namespace QIV
