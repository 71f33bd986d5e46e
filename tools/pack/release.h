// Puts the finished bundles where the game finds them. The folders "android" and "ios" have the bundles that
// ship with the app, and a list of their versions. The folder "unshipped" has all other bundles.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// Replaces the folder's contents. `bundleFiles` has the file of each bundle, in the order of
/// content.bundles.
void LayOutRelease(const std::string& folder, const Content& content,
                   const std::vector<std::string>& bundleFiles, Store& hashStore);
/// Moves the folders that have changed from `newRelease` to `assets`, in place of the old ones. A running
/// game can still read files that it has open.
void InstallRelease(const std::string& newRelease, const std::string& assets);

}  // namespace Pack
