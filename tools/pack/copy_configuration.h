// Which bundles are copied into the app, for each platform, and which scenes go into a build.
#pragma once
#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "game/core/build_info.h"

namespace Pack {

struct CopyConfig {
  std::string AssetBundleName;
  bool IsCopyBundle = true;
};

/// Which asset bundles to copy, listed for Android and for iOS. Each list ends with the bundle that is named
/// after the platform's folder, "android" or "ios".
class AssetBundleCopyConfiguration {
 public:
  using Platform = com::kvib::lib::enums::Platform;

  std::vector<CopyConfig>& AssetBundleCopyConfigAndroid() { return androidAssetBundleCopyConfig; }
  std::vector<CopyConfig>& AssetBundleCopyConfigiOS() { return iOSAssetBundleCopyConfig; }

  /// Adds these bundles, all marked to be copied.
  void Init(std::span<const std::string> currentAssetBundles);
  /// Sets the list of bundles. Bundles that were already listed keep their IsCopyBundle. New ones get true.
  void UpdateAssetBundles(std::span<const std::string> assetBundles);
  bool CanCopyAssetBundle(std::string_view bundleName, Platform platform) const;

 private:
  std::vector<CopyConfig> androidAssetBundleCopyConfig, iOSAssetBundleCopyConfig;
};

/// Which scenes of the bundle "game" go into a build. The other bundles go in as a whole or not at all.
struct BuildSceneListConfig {
  std::vector<std::string> scenes;  // empty: all

  bool Includes(std::string_view scene) const {
    return scenes.empty() || std::ranges::count(scenes, scene) > 0;
  }
};

}  // namespace Pack
