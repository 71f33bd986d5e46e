// Every test runs in an engine state of its own, so they may run in any order.
#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <optional>

#include "engine/base/state.h"

class FreshState : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { state.emplace(); }
  void OnTestEnd(const testing::TestInfo&) override { state.reset(); }
  std::optional<Engine::State> state;
};

#if defined(__has_feature)
#if __has_feature(address_sanitizer)
/// Ignores what the graphics driver never frees. Our own leaks still fail the run.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:libglapi\nleak:libEGL_mesa\nleak:libLLVM\nleak:swrast_dri\n";
}
/// Keeps libraries loaded, so that a report can name them.
extern "C" int dlclose(void*) { return 0; }
#endif
#endif

int main(int argc, char** argv) {
  // When the CPU renders, a thread of Mesa's may unlock a fence that was freed, and damage the heap: once in
  // hundreds of runs on a busy machine. Without threads it can't.
  setenv("LP_NUM_THREADS", "0", /*overwrite=*/false);
  // The same language and time of day on every machine.
  for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG", "LANGUAGE"}) unsetenv(name);
  setenv("TZ", "UTC", /*overwrite=*/true);
  std::signal(SIGPIPE, SIG_IGN);  // a test's server may answer a client that has gone
  testing::InitGoogleTest(&argc, argv);
  testing::UnitTest::GetInstance()->listeners().Append(new FreshState);
  return RUN_ALL_TESTS();
}
