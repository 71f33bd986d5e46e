#include "game/core/build_info.h"

#include "engine/base/state.h"
#include "engine/system/settings.h"

namespace com::kvib::gen::buildsystem {

namespace {
/// Is created at the first call of VersionChange, and keeps its result for the rest of the run.
struct VersionChangeOfThisRun {
  /// Compares the build's version with the stored one, and stores the new one.
  static BuildVersionChange UpdateStoredVersion() {
    constexpr auto key = BuildInfo::settingsCurrentVersionKey;
    const bool isFirstRun = !Engine::Settings::Has(key);
    if (!isFirstRun && Engine::Settings::Int(key) >= BuildInfo::VersionRawNumber)
      return BuildVersionChange::NotChanged;
    Engine::Settings::SetInt(key, BuildInfo::VersionRawNumber);
    Engine::Settings::Save();
    return isFirstRun ? BuildVersionChange::Installed : BuildVersionChange::Updated;
  }
  BuildVersionChange value = UpdateStoredVersion();
};
}  // namespace

BuildEnvironment BuildInfo::Environment() { return BuildEnvironment::BUILD_ENVIRONMENT; }

BuildVersionChange BuildInfo::VersionChange() { return Engine::State::Get<VersionChangeOfThisRun>().value; }

std::string_view BuildInfo::GitBranchName() { return BUILD_BRANCH; }
std::string_view BuildInfo::GitCommitId() { return BUILD_COMMIT; }

std::string BuildInfo::ToFormattedString() {
  return "Version " + std::string(VersionFormatted) +
         "\nBranch: " BUILD_BRANCH "\nCommit: " BUILD_COMMIT "\n";
}

}  // namespace com::kvib::gen::buildsystem
