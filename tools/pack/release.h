// Puts the finished bundles where the game finds them. The folders "android" and "ios" have the bundles that
// ship with the app, and a list of their versions. The folder "unshipped" has all other bundles.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// Replaces the folder's contents. `files` has the file of each bundle, in the order of content.bundles.
void LayOutRelease(const std::string& folder, const Content& content, const std::vector<std::string>& files,
                   Store& parts);
/// Replaces the folders in `place` that have changed. A running game can still read files that it has open.
void PlaceRelease(const std::string& folder, const std::string& place);

}  // namespace Pack
