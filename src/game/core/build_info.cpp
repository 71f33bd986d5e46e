#include "game/core/build_info.h"

#include "engine/base/state.h"
#include "engine/system/settings.h"

namespace com::kvib::gen::buildsystem {

namespace {
struct Change {
  static BuildVersionChange Find() {
    constexpr auto key = BuildInfo::settingsCurrentVersionKey;
    const bool installed = !Engine::Settings::Has(key);
    if (!installed && Engine::Settings::Int(key) >= BuildInfo::VersionRawNumber)
      return BuildVersionChange::NotChanged;
    Engine::Settings::SetInt(key, BuildInfo::VersionRawNumber);
    Engine::Settings::Save();
    return installed ? BuildVersionChange::Installed : BuildVersionChange::Updated;
  }
  BuildVersionChange value = Find();
};
}  // namespace

BuildEnvironment BuildInfo::Environment() { return BuildEnvironment::BUILD_ENVIRONMENT; }

BuildVersionChange BuildInfo::VersionChange() { return Engine::State::Get<Change>().value; }

std::string_view BuildInfo::GitBranchName() { return BUILD_BRANCH; }
std::string_view BuildInfo::GitCommitId() { return BUILD_COMMIT; }

std::string BuildInfo::ToFormattedString() {
  return "Version " + std::string(VersionFormatted) +
         "\nBranch: " BUILD_BRANCH "\nCommit: " BUILD_COMMIT "\n";
}

}  // namespace com::kvib::gen::buildsystem
