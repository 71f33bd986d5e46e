// The build's version, environment, platform, branch and commit.
#pragma once
#include <string>

#include "engine/describe/names.h"

namespace com::kvib::lib::enums {

enum class Platform { None, iOS, Android };
Engine::Enum<Platform::None, Platform::Android> Names(Platform);

}  // namespace com::kvib::lib::enums

namespace com::kvib::lib::buildsystem::enums {

enum class BuildEnvironment { None, QA, Store, Staging, Editor, Development };
Engine::Enum<BuildEnvironment::None, BuildEnvironment::Development> Names(BuildEnvironment);

enum class BuildVersionChange { None, NotChanged, Installed, Updated };

}  // namespace com::kvib::lib::buildsystem::enums

namespace com::kvib::gen::buildsystem {

using lib::buildsystem::enums::BuildEnvironment;
using lib::buildsystem::enums::BuildVersionChange;

class BuildInfo {
 public:
  static constexpr std::string_view DisplayName = "Pufflewick";
  static constexpr std::string_view BundleIdentifier = "com.lanternfield.qiv";
  static constexpr std::string_view VersionFormatted = "1.07.12";
  /// Grows with every release, so that an update can be recognised.
  static constexpr int VersionRawNumber = 1010712;
  static constexpr std::string_view settingsCurrentVersionKey = "currentVersion";
  static constexpr std::string_view StagingEnvironment = "staging", StoreEnvironment = "store";

  static BuildEnvironment Environment();
  /// Returns Android on desktops, too, because they read the content packed for Android.
  static lib::enums::Platform Platform() { return lib::enums::Platform::Android; }
  /// Whether the game was installed or updated since the last run. Doesn't change during a run.
  static BuildVersionChange VersionChange();
  static std::string_view GitBranchName();
  static std::string_view GitCommitId();
  /// Version, branch and commit, a line each.
  static std::string ToFormattedString();
};

}  // namespace com::kvib::gen::buildsystem

namespace QIV {
using com::kvib::gen::buildsystem::BuildEnvironment;
using com::kvib::gen::buildsystem::BuildInfo;
}  // namespace QIV
