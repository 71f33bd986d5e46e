// The files under content/ and the bundles they go into.
#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "pack/copy_configuration.h"
#include "pack/workers.h"

namespace Pack {

struct Source {
  std::string path;  // in its bundle, without extension: "ui/Popup"
  std::string file;  // as error messages name it: "content/game/ui/Popup.tree"
  std::string bytes, digest;

  std::string_view Name() const { return std::string_view(file).substr(file.rfind('/') + 1); }
};

struct Bundle {
  std::string name;
  int version = 1;
  bool isInAssetBundlesList = true;  // else in OwnBundlesList, as "game" and "models" are
  std::vector<Source> sources;       // sorted by file
};

struct Content {
  std::vector<Bundle> bundles;                 // "game", then in the order of bundles.tree
  AssetBundleCopyConfiguration bundlesInApps;  // for each platform, the bundles that its app contains
  BuildSceneListConfig build;
  /// Every character beyond ASCII that the player may read, with the file and line of its first use.
  std::map<char32_t, std::string> firstUseOfCharacter;
};

/// `folder` is the path of content/.
Content ReadContent(const std::string& folder, Mistakes& mistakes);

}  // namespace Pack
