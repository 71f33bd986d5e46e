/*
 * Runs three start steps, the second of which throws, and checks that the first and third still
 * run in order. There must be exactly one crash report, with both the step's name and the
 * exception's text.
 */
#include "game/app/start_steps.h"

#include <gmock/gmock.h>

#include "engine/base/log.h"
#include "platform/crash_reports_for_tests.h"

namespace QIV {
namespace {

TEST(StartSteps, AStepThatFailsIsReportedAndTheOthersStillRun) {
  std::string started;
  Engine::Log::Quiet(true);
  CrashReportsForTests reports;
  RunStartSteps({{"sound", [&] { started += "sound "; }},
                 {"shop", [] { throw std::runtime_error("no catalog"); }},
                 {"pets", [&] { started += "pets "; }}});
  EXPECT_EQ(started, "sound pets ");
  EXPECT_THAT(reports.Take(), testing::ElementsAre(testing::AllOf(testing::HasSubstr("shop"),
                                                                  testing::HasSubstr("no catalog"))));
}

}  // namespace
}  // namespace QIV
