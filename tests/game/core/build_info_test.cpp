#include "game/core/build_info.h"

#include <gtest/gtest.h>

#include "engine/base/state.h"
#include "engine/system/settings.h"

namespace com::kvib::gen::buildsystem {
namespace {

TEST(BuildInfo, VersionChangeTellsAnInstallationAndAnUpdateFromAnotherRun) {
  constexpr int now = BuildInfo::VersionRawNumber;
  const struct {
    int before, after;  // the version that the settings name. 0: the game has never run
    BuildVersionChange change;
  } cases[] = {{0, now, BuildVersionChange::Installed},
               {now - 1, now, BuildVersionChange::Updated},
               {now, now, BuildVersionChange::NotChanged},
               {now + 1, now + 1, BuildVersionChange::NotChanged}};  // an older game after a newer one
  for (auto& c : cases) {
    const Engine::State run;
    SCOPED_TRACE(c.before);
    if (c.before) Engine::Settings::SetInt("currentVersion", c.before);
    EXPECT_EQ(BuildInfo::VersionChange(), c.change);
    EXPECT_EQ(BuildInfo::VersionChange(), c.change) << "the answer must stay the same during a run";
    EXPECT_EQ(Engine::Settings::Int("currentVersion"), c.after);
  }
}

}  // namespace
}  // namespace com::kvib::gen::buildsystem
