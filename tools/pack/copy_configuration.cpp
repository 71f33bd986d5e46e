/*
 * Keeps a list of bundles for each platform, which an update rebuilds by name and a query searches
 * for the bundle's flag.
 */
#include "pack/copy_configuration.h"

namespace Pack {

namespace {
constexpr const char *androidBundle = "android", *iOSBundle = "ios";

// Builds the list in the order of assetBundles and drops entries not named there. For example, a
// (false) and b (true), updated with a and c, become a (false), c (true) and then platformBundle.
void UpdateAssetBundlesCopyConfig(std::vector<CopyConfig>& list, std::span<const std::string> assetBundles,
                                  CopyConfig platformBundle) {
  std::vector<CopyConfig> updated;
  for (const std::string& name : assetBundles) {
    const auto known = std::ranges::find(list, name, &CopyConfig::AssetBundleName);
    updated.push_back(known == list.end() ? CopyConfig{name} : *known);
  }
  updated.push_back(std::move(platformBundle));
  // Replaced only now, because the lookups above need the old entries.
  list = std::move(updated);
}
}  // namespace

// Appends without clearing, so a second call would list the bundles twice.
void AssetBundleCopyConfiguration::Init(std::span<const std::string> currentAssetBundles) {
  for (const std::string& name : currentAssetBundles) {
    androidAssetBundleCopyConfig.push_back({name});
    iOSAssetBundleCopyConfig.push_back({name});
  }
  // Each list ends with the bundle that is named after the platform's folder.
  androidAssetBundleCopyConfig.push_back({androidBundle});
  iOSAssetBundleCopyConfig.push_back({iOSBundle});
}

void AssetBundleCopyConfiguration::UpdateAssetBundles(std::span<const std::string> assetBundles) {
  // Without names, both lists stay as they are.
  if (assetBundles.empty()) return;
  // The platform's own entry is set anew, whatever its flag was: false for iOS, true for Android.
  UpdateAssetBundlesCopyConfig(iOSAssetBundleCopyConfig, assetBundles,
                               {.AssetBundleName = iOSBundle, .IsCopyBundle = false});
  UpdateAssetBundlesCopyConfig(androidAssetBundleCopyConfig, assetBundles,
                               {.AssetBundleName = androidBundle});
}

bool AssetBundleCopyConfiguration::CanCopyAssetBundle(std::string_view bundleName, Platform platform) const {
  const auto& list = platform == Platform::iOS ? iOSAssetBundleCopyConfig : androidAssetBundleCopyConfig;
  const auto entry = std::ranges::find(list, bundleName, &CopyConfig::AssetBundleName);
  // A bundle that isn't listed isn't copied.
  return entry != list.end() && entry->IsCopyBundle;
}

}  // namespace Pack
