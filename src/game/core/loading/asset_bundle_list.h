// The bundles that ship with the game, as the packer lists them in assetbundleversions.json.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/describe/description.h"

namespace com::kvib::lib::assetbundle::vo {

struct AssetBundleVersionVO {
  static void Describe(Engine::Description<AssetBundleVersionVO>& d) {
    using V = AssetBundleVersionVO;
    d.Fields<&V::BundleName, &V::BundleHash, &V::BundleSizeInKB, &V::BundleVersion, &V::BundleFileList>();
  }
  std::string ToString() const;

  std::string BundleName;
  std::string BundleHash;  // 32 hexadecimal digits
  std::int64_t BundleSizeInKB = -1;
  std::int32_t BundleVersion = -1;  // the bundle's `version` in content/bundles.tree
  std::string BundleFileList;
};

struct AssetBundleListVO {
  static void Describe(Engine::Description<AssetBundleListVO>& d) {
    using L = AssetBundleListVO;
    d.Fields<&L::Version, &L::Platform, &L::AssetBundlesList>();
  }
  /// Null when there is no such bundle.
  const AssetBundleVersionVO* Find(std::string_view bundleName) const;

  std::int32_t Version = 0;
  std::string Platform = "None";
  std::vector<AssetBundleVersionVO> AssetBundlesList;
};

}  // namespace com::kvib::lib::assetbundle::vo
