/*
 * Describes a list entry as text, and finds an entry by its exact name in a linear search; the
 * result points into AssetBundlesList, so a change to that vector can leave it dangling.
 */
#include "game/core/loading/asset_bundle_list.h"

namespace com::kvib::lib::assetbundle::vo {

std::string AssetBundleVersionVO::ToString() const {
  return "BundleName: " + BundleName + ", BundleHash: " + BundleHash +
         ", BundleSizeInKB: " + std::to_string(BundleSizeInKB) +
         ", BundleVersion: " + std::to_string(BundleVersion) + ", BundleFileList: " + BundleFileList;
}

const AssetBundleVersionVO* AssetBundleListVO::Find(std::string_view bundleName) const {
  for (const AssetBundleVersionVO& entry : AssetBundlesList)
    if (entry.BundleName == bundleName) return &entry;
  return nullptr;
}

}  // namespace com::kvib::lib::assetbundle::vo
