#include "game/app/start_steps.h"

#include <gmock/gmock.h>

#include "engine/base/log.h"
#include "platform/crash_reports_for_tests.h"

namespace QIV {
namespace {

TEST(StartSteps, GoOnAfterOneThatFailsAndReportIt) {
  struct Services {
    void Sound() { started += "sound "; }
    void Shop() { throw std::runtime_error("no catalog"); }
    std::string started;
  } services;
  Engine::Log::Quiet(true);
  CrashReportsForTests reports;
  Start(services, {{"first", &Services::Sound}, {"shop", &Services::Shop}, {"last", &Services::Sound}});
  EXPECT_EQ(services.started, "sound sound ");
  EXPECT_THAT(reports.Take(), testing::ElementsAre(testing::AllOf(testing::HasSubstr("shop"),
                                                                  testing::HasSubstr("no catalog"))));
}

}  // namespace
}  // namespace QIV
